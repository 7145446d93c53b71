// npm run search: lets simulated shoppers use the app at random, with new seeds each time. `npm run search -- amounts`
// runs one kind of shopper.
import { findOrInstallChromiumOrExit, installMissingPackagesOrExit, runOrExit } from './setup.mjs';

installMissingPackagesOrExit();
const config = ['--config', 'scripts/searchConfig.ts'];
runOrExit('npx', ['vitest', 'run', ...config, ...process.argv.slice(2)], { CHROMIUM: findOrInstallChromiumOrExit() });
