import { readdirSync, readFileSync } from 'node:fs';
import { availableParallelism } from 'node:os';
import { basename } from 'node:path';
import type { Reporter } from 'vitest/node';
import config, { browserTests } from '../vite.config.ts';

const { SEED = Math.floor(Math.random() * 1e6), RUNS = 100, AT_ONCE = availableParallelism() } = process.env;
const seeds = Array.from({ length: Number(RUNS) }, (_, run) => Number(SEED) + run);
const browsers = Math.min(Number(AT_ONCE), seeds.length);

// Each of them listens for the end of this process.
process.setMaxListeners(browsers + 10);

const playsSeeds = (file: string) => /\.test\./.test(file) && readFileSync(file, 'utf8').includes('test.each(seeds)');

let played = 0;
/** For each seed that has failed the line that plays it alone. */
const failed: string[] = [];

const notes: Reporter = {
  onTestCaseResult(test) {
    const { state } = test.result();
    if (state === 'skipped') return;
    played++;
    const [shopper] = basename(test.module.moduleId).split('.');
    if (state === 'failed') failed.push(`SEED=${test.name.replace('seed ', '')} RUNS=1 npm run search -- ${shopper}`);
  },
};

// Whoever has no more time stops it with Ctrl+C.
process.once('exit', () => {
  if (played > 0) console.log([`${failed.length} of ${played} failed.`, ...failed.sort()].join('\n'));
});

const [instance] = browserTests.test.browser.instances;

export default {
  ...config,
  test: {
    ...config.test,
    reporters: ['dot', notes],
    projects: [
      {
        ...browserTests,
        test: {
          ...browserTests.test,
          include: readdirSync('src/app')
            .map((name) => `src/app/${name}`)
            .filter(playsSeeds),
          testNamePattern: /^seed/,
          // Each browser plays its part of the seeds, one file after the other.
          maxWorkers: 1,
          browser: {
            ...browserTests.test.browser,
            instances: Array.from({ length: browsers }, (_, nth) => ({
              ...instance,
              name: `browser ${nth + 1}`,
              provide: { seeds: seeds.filter((_, place) => place % browsers === nth) },
            })),
          },
        },
      },
    ],
  },
};
