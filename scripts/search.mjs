// npm run search: random shoppers with new seeds. Arguments choose the shoppers: `npm run search -- amounts`.
import { ensureChromium, ensurePackages, run } from './setup.mjs';

ensurePackages();
const config = ['--config', 'scripts/searchConfig.ts'];
run('npx', ['vitest', 'run', ...config, ...process.argv.slice(2)], { CHROMIUM: ensureChromium() });
