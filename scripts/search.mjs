// npm run search: lets simulated shoppers use the app at random, with new seeds each time. `npm run search -- amounts`
// runs one kind of shopper.
import { ensurePackages, findOrInstallChromium, run } from './setup.mjs';

ensurePackages();
const config = ['--config', 'scripts/searchConfig.ts'];
run('npx', ['vitest', 'run', ...config, ...process.argv.slice(2)], { CHROMIUM: findOrInstallChromium() });
