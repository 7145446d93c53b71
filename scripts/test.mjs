// npm test: runs all tests, including those in real browsers. Arguments are passed on to Vitest: `npm test --
// src/records`.
import { ensurePackages, findOrInstallChromium, run, tryToInstallOldestChrome } from './setup.mjs';

ensurePackages();
const browsers = { CHROMIUM: findOrInstallChromium(), OLDEST_CHROME: tryToInstallOldestChrome() };
run('npx', ['vitest', 'run', ...process.argv.slice(2)], browsers);
