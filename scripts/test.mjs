// npm test: every test, those in a real browser too. Arguments go to Vitest: `npm test -- src/records`.
import { ensureChromium, ensurePackages, run } from './setup.mjs';

ensurePackages();
const chromium = ensureChromium();
run('npx', ['vitest', 'run', ...process.argv.slice(2)], { CHROMIUM: chromium });
