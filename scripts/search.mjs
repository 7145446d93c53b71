// npm run search: runs random tests in which simulated shoppers use the app, with new seeds each time. To run only one
// kind of test, add its name: `npm run search -- amounts`.
import { findOrInstallChromiumOrExit, installPackagesIfOutdatedOrExit, runOrExit } from './setup.mjs';

installPackagesIfOutdatedOrExit();
const config = ['--config', 'scripts/searchConfig.ts'];
runOrExit('npx', ['vitest', 'run', ...config, ...process.argv.slice(2)], { CHROMIUM: findOrInstallChromiumOrExit() });
