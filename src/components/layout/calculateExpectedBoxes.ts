import type { PageNode } from '../../../sample-backend/nodes';

/** A horizontal and a vertical value in pixels. */
type XY = readonly [x: number, y: number];

interface Box {
  readonly name?: string | undefined;
  readonly size: XY;
  readonly inside: readonly { readonly box: Box; readonly at: XY }[];
}

/**
 * Calculates where the containers of a layout should be, for a test that compares the result with the browser. Returns
 * [left, top, width, height] in pixels for each key. Every node gets a minimum and a maximum size from its parent,
 * chooses its size, and is then positioned by the parent. Throws if the layout needs more space than there is.
 */
export function calculateExpectedBoxes(layout: PageNode, width: number): Readonly<Record<string, readonly number[]>> {
  const places: Record<string, readonly number[]> = {};
  const note = ({ name, size, inside }: Box, [x, y]: XY) => {
    if (name) places[name] = [x, y, ...size];
    for (const { box, at } of inside) note(box, [x + at[0], y + at[1]]);
  };
  note(layOut(layout, [width, 0], [width, endless]), nothing);
  return places;
}

const endless = Number.POSITIVE_INFINITY;
const nothing: XY = [0, 0];

function layOut(node: PageNode, least: XY, most: XY): Box {
  const parameters = node.parameters as unknown as Parameters;
  const { child, children } = parameters;
  switch (node.type) {
    case 'container': {
      const { width, height, padding = 0, margin = 0, alignment } = parameters;
      if (margin > 0) {
        const without = { ...node, parameters: { ...parameters, margin: 0 } };
        const within = (limit: XY) => forBothDirections((way) => Math.max(0, limit[way] - 2 * margin));
        const box = layOut(without, within(least), within(most));
        return {
          size: forBothDirections((way) => box.size[way] + 2 * margin),
          inside: [{ box, at: [margin, margin] }],
        };
      }
      if (height !== undefined && (height < least[1] || height > most[1]))
        throw new Error('Its place has another height.');
      const inner = (limit: XY) =>
        forBothDirections((way) => clamp([width, height][way] ?? limit[way], least[way], most[way]) - 2 * padding);
      const put = alignment === 'center' ? layOutCentered : layOut;
      const content = child ? put(child, inner(least), inner(most)) : { size: inner(least), inside: [] };
      const size = forBothDirections((way) => content.size[way] + 2 * padding);
      return { name: node.key, size, inside: [{ box: content, at: [padding, padding] }] };
    }
    case 'center':
      return layOutCentered(child, least, most);
    case 'stack': {
      const layers = children.map((layer) => layOut(layer, parameters.fit === 'passthrough' ? least : nothing, most));
      const size = forBothDirections((way) => Math.max(least[way], ...layers.map((layer) => layer.size[way])));
      return { size, inside: layers.map((box) => ({ box, at: nothing })) };
    }
    case 'row':
      return layOutLine(parameters, least, most, 0);
    case 'column':
      return layOutLine(parameters, least, most, 1);
  }
  return layOut(child, least, most);
}

interface Parameters {
  readonly child: PageNode;
  readonly children: readonly PageNode[];
  readonly width?: number;
  readonly height?: number;
  readonly padding?: number;
  readonly margin?: number;
  readonly alignment?: string;
  readonly fit?: string;
  readonly flex?: number;
  readonly mainAxisAlignment?: keyof typeof parts;
  readonly crossAxisAlignment?: keyof typeof parts;
}

/** The box takes all the available space. If the space is unlimited, the box is as large as its child. */
function layOutCentered(child: PageNode, least: XY, most: XY): Box {
  const box = layOut(child, nothing, most);
  const size = forBothDirections((way) => Math.max(least[way], most[way] < endless ? most[way] : box.size[way]));
  return { size, inside: [{ box, at: forBothDirections((way) => (size[way] - box.size[way]) / 2) }] };
}

/** Children with a fixed size are measured first. The others then share the remaining space. */
function layOutLine({ children, ...own }: Parameters, least: XY, most: XY, along: 0 | 1): Box {
  const across = along === 0 ? 1 : 0;
  const upTo = (length: number) => forBothDirections((way) => (way === along ? length : most[way]));
  const shareOf = ({ type, parameters }: PageNode) =>
    type === 'expanded' || type === 'flexible' ? Number(parameters?.flex ?? 1) : 0;
  const lengthOf = (boxes: readonly Box[]) => sum(boxes.map(({ size }) => size[along]));

  const kept = new Map(
    children.flatMap((child) => (shareOf(child) ? [] : [[child, layOut(child, nothing, upTo(endless))]])),
  );
  const free = most[along] - lengthOf([...kept.values()]);
  const part = free / sum(children.map(shareOf));
  const boxes = children.map((child) => {
    const share = part * shareOf(child);
    const tight = forBothDirections((way) => (way === along ? share : 0));
    return kept.get(child) ?? layOut(child, child.type === 'expanded' ? tight : nothing, upTo(share));
  });
  const used = lengthOf(boxes);
  const length = most[along] < endless ? most[along] : used;
  const isShared = kept.size < children.length;
  if (used > length + 0.01 || (isShared && !(free > 0 && free < endless))) throw new Error('There is no such room.');

  const size = forBothDirections((way) =>
    way === along ? length : Math.max(least[way], ...boxes.map((box) => box.size[way])),
  );
  let next = (length - used) * parts[own.mainAxisAlignment ?? 'start'];
  const inside = boxes.map((box) => {
    const start = next;
    next += box.size[along];
    const aside = (size[across] - box.size[across]) * parts[own.crossAxisAlignment ?? 'center'];
    return { box, at: forBothDirections((way) => (way === along ? start : aside)) };
  });
  return { size, inside };
}

const parts = { start: 0, center: 0.5, end: 1 };

function forBothDirections(make: (way: 0 | 1) => number): XY {
  return [make(0), make(1)];
}

function clamp(value: number, least: number, most: number): number {
  return Math.min(Math.max(value, least), most);
}

function sum(numbers: readonly number[]): number {
  return numbers.reduce((total, number) => total + number, 0);
}
