// npm test: runs all tests, including those in real browsers. Arguments are passed on to Vitest: `npm test --
// src/records`.
import {
  findOrInstallChromiumOrExit,
  installOldestChromeIfPossible,
  installPackagesIfOutdatedOrExit,
  runOrExit,
} from './setup.mjs';

installPackagesIfOutdatedOrExit();
const browsers = { CHROMIUM: findOrInstallChromiumOrExit(), OLDEST_CHROME: installOldestChromeIfPossible() };
runOrExit('npx', ['vitest', 'run', ...process.argv.slice(2)], browsers);
