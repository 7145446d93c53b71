// npm test: runs all tests, including those in real browsers. Arguments are passed on to Vitest: `npm test --
// src/records`.
import { installChromium, installOldestChrome, installPackages, runOrExit } from './setup.mjs';

installPackages();
const browsers = { CHROMIUM: installChromium(), OLDEST_CHROME: installOldestChrome() };
runOrExit('npx', ['vitest', 'run', ...process.argv.slice(2)], browsers);
