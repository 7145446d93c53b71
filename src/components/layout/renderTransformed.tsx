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

/** Moves what is seen; the child's place among its neighbours stays as it was. So does the place of its taps, if asked for. */
export function renderTransformed(
  change: CssDeclarations,
  { child, transformHitTests }: Content,
  self: Self,
): ReactNode {
  const content = child && <NodeView node={child} />;
  const moved = `${css.box} ${cssClass(change)}`;
  if (transformHitTests) {
    return (
      <div {...self.root} className={moved}>
        {content}
      </div>
    );
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only hands presses on
    // biome-ignore lint/a11y/useKeyWithClickEvents: keyboards reach the child itself
    <div {...self.root} className={css.box} onClick={clickUntransformedTarget}>
      <div className={`${moved} ${css.untouched}`}>{content}</div>
    </div>
  );
}

/** Presses what would lie under the finger if nothing had been moved. */
function clickUntransformedTarget(event: MouseEvent<HTMLElement>): void {
  const { currentTarget: place, target, clientX, clientY } = event;
  if (target !== place) return;
  event.stopPropagation();
  const moved = place.firstElementChild as HTMLElement;
  moved.style.cssText = 'transform: none; pointer-events: auto';
  const pressed = document.elementFromPoint(clientX, clientY) as HTMLElement;
  moved.style.cssText = '';
  if (moved.contains(pressed)) pressed.click();
}

/** The point that stays where it is: a corner, an edge or the middle, and from there a distance. */
export function toTransformOrigin(alignment: Alignment, { dx, dy }: Offset = { dx: 0, dy: 0 }): string {
  const [x, y] = alignmentToFractions(alignment);
  return `calc(${100 * x}% + ${dx}px) calc(${100 * y}% + ${dy}px)`;
}
