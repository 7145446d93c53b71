import { readdirSync, readFileSync } from 'node:fs';
import { availableParallelism } from 'node:os';
import { basename } from 'node:path';
import type { TestCase } from 'vitest/node';
import config, { browserTests } from '../vite.config.ts';

const { SEED = Math.floor(Math.random() * 1e6), RUNS, AT_ONCE = availableParallelism() } = process.env;
const firstSeed = Number(SEED);
const browserSeeds = Array.from({ length: Number(RUNS ?? 100) }, (_, run) => firstSeed + run);
const browserCount = Math.min(Number(AT_ONCE), browserSeeds.length);
/**
 * How many shoppers are simulated without a browser. Such a simulation is much faster than one in a browser, so this
 * number is higher.
 */
const walkCount = Number(RUNS ?? 2000);
const processCount = Math.min(Number(AT_ONCE), walkCount);

// Each browser and process adds a listener for the end of this process. Without a higher limit, Node.js would warn of a
// memory leak.
process.setMaxListeners(browserCount + processCount + 10);

let shopperCount = 0;
/** The commands that reproduce each fault, one for each seed that has failed. */
const failures = new Map<string, string[]>();
const addFailure = (fault: string, command: string) => failures.set(fault, [...(failures.get(fault) ?? []), command]);

/** Counts the shoppers that a test has simulated, and collects the commands that reproduce the faults it has found. */
function addToSummary(test: TestCase): void {
  const { state } = test.result();
  if (state === 'skipped') return;
  const { found: seedsByFault } = test.meta();
  if (seedsByFault) addShoppersWithoutBrowser(test, seedsByFault);
  else addShopperInBrowser(test, state === 'failed');
}

/**
 * Adds the results of a test that simulates many shoppers without a browser. `seedsByFault` contains the seeds that led
 * to each fault.
 */
function addShoppersWithoutBrowser(test: TestCase, seedsByFault: Readonly<Record<string, readonly number[]>>): void {
  shopperCount += Number(test.project.config.env.RUNS);
  for (const [fault, seeds] of Object.entries(seedsByFault))
    for (const seed of seeds) addFailure(fault, `KIND=${test.name} ${createSearchCommand(test, seed)}`);
}

/** A test in a browser simulates one shopper. The name of the test contains the seed, such as "seed 123". */
function addShopperInBrowser(test: TestCase, hasFailed: boolean): void {
  shopperCount++;
  if (hasFailed) addFailure('in a browser', createSearchCommand(test, Number(test.name.replace('seed ', ''))));
}

function createSearchCommand({ module }: TestCase, seed: number): string {
  const [file] = basename(module.moduleId).split('.');
  return `SEED=${seed} RUNS=1 npm run search -- ${file}`;
}

// Prints the summary on exit, so that it also appears when somebody stops the search with Ctrl+C.
process.once('exit', () => {
  if (shopperCount === 0) return;
  const lines = [...failures].flatMap(([fault, commands]) => [
    `${commands.length} times ${fault}`,
    ...commands.sort().slice(0, 8),
  ]);
  console.log([`${[...failures.values()].flat().length} of ${shopperCount} failed.`, ...lines].join('\n'));
});

/**
 * The tests for one of several parallel processes. The shoppers that are simulated without a browser are divided
 * equally among the processes.
 */
function createWalkProject(index: number) {
  const start = Math.floor((index * walkCount) / processCount);
  const end = Math.floor(((index + 1) * walkCount) / processCount);
  return {
    extends: true,
    test: {
      name: `walks ${index + 1}`,
      include: ['src/app/shoppers/walks.test.ts'],
      env: { SEED: String(firstSeed + start), RUNS: String(end - start) },
      testTimeout: 3_600_000,
    },
  };
}

/** The tests that simulate a shopper in a browser, once for each seed. The seeds are divided among several browsers. */
function createBrowserProject() {
  const { browser } = browserTests.test;
  const instances = Array.from({ length: browserCount }, (_, index) => ({
    ...browser.instances[0],
    name: `browser ${index + 1}`,
    provide: { seeds: browserSeeds.filter((_, seedIndex) => seedIndex % browserCount === index) },
  }));
  return {
    ...browserTests,
    test: {
      ...browserTests.test,
      include: findTestFilesWithSeeds(),
      testNamePattern: /^seed/,
      sequence: { groupOrder: 1 },
      // Within a browser, the test files run one after the other.
      maxWorkers: 1,
      browser: { ...browser, instances },
    },
  };
}

/**
 * Finds the test files that run a test for each seed. `testNamePattern` only skips tests, so without this selection,
 * Vitest would still load all other test files.
 */
function findTestFilesWithSeeds(): readonly string[] {
  const testFiles = readdirSync('src/app').filter((name) => name.includes('.test.'));
  const paths = testFiles.map((name) => `src/app/${name}`);
  return paths.filter((path) => readFileSync(path, 'utf8').includes('test.each(seeds)'));
}

export default {
  ...config,
  test: {
    ...config.test,
    reporters: ['dot', { onTestCaseResult: addToSummary }],
    projects: [...Array.from({ length: processCount }, (_, index) => createWalkProject(index)), createBrowserProject()],
  },
};
