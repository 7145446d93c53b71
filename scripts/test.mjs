// npm test: every test, those in a real browser too. Arguments go to Vitest: `npm test -- src/records`.
import { ensureChromium, ensureOldestChrome, ensurePackages, run } from './setup.mjs';

ensurePackages();
const browsers = { CHROMIUM: ensureChromium(), OLDEST_CHROME: ensureOldestChrome() };
run('npx', ['vitest', 'run', ...process.argv.slice(2)], browsers);
