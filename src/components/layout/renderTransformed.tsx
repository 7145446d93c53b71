import type { MouseEvent, ReactNode } from 'react';
import { type CssDeclarations, cssClass } from '../../design/cssClass';
import type { Self } from '../../engine/nodes/component';
import type { Offset } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import type { NodeDefinition } from '../../engine/nodes/node';
import { type Alignment, alignmentToFractions } from './align';
import css from './layout.module.css';

interface Content {
  readonly child?: NodeDefinition | undefined;
  readonly transformHitTests: boolean;
}

/**
 * Moves, turns or scales a child with a CSS transform, which doesn't change the layout around it. If
 * `transformHitTests` is false, the child reacts to taps where it would be without the transform.
 */
export function renderTransformed(
  transform: CssDeclarations,
  { child, transformHitTests }: Content,
  self: Self,
): ReactNode {
  const content = child && <NodeView node={child} />;
  const transformedClass = `${css.box} ${cssClass(transform)}`;
  if (transformHitTests) {
    return (
      <div {...self.root} className={transformedClass}>
        {content}
      </div>
    );
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the element only passes taps on to the child
    // biome-ignore lint/a11y/useKeyWithClickEvents: keyboards can focus the child itself
    <div {...self.root} className={css.box} onClick={clickUntransformedTarget}>
      <div className={`${transformedClass} ${css.untouched}`}>{content}</div>
    </div>
  );
}

/**
 * Used if `transformHitTests` is false. Clicks the element that would be under the finger if the child weren't
 * transformed. The child has `pointer-events: none`, so the box around the child receives the tap.
 */
function clickUntransformedTarget(event: MouseEvent<HTMLElement>): void {
  const { currentTarget: box, target, clientX, clientY } = event;
  // Ignore clicks from inside the child. They come from the keyboard, or from the `click()` at the end of this
  // function.
  if (target !== box) return;
  event.stopPropagation();
  const child = box.firstElementChild as HTMLElement;
  // `elementFromPoint` ignores elements with `pointer-events: none`, and finds moved elements only at their new place.
  // So `transform` and `pointer-events` are overridden during the call. Nothing flickers, because the browser doesn't
  // draw in between.
  child.style.cssText = 'transform: none; pointer-events: auto';
  const tappedElement = document.elementFromPoint(clientX, clientY) as HTMLElement;
  child.style.cssText = '';
  if (child.contains(tappedElement)) tappedElement.click();
}

/** Returns the value of `transform-origin` for an alignment and an additional offset in pixels. */
export function toTransformOrigin(alignment: Alignment, { dx, dy }: Offset = { dx: 0, dy: 0 }): string {
  const [x, y] = alignmentToFractions(alignment);
  return `calc(${100 * x}% + ${dx}px) calc(${100 * y}% + ${dy}px)`;
}
