import { useLayoutEffect, useRef } from 'react';
import { letterScale } from '../../design/letterSize';
import { tokenValue } from '../../design/ThemeScope';
import { fontSize, lineHeight } from '../../design/tokens';
import { component } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
import { MediaQueryDefinition } from './definitions';
import css from './layout.module.css';

/** Part of a page whose texts follow the letter size that the shopper has set on the phone only within limits. */
export const mediaQuery = component(
  MediaQueryDefinition,
  ({ minTextScaleFactor: least, maxTextScaleFactor: most, child }, self) => {
    const element = useRef<HTMLDivElement>(null);
    // Asked before anything is drawn: afterwards the browser would have to work out the whole page's styles for it.
    const scale = letterScale();
    const factor = Math.min(Math.max(scale, least), most) / scale;
    useLayoutEffect(() => {
      if (element.current) resizeLetters(element.current, factor);
    }, [factor]);
    return (
      <div {...self.root} ref={element} className={css.box}>
        <NodeView node={child} />
      </div>
    );
  },
);

function resizeLetters(element: HTMLElement, factor: number): void {
  element.removeAttribute('style');
  if (factor === 1) return;
  for (const token of [...fontSize.names, ...lineHeight.names]) {
    element.style.setProperty(`--${token}`, `${Number.parseFloat(tokenValue(element, token)) * factor}rem`);
  }
}
