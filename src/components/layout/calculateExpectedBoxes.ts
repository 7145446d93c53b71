import type { PageNode } from '../../../sample-backend/nodes';

/** A horizontal and a vertical value in pixels. */
interface XY {
  readonly x: number;
  readonly y: number;
}

interface Box {
  readonly name?: string | undefined;
  readonly size: XY;
  readonly inside: readonly { readonly box: Box; readonly at: XY }[];
}

/**
 * Calculates where the containers of a layout should be, for a test that compares the result with the browser. Returns
 * [left, top, width, height] in pixels for each container that has a key. Every node gets a minimum and a maximum size
 * from its parent, chooses its size, and is then positioned by the parent. Throws if the layout needs more space than
 * there is.
 */
export function calculateExpectedBoxes(layout: PageNode, width: number): Readonly<Record<string, readonly number[]>> {
  const boxes: Record<string, readonly number[]> = {};
  const addBox = ({ name, size, inside }: Box, { x, y }: XY) => {
    if (name) boxes[name] = [x, y, size.x, size.y];
    for (const { box, at } of inside) addBox(box, { x: x + at.x, y: y + at.y });
  };
  addBox(layOut(layout, { x: width, y: 0 }, { x: width, y: unlimited }), zero);
  return boxes;
}

const unlimited = Number.POSITIVE_INFINITY;
const zero: XY = { x: 0, y: 0 };

/** All parameters that affect the layout. Each type of node has only some of them. */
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

function layOut({ type, key, parameters: anyParameters }: PageNode, min: XY, max: XY): Box {
  const parameters = anyParameters as unknown as Parameters;
  switch (type) {
    case 'container':
      return layOutContainer(parameters, key, min, max);
    case 'center':
      return layOutCentered(parameters.child, min, max);
    case 'stack':
      return layOutStack(parameters, min, max);
    case 'row':
      return layOutFlex(parameters, min, max, 'x');
    case 'column':
      return layOutFlex(parameters, min, max, 'y');
  }
  // All other components only wrap their child.
  return layOut(parameters.child, min, max);
}

/** Lays out a container with the space around it. */
function layOutContainer(parameters: Parameters, name: string | undefined, min: XY, max: XY): Box {
  const { margin = 0 } = parameters;
  const box = layOutWithoutMargin(parameters, subtractSpaceAround(min, margin), subtractSpaceAround(max, margin));
  return addSpaceAround({ ...box, name }, margin);
}

/**
 * Lays out a container without its margin. The padding is a part of its width and height. Throws if the parent doesn't
 * allow the height of the container.
 */
function layOutWithoutMargin(container: Parameters, min: XY, max: XY): Box {
  const { child, width, height, padding = 0, alignment } = container;
  // In the app, a container keeps its own height even if its parent is smaller or larger. This function can't calculate
  // such a layout, so it throws an error, and the test skips the layout.
  if (height !== undefined && (height < min.y || height > max.y))
    throw new Error('The container has another height than its parent allows.');
  const allowedWidth = width === undefined ? undefined : Math.min(Math.max(width, min.x), max.x);
  const minContent = subtractSpaceAround({ x: allowedWidth ?? min.x, y: height ?? min.y }, padding);
  const maxContent = subtractSpaceAround({ x: allowedWidth ?? max.x, y: height ?? max.y }, padding);
  if (!child) return addSpaceAround({ size: minContent, inside: [] }, padding);
  const layOutContent = alignment === 'center' ? layOutCentered : layOut;
  return addSpaceAround(layOutContent(child, minContent, maxContent), padding);
}

function subtractSpaceAround({ x, y }: XY, space: number): XY {
  return { x: Math.max(0, x - 2 * space), y: Math.max(0, y - 2 * space) };
}

function addSpaceAround(box: Box, space: number): Box {
  const { x, y } = box.size;
  return { size: { x: x + 2 * space, y: y + 2 * space }, inside: [{ box, at: { x: space, y: space } }] };
}

/**
 * Lays out a box that centres its child. The box takes all the available space. If the space is unlimited, the box is
 * as large as its child.
 */
function layOutCentered(child: PageNode, min: XY, max: XY): Box {
  const box = layOut(child, zero, max);
  const sizeAlong = (axis: Axis) => Math.max(min[axis], max[axis] < unlimited ? max[axis] : box.size[axis]);
  const size = { x: sizeAlong('x'), y: sizeAlong('y') };
  return { size, inside: [{ box, at: { x: (size.x - box.size.x) / 2, y: (size.y - box.size.y) / 2 } }] };
}

/** Lays out a stack. All layers begin at the top left corner, and the stack is as large as the largest layer. */
function layOutStack({ children, fit }: Parameters, min: XY, max: XY): Box {
  const layers = children.map((layer) => layOut(layer, fit === 'passthrough' ? min : zero, max));
  const sizeAlong = (axis: Axis) => Math.max(min[axis], ...layers.map(({ size }) => size[axis]));
  return { size: { x: sizeAlong('x'), y: sizeAlong('y') }, inside: layers.map((box) => ({ box, at: zero })) };
}

type Axis = keyof XY;

/** Lays out a row (`mainAxis` is "x") or a column ("y"). */
function layOutFlex(parameters: Parameters, min: XY, max: XY, mainAxis: Axis): Box {
  const crossAxis = mainAxis === 'x' ? 'y' : 'x';
  const boxes = layOutFlexChildren(parameters.children, max, mainAxis);
  const usedLength = totalLength(boxes, mainAxis);
  const length = max[mainAxis] < unlimited ? max[mainAxis] : usedLength;
  if (usedLength > length + roundingTolerance) throw new Error('The children need more space than there is.');
  const thickness = Math.max(min[crossAxis], ...boxes.map(({ size }) => size[crossAxis]));

  const { mainAxisAlignment = 'start', crossAxisAlignment = 'center' } = parameters;
  const firstPosition = (length - usedLength) * alignmentFractions[mainAxisAlignment];
  const inside = boxes.map((box, index) => {
    const position = firstPosition + totalLength(boxes.slice(0, index), mainAxis);
    const crossPosition = (thickness - box.size[crossAxis]) * alignmentFractions[crossAxisAlignment];
    return { box, at: createXY(mainAxis, position, crossPosition) };
  });
  return { size: createXY(mainAxis, length, thickness), inside };
}

function createXY(mainAxis: Axis, main: number, cross: number): XY {
  return mainAxis === 'x' ? { x: main, y: cross } : { x: cross, y: main };
}

/** Children that share the free space can exceed it by a rounding error. */
const roundingTolerance = 0.01;

/** Children with a fixed size are measured first. The other children then share the remaining space. */
function layOutFlexChildren(children: readonly PageNode[], max: XY, mainAxis: Axis): readonly Box[] {
  const fixedChildren = children.filter((child) => readShare(child) === 0);
  const fixedBoxes = new Map(
    fixedChildren.map((child) => [child, layOut(child, zero, { ...max, [mainAxis]: unlimited })]),
  );
  const freeSpace = max[mainAxis] - totalLength([...fixedBoxes.values()], mainAxis);
  const shareCount = sum(children.map(readShare));
  if (shareCount > 0 && (freeSpace <= 0 || freeSpace === unlimited))
    throw new Error('There is no free space to share.');
  const layOutInFreeSpace = (child: PageNode) => {
    const length = (freeSpace * readShare(child)) / shareCount;
    // An "expanded" child has to fill its share, a "flexible" child can be smaller.
    const minLength = child.type === 'expanded' ? length : 0;
    return layOut(child, { ...zero, [mainAxis]: minLength }, { ...max, [mainAxis]: length });
  };
  return children.map((child) => fixedBoxes.get(child) ?? layOutInFreeSpace(child));
}

function readShare({ type, parameters }: PageNode): number {
  return type === 'expanded' || type === 'flexible' ? Number(parameters?.flex ?? 1) : 0;
}

const alignmentFractions = { start: 0, center: 0.5, end: 1 };

function totalLength(boxes: readonly Box[], axis: Axis): number {
  return sum(boxes.map(({ size }) => size[axis]));
}

function sum(numbers: readonly number[]): number {
  return numbers.reduce((total, number) => total + number, 0);
}
