import { expect, test } from 'vitest';
import { node, type PageNode } from '../../../sample-backend/nodes';
import { Random } from '../../../tests/random';
import { drawNodes } from '../testing';
import { calculateExpectedBoxes } from './calculateExpectedBoxes';

const random = new Random(1);
const pick = <T>(...choices: readonly T[]): T => random.of(choices);

const maybe = (parameters: object) => pick({}, parameters);
const few = (make: () => PageNode) => Array.from({ length: pick(1, 2, 3) }, make);
const color = 'qx-color-neutral-40';
let count = 0;

function box(parameters: object): PageNode {
  return node('container', { color, ...pick({}, {}, {}, { margin: 6 }), ...parameters }, `box ${count++}`);
}

function anything(depth: number): PageNode {
  const block = () => box({ width: pick(20, 40, 90), height: pick(16, 40, 60) });
  if (depth === 0) return block();
  const child = () => anything(depth - 1);
  const share = () => node(pick('expanded', 'flexible'), { child: child(), ...maybe({ flex: 2 }) });
  const line = (type: string, ...makers: (() => PageNode)[]) =>
    node(type, {
      children: few(() => pick(...makers)()),
      ...maybe({ mainAxisAlignment: pick('center', 'end') }),
      ...maybe({ crossAxisAlignment: pick('start', 'end') }),
    });
  return pick(
    block,
    () =>
      box({ child: child(), ...maybe({ padding: 8 }), ...maybe({ height: pick(80, 200) }), ...maybe({ width: 200 }) }),
    () => box({ child: child(), alignment: 'center', ...maybe({ height: 120 }) }),
    () => node('center', { child: child() }),
    () => node('gestureDetector', { child: child(), action: { url: '/tap' } }),
    () => node('stack', { children: few(child), ...maybe({ fit: 'passthrough' }) }),
    () => line('row', child, share, share),
    () => line('column', child, share),
  )();
}

/** One that a document may ask for: what sticks out of its place has no right one. */
function lawful(): { layout: PageNode; places: ReturnType<typeof calculateExpectedBoxes> } {
  for (;;) {
    const layout = box({ margin: 0, child: anything(4) });
    try {
      const places = calculateExpectedBoxes(layout, 390);
      if (Object.keys(places).length > 3) return { layout, places };
    } catch {}
  }
}

test('300 layouts made at random lie where a calculation puts them', () => {
  const wrong: string[] = [];
  for (const { layout, places } of Array.from({ length: 300 }, lawful)) {
    const { element, find, remove } = drawNodes([layout]);
    const page = element.getBoundingClientRect();
    for (const [name, place] of Object.entries(places)) {
      const { left, top, width, height } = find(name).getBoundingClientRect();
      const found = [left - page.left, top - page.top, width, height];
      if (found.every((value, index) => Math.abs(value - (place[index] ?? 0)) <= 1)) continue;
      wrong.push(`${name} lies at ${found} and not at ${place} in ${JSON.stringify(layout)}`);
      break;
    }
    remove();
  }
  // The shortest tells most.
  expect(wrong.sort((a, b) => a.length - b.length).slice(0, 1)).toEqual([]);
});
