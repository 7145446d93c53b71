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
  const boxes: Record<string, readonly number[]> = {};
  const addBox = ({ name, size, inside }: Box, [x, y]: XY) => {
    if (name) boxes[name] = [x, y, ...size];
    for (const { box, at } of inside) addBox(box, [x + at[0], y + at[1]]);
  };
  addBox(layOut(layout, [width, 0], [width, unlimited]), zero);
  return boxes;
}

const unlimited = Number.POSITIVE_INFINITY;
const zero: XY = [0, 0];

function layOut(node: PageNode, min: XY, max: XY): Box {
  const parameters = node.parameters as unknown as Parameters;
  const { child, children } = parameters;
  switch (node.type) {
    case 'container':
      return layOutContainer(node, min, max);
    case 'center':
      return layOutCentered(child, min, max);
    case 'stack': {
      const layers = children.map((layer) => layOut(layer, parameters.fit === 'passthrough' ? min : zero, max));
      const size = forBothDirections((axis) => Math.max(min[axis], ...layers.map((layer) => layer.size[axis])));
      return { size, inside: layers.map((box) => ({ box, at: zero })) };
    }
    case 'row':
      return layOutLine(parameters, min, max, 0);
    case 'column':
      return layOutLine(parameters, min, max, 1);
  }
  // All other components only wrap their child.
  return layOut(child, min, max);
}

/** The margin is outside of the container's width and height, the padding inside. */
function layOutContainer({ key, parameters }: PageNode, min: XY, max: XY): Box {
  const { margin = 0, ...others } = parameters as unknown as Parameters;
  const subtractMargin = (limit: XY) => forBothDirections((axis) => Math.max(0, limit[axis] - 2 * margin));
  const box = layOutContainerWithoutMargin(others, subtractMargin(min), subtractMargin(max));
  return addSpaceAround({ ...box, name: key }, margin);
}

function layOutContainerWithoutMargin(parameters: Parameters, min: XY, max: XY): Box {
  const { child, width, height, padding = 0, alignment } = parameters;
  // In a parent with a fixed height, the app would let the container keep its own height, but not its own width. This
  // calculation treats both directions alike, so it can't predict such a layout.
  if (height !== undefined && (height < min[1] || height > max[1]))
    throw new Error('The container has another height than its parent allows.');
  const ownSize = [width, height] as const;
  const limitContent = (limit: XY) =>
    forBothDirections((axis) => clamp(ownSize[axis] ?? limit[axis], min[axis], max[axis]) - 2 * padding);
  const [minContent, maxContent] = [limitContent(min), limitContent(max)];
  if (!child) return addSpaceAround({ size: minContent, inside: [] }, padding);
  const layOutContent = alignment === 'center' ? layOutCentered : layOut;
  return addSpaceAround(layOutContent(child, minContent, maxContent), padding);
}

function addSpaceAround(box: Box, space: number): Box {
  return { size: forBothDirections((axis) => box.size[axis] + 2 * space), inside: [{ box, at: [space, space] }] };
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
  readonly mainAxisAlignment?: keyof typeof alignmentFractions;
  readonly crossAxisAlignment?: keyof typeof alignmentFractions;
}

/** The box takes all the available space. If the space is unlimited, the box is as large as its child. */
function layOutCentered(child: PageNode, min: XY, max: XY): Box {
  const box = layOut(child, zero, max);
  const size = forBothDirections((axis) => Math.max(min[axis], max[axis] < unlimited ? max[axis] : box.size[axis]));
  return { size, inside: [{ box, at: forBothDirections((axis) => (size[axis] - box.size[axis]) / 2) }] };
}

/** 0 is the horizontal axis, 1 the vertical one: the indexes of `XY`. */
type Axis = 0 | 1;

/** Lays out the children of a row (axis 0) or column (axis 1). */
function layOutLine({ children, ...parameters }: Parameters, min: XY, max: XY, mainAxis: Axis): Box {
  const boxes = layOutChildrenOfLine(children, max, mainAxis);
  const usedLength = sum(boxes.map(({ size }) => size[mainAxis]));
  const length = max[mainAxis] < unlimited ? max[mainAxis] : usedLength;
  if (usedLength > length + 0.01) throw new Error('The children need more space than there is.');

  const size = forBothDirections((axis) =>
    axis === mainAxis ? length : Math.max(min[axis], ...boxes.map((box) => box.size[axis])),
  );
  const crossAxis = mainAxis === 0 ? 1 : 0;
  const crossFraction = alignmentFractions[parameters.crossAxisAlignment ?? 'center'];
  let nextStart = (length - usedLength) * alignmentFractions[parameters.mainAxisAlignment ?? 'start'];
  const inside = boxes.map((box) => {
    const start = nextStart;
    nextStart += box.size[mainAxis];
    const crossPosition = (size[crossAxis] - box.size[crossAxis]) * crossFraction;
    return { box, at: forBothDirections((axis) => (axis === mainAxis ? start : crossPosition)) };
  });
  return { size, inside };
}

/** Children with a fixed size are measured first. The others then share the remaining space. */
function layOutChildrenOfLine(children: readonly PageNode[], max: XY, mainAxis: Axis): readonly Box[] {
  const withLength = (size: XY, length: number) =>
    forBothDirections((axis) => (axis === mainAxis ? length : size[axis]));
  const fixedBoxes = new Map(
    children
      .filter((child) => readShare(child) === 0)
      .map((child) => [child, layOut(child, zero, withLength(max, unlimited))]),
  );
  const freeSpace = max[mainAxis] - sum([...fixedBoxes.values()].map(({ size }) => size[mainAxis]));
  const shareCount = sum(children.map(readShare));
  if (shareCount > 0 && (freeSpace <= 0 || freeSpace === unlimited))
    throw new Error('There is no free space to share.');
  const layOutInFreeSpace = (child: PageNode) => {
    const length = (freeSpace * readShare(child)) / shareCount;
    // An "expanded" child has to fill its share, a "flexible" one can be smaller.
    const minLength = child.type === 'expanded' ? length : 0;
    return layOut(child, withLength(zero, minLength), withLength(max, length));
  };
  return children.map((child) => fixedBoxes.get(child) ?? layOutInFreeSpace(child));
}

function readShare({ type, parameters }: PageNode): number {
  return type === 'expanded' || type === 'flexible' ? Number(parameters?.flex ?? 1) : 0;
}

const alignmentFractions = { start: 0, center: 0.5, end: 1 };

function forBothDirections(make: (axis: Axis) => number): XY {
  return [make(0), make(1)];
}

function clamp(value: number, min: number, max: number): number {
  return Math.min(Math.max(value, min), max);
}

function sum(numbers: readonly number[]): number {
  return numbers.reduce((total, number) => total + number, 0);
}
