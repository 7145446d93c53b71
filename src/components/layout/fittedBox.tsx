import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { alignment, boxFit, clip } from '../../design/enumerations';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { observeSize } from '../../platform/observeSize';
import { required } from '../../records/codecs';
import { record } from '../../records/record';
import { type Alignment, alignmentToFractions } from './align';
import { batchUniqueItemsInMicrotask } from './batchInMicrotask';
import css from './fittedBox.module.css';
import layout from './layout.module.css';

const FittedBoxDefinition = record('FittedBoxDefinition', {
  ...header,
  /** The position of the child, if it doesn't fill the box. */
  alignment: bound.oneOf(alignment)('center'),
  /**
   * How the child is scaled. "contain" shows all of it, "cover" fills the box, and "scaleDown" only makes it smaller.
   */
  fit: bound.oneOf(boxFit)('contain'),
  /** With "none", a child that is too large sticks out. With all other values, the child is cut off. */
  clipBehavior: bound.oneOf(clip)('none'),
  child: required(bound.node()),
});

export const fittedBox = component(FittedBoxDefinition, ({ alignment, fit, clipBehavior, child }, self) => (
  <ScaledToBox
    alignment={alignment}
    fit={fit}
    className={`${layout.sized} ${clipBehavior === 'none' ? '' : layout.clipped}`}
    testId={self.root['data-testid']}
  >
    <NodeView node={child} />
  </ScaledToBox>
));

interface ScaledToBoxProps {
  readonly alignment?: Alignment;
  readonly fit?: keyof typeof scalesByFit;
  readonly className: string | undefined;
  readonly testId?: string | undefined;
  readonly children: ReactNode;
}

/** Scales its content to the size of the box. `fit` decides how the content fills the box. */
export function ScaledToBox({
  alignment = 'center',
  fit = 'contain',
  className,
  testId,
  children,
}: ScaledToBoxProps): ReactNode {
  const box = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const [outer, inner] = [box.current, content.current];
    if (!outer || !inner) return;
    const fitted = { outer, inner, fit, alignment };
    scaleBeforePaint(fitted);
    return observeSize([outer, inner], () => requestAnimationFrame(() => scaleBeforePaint(fitted)));
  }, [fit, alignment]);
  return (
    <div ref={box} className={`${css.box} ${className}`} data-testid={testId}>
      <div ref={content} className={css.content}>
        {children}
      </div>
    </div>
  );
}

interface ScaledElement {
  readonly outer: HTMLElement;
  readonly inner: HTMLElement;
  readonly fit: keyof typeof scalesByFit;
  readonly alignment: Alignment;
}

/**
 * Scales the content of several boxes at once. All elements are measured before any of them changes, because the
 * browser calculates the layout again after each change.
 */
const scaleBeforePaint = batchUniqueItemsInMicrotask<ScaledElement>((fitted) => {
  const boxes = fitted.map((box) => {
    const { offsetWidth: width, offsetHeight: height } = box.inner;
    // The browser calculates the height of the box from its width and `--ratio`. With "scaleDown", the child is never
    // enlarged. So if the box is wider than the child, the ratio is calculated with the width of the box: the box is
    // then as high as the child.
    const widthAtChildHeight = box.fit === 'scaleDown' ? Math.max(width, box.outer.clientWidth) : width;
    return { ...box, width, height, widthAtChildHeight };
  });
  for (const { outer, width, height, widthAtChildHeight } of boxes) {
    outer.style.setProperty('--width', `${width}px`);
    outer.style.setProperty('--ratio', `${widthAtChildHeight} / ${height}`);
  }
  const scaledBoxes = boxes.map((box) => ({ ...box, transform: transformToFit(box) }));
  for (const { inner, transform } of scaledBoxes) inner.style.transform = transform;
});

type MeasuredElement = ScaledElement & { readonly width: number; readonly height: number };

function transformToFit({ outer, width, height, fit, alignment }: MeasuredElement): string {
  const { clientWidth, clientHeight } = outer;
  const [scaleX, scaleY] = scalesByFit[fit](clientWidth / width, clientHeight / height);
  const [x, y] = alignmentToFractions(alignment);
  const left = (clientWidth - width * scaleX) * x;
  const top = (clientHeight - height * scaleY) * y;
  return `translate(${left}px, ${top}px) scale(${scaleX}, ${scaleY})`;
}

/**
 * Functions that return the horizontal and vertical scale of the child. Their arguments are the width and height of the
 * box, divided by those of the child.
 */
const scalesByFit = {
  fill: (x: number, y: number) => [x, y],
  contain: (x: number, y: number) => equalScales(Math.min(x, y)),
  cover: (x: number, y: number) => equalScales(Math.max(x, y)),
  fitWidth: (x: number) => equalScales(x),
  fitHeight: (_: number, y: number) => equalScales(y),
  none: () => equalScales(1),
  scaleDown: (x: number, y: number) => equalScales(Math.min(x, y, 1)),
} satisfies Record<string, (x: number, y: number) => readonly [number, number]>;

function equalScales(scale: number): [number, number] {
  return [scale, scale];
}
