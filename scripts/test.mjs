// npm test: runs all tests, including those in real browsers. Arguments are passed on to Vitest: `npm test --
// src/records`.
import {
  findOrInstallChromiumOrExit,
  findOrTryToInstallOldestChrome,
  installMissingPackagesOrExit,
  runOrExit,
} from './setup.mjs';

installMissingPackagesOrExit();
const browsers = { CHROMIUM: findOrInstallChromiumOrExit(), OLDEST_CHROME: findOrTryToInstallOldestChrome() };
runOrExit('npx', ['vitest', 'run', ...process.argv.slice(2)], browsers);
