import { useLayoutEffect, useRef } from 'react';
import { type CssDeclarations, cssClass } from '../../design/cssClass';
import {
  axis,
  clip,
  textDirection,
  verticalDirection,
  wrapAlignment,
  wrapCrossAlignment,
} from '../../design/enumerations';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeList } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { observeSize } from '../../platform/observeSize';
import { required } from '../../records/codecs';
import { record } from '../../records/record';
import { batchUniqueItemsInMicrotask } from './batchInMicrotask';
import { flexAlignments } from './flex';
import css from './layout.module.css';

const WrapDefinition = record('WrapDefinition', {
  ...header,
  /** "horizontal" fills lines from left to right, "vertical" fills columns from top to bottom. */
  direction: bound.oneOf(axis)('horizontal'),
  /** How the children are distributed within a line. */
  alignment: bound.oneOf(wrapAlignment)('start'),
  /** The space between two children in a line, in pixels. */
  spacing: bound.real(0),
  /** How the lines are distributed vertically, if the wrap is taller than all of them together. */
  runAlignment: bound.oneOf(wrapAlignment)('start'),
  /** The space between two lines, in pixels. */
  runSpacing: bound.real(0),
  /** How the children of a line are aligned, if they have different heights. */
  crossAxisAlignment: bound.oneOf(wrapCrossAlignment)('start'),
  /** Whether a line begins on the left ("ltr") or on the right ("rtl"). Default: the direction of the language. */
  textDirection: bound.oneOf(textDirection)(),
  /** "up" begins with the first line at the bottom. */
  verticalDirection: bound.oneOf(verticalDirection)('down'),
  /** With "none", a child that is too large sticks out. With all other values, the child is cut off. */
  clipBehavior: bound.oneOf(clip)('none'),
  children: required(bound.nodes()),
});

/** Draws its children one after another, and starts a new line when there is no more space. */
export const wrap = component(WrapDefinition, (properties, self) => {
  const { direction, textDirection, verticalDirection, spacing, runSpacing } = properties;
  const isHorizontal = direction === 'horizontal';
  const isUpwards = verticalDirection === 'up';
  const element = useRef<HTMLDivElement>(null);
  useLayoutEffect(
    () => (isHorizontal && element.current ? fitWidthToLines(element.current) : undefined),
    [isHorizontal],
  );
  const directionStyles: CssDeclarations = isHorizontal
    ? { flexWrap: isUpwards ? 'wrap-reverse' : undefined, gap: `${runSpacing}px ${spacing}px` }
    : { flexDirection: isUpwards ? 'column-reverse' : 'column', gap: `${spacing}px ${runSpacing}px` };
  const linesClass = cssClass({
    ...directionStyles,
    justifyContent: flexAlignments[properties.alignment],
    alignContent: flexAlignments[properties.runAlignment],
    alignItems: flexAlignments[properties.crossAxisAlignment],
  });
  const orderClass = isHorizontal && textDirection ? { ltr: css.fromLeft, rtl: css.fromRight }[textDirection] : '';
  const clipClass = properties.clipBehavior === 'none' ? '' : css.clipped;
  return (
    <div {...self.root} ref={element} className={`${css.wrap} ${orderClass} ${clipClass} ${linesClass}`}>
      <NodeList nodes={properties.children} />
    </div>
  );
});

/**
 * Makes the element only as wide as its widest line. Browsers would use the full width as soon as there are two lines.
 * Returns a function that ends the adjustment.
 */
function fitWidthToLines(element: HTMLElement): () => void {
  measureBeforePaint(element);
  const resizable = element.parentElement ? [element, element.parentElement] : [element];
  return observeSize(resizable, () => requestAnimationFrame(() => measureBeforePaint(element)));
}

const measureBeforePaint = batchUniqueItemsInMicrotask<HTMLElement>((elements) => {
  for (const { style } of elements) style.removeProperty('--runs');
  const widths = elements.map((element) => (hasSeveralLines(element) ? measureWidestLine(element) : undefined));
  elements.forEach(({ style }, index) => {
    if (widths[index] !== undefined) style.setProperty('--runs', `${widths[index]}px`);
  });
});

/**
 * Whether the children wrap onto several lines. If they do, the last child is below the first one instead of next to
 * it.
 */
function hasSeveralLines({ children }: HTMLElement): boolean {
  const [first, last] = [children[0], children[children.length - 1]] as (HTMLElement | undefined)[];
  return Boolean(first && last && last.offsetTop >= first.offsetTop + first.offsetHeight);
}

function measureWidestLine(element: HTMLElement): number {
  const style = getComputedStyle(element);
  const availableWidth = Number.parseFloat(style.width);
  const spacing = Number.parseFloat(style.columnGap);
  // The opening animation of a page scales the page down, and the measured widths with it. Dividing by the scale gives
  // the real widths.
  const scale = element.getBoundingClientRect().width / availableWidth;
  const childWidths = Array.from(element.children, (child) => measureWidthWithMargins(child, scale));
  // Allow for rounding errors: the browser also puts children into one line if they are only slightly too wide.
  const widestLine = findWidestLine(childWidths, spacing, availableWidth + roundingErrorPx);
  return Math.min(availableWidth, roundUpToWholePixels(widestLine));
}

function measureWidthWithMargins(child: Element, scale: number): number {
  const { marginLeft, marginRight } = getComputedStyle(child);
  return child.getBoundingClientRect().width / scale + Number.parseFloat(marginLeft) + Number.parseFloat(marginRight);
}

/** How far a measured width can differ from the real one. */
const roundingErrorPx = 0.01;

/**
 * Rounds up, because the browser would start another line if the width were slightly too small. Rounding errors don't
 * count: 100.001 becomes 100.
 */
function roundUpToWholePixels(width: number): number {
  return Math.ceil(width - roundingErrorPx);
}

/** Distributes children over lines as the browser does, and returns the width of the widest line. */
function findWidestLine(childWidths: readonly number[], spacing: number, availableWidth: number): number {
  const [firstWidth = 0, ...otherWidths] = childWidths;
  let lineWidth = firstWidth;
  let widestLine = firstWidth;
  for (const width of otherWidths) {
    const widthWithChild = lineWidth + spacing + width;
    const startsNewLine = widthWithChild > availableWidth;
    lineWidth = startsNewLine ? width : widthWithChild;
    widestLine = Math.max(widestLine, lineWidth);
  }
  return widestLine;
}
