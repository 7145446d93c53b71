import { readdirSync, readFileSync } from 'node:fs';
import { availableParallelism } from 'node:os';
import { basename } from 'node:path';
import type { Reporter } from 'vitest/node';
import config, { browserTests } from '../vite.config.ts';

const { SEED = Math.floor(Math.random() * 1e6), RUNS, AT_ONCE = availableParallelism() } = process.env;
const first = Number(SEED);
const seeds = Array.from({ length: Number(RUNS ?? 100) }, (_, run) => first + run);
const browsers = Math.min(Number(AT_ONCE), seeds.length);
/** Shoppers without a browser are much faster, so there are more of them. */
const walks = Number(RUNS ?? 2000);
const walksAtOnce = Math.min(Number(AT_ONCE), walks);

// Each browser and process adds a listener for the end of this process. Without a higher limit, Node.js would warn of a
// memory leak.
process.setMaxListeners(browsers + walksAtOnce + 10);

const playsSeeds = (file: string) => /\.test\./.test(file) && readFileSync(file, 'utf8').includes('test.each(seeds)');

let played = 0;
/** For each fault, the commands that reproduce it, one for each seed that failed. */
const failed = new Map<string, string[]>();
const addFailure = (fault: string, line: string) => failed.set(fault, [...(failed.get(fault) ?? []), line]);

const failureCollector: Reporter = {
  onTestCaseResult(test) {
    const { state } = test.result();
    if (state === 'skipped') return;
    const [shopper] = basename(test.module.moduleId).split('.');
    const { found } = test.meta();
    played += found ? Number(test.project.config.env.RUNS) : 1;
    for (const [fault, seeds] of Object.entries(found ?? {}))
      for (const seed of seeds) addFailure(fault, `KIND=${test.name} SEED=${seed} RUNS=1 npm run search -- ${shopper}`);
    if (state === 'failed' && !found)
      addFailure('in a browser', `SEED=${test.name.replace('seed ', '')} RUNS=1 npm run search -- ${shopper}`);
  },
};

// Prints the summary on exit, so that it also appears when somebody stops the search with Ctrl+C.
process.once('exit', () => {
  if (played === 0) return;
  const lines = [...failed].flatMap(([fault, lines]) => [
    `${lines.length} times ${fault}`,
    ...lines.sort().slice(0, 8),
  ]);
  console.log([`${[...failed.values()].flat().length} of ${played} failed.`, ...lines].join('\n'));
});

const [instance] = browserTests.test.browser.instances;

export default {
  ...config,
  test: {
    ...config.test,
    reporters: ['dot', failureCollector],
    projects: [
      ...Array.from({ length: walksAtOnce }, (_, nth) => {
        const [from, to] = [nth, nth + 1].map((part) => Math.floor((part * walks) / walksAtOnce)) as [number, number];
        return {
          extends: true,
          test: {
            name: `walks ${nth + 1}`,
            include: ['src/app/shoppers/walks.test.ts'],
            env: { SEED: String(first + from), RUNS: String(to - from) },
            testTimeout: 3_600_000,
          },
        };
      }),
      {
        ...browserTests,
        test: {
          ...browserTests.test,
          include: readdirSync('src/app')
            .map((name) => `src/app/${name}`)
            .filter(playsSeeds),
          testNamePattern: /^seed/,
          sequence: { groupOrder: 1 },
          // Each browser plays its share of the seeds, one test file after the other.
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
