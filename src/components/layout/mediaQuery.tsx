import { useLayoutEffect, useRef } from 'react';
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
    useLayoutEffect(() => {
      if (element.current) limitLetters(element.current, least, most);
    }, [least, most]);
    return (
      <div {...self.root} ref={element} className={css.clear}>
        <NodeView node={child} />
      </div>
    );
  },
);

function limitLetters(element: HTMLElement, least: number, most: number): void {
  const scale = Number.parseFloat(getComputedStyle(document.documentElement).fontSize) / 16;
  const factor = Math.min(Math.max(scale, least), most) / scale;
  element.removeAttribute('style');
  if (factor === 1) return;
  for (const token of [...fontSize.names, ...lineHeight.names]) {
    element.style.setProperty(`--${token}`, `${Number.parseFloat(tokenValue(element, token)) * factor}rem`);
  }
}
