/*
 * Checks the browser's layout against positions that `calculateExpectedBoxes` works out
 * separately. Random trees of nodes are built recursively, and kept only if that calculation
 * accepts them. Each one is then drawn, and its boxes are looked up by name and measured. All
 * choices come from one shared generator, so an added or reordered choice changes the layouts
 * after it.
 */
import { expect, test } from 'vitest';
import { node, type PageNode } from '../../../sample-backend/nodes';
import { Random } from '../../../tests/random';
import { drawNodes } from '../testing';
import { calculateExpectedBoxes } from './calculateExpectedBoxes';

const random = new Random(1);
const choose = <T>(...choices: readonly T[]): T => random.of(choices);

/**
 * The argument is evaluated before the choice, so a nested `choose` uses up a random value even if
 * its result is dropped.
 */
const optionally = (parameters: object) => choose({}, parameters);
const createSome = (make: () => PageNode) => Array.from({ length: choose(1, 2, 3) }, make);
const color = 'qx-color-neutral-40';
/**
 * Keeps counting across layouts, rejected ones included, so that no two boxes share a name.
 */
let count = 0;

function box(parameters: object): PageNode {
  // `parameters` comes last, so the `margin: 0` of the outermost box overrides a random margin.
  return node('container', { color, ...choose({}, {}, {}, { margin: 6 }), ...parameters }, `box ${count++}`);
}

function createRandomNode(depth: number): PageNode {
  const createBlock = () => box({ width: choose(20, 40, 90), height: choose(16, 40, 60) });
  if (depth === 0) return createBlock();
  const child = () => createRandomNode(depth - 1);
  const createShare = () => node(choose('expanded', 'flexible'), { child: child(), ...optionally({ flex: 2 }) });
  const createLine = (type: string, ...makers: (() => PageNode)[]) =>
    node(type, {
      children: createSome(() => choose(...makers)()),
      ...optionally({ mainAxisAlignment: choose('center', 'end') }),
      ...optionally({ crossAxisAlignment: choose('start', 'end') }),
    });
  // Chooses among functions and calls only the chosen one. Building all the variants first would
  // multiply the work at each depth.
  return choose(
    createBlock,
    () =>
      box({
        child: child(),
        ...optionally({ padding: 8 }),
        ...optionally({ height: choose(80, 200) }),
        ...optionally({ width: 200 }),
      }),
    () => box({ child: child(), alignment: 'center', ...optionally({ height: 120 }) }),
    () => node('center', { child: child() }),
    () => node('gestureDetector', { child: child(), action: { url: '/tap' } }),
    () => node('stack', { children: createSome(child), ...optionally({ fit: 'passthrough' }) }),
    () => createLine('row', child, createShare, createShare),
    () => createLine('column', child, createShare),
  )();
}

/** Creates a random layout that fits into the space it has. Others have no correct result. */
function createValidLayout(): { layout: PageNode; expectedBoxes: ReturnType<typeof calculateExpectedBoxes> } {
  for (;;) {
    const layout = box({ margin: 0, child: createRandomNode(4) });
    // If the calculation throws, the layout is dropped and the loop tries another.
    try {
      const expectedBoxes = calculateExpectedBoxes(layout, 390);
      if (Object.keys(expectedBoxes).length > 3) return { layout, expectedBoxes };
    } catch {}
  }
}

test('the browser draws 300 random layouts where a separate calculation expects them', () => {
  const failures: string[] = [];
  for (const { layout, expectedBoxes } of Array.from({ length: 300 }, createValidLayout)) {
    const { element, find, remove } = drawNodes([layout]);
    const page = element.getBoundingClientRect();
    for (const [name, expected] of Object.entries(expectedBoxes)) {
      const { left, top, width, height } = find(name).getBoundingClientRect();
      const actual = [left - page.left, top - page.top, width, height];
      // Allows a difference of one pixel: for an expected 40, 40.6 passes and 41.5 fails.
      if (actual.every((value, index) => Math.abs(value - (expected[index] ?? 0)) <= 1)) continue;
      failures.push(`${name} lies at ${actual} and not at ${expected} in ${JSON.stringify(layout)}`);
      // One failure per layout is enough. This leaves only the inner loop, so `remove` still runs.
      break;
    }
    remove();
  }
  // Only the smallest wrong layout is shown, as it is the easiest to understand.
  expect(failures.sort((a, b) => a.length - b.length).slice(0, 1)).toEqual([]);
});
