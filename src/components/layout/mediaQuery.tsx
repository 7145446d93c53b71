import { createContext, type ReactNode, use, useLayoutEffect, useRef } from 'react';
import { letterScale } from '../../design/letterSize';
import { tokenValue } from '../../design/ThemeScope';
import { fontSize, lineHeight } from '../../design/tokens';
import { component, type Self } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { required } from '../../records/codecs';
import { record } from '../../records/record';
import { around } from './flex';
import css from './layout.module.css';

const MediaQueryDefinition = record('MediaQueryDefinition', {
  ...header,
  /** The smallest text size, whatever the shopper has set on the phone. 1 is the normal size. */
  minTextScaleFactor: bound.real(1),
  /** The largest text size, whatever the shopper has set on the phone. 1 is the normal size, 1.3 is 30% larger. */
  maxTextScaleFactor: bound.real(1),
  child: required(bound.node()),
});

/** Part of a page whose texts follow the letter size that the shopper has set on the phone only within limits. */
export const mediaQuery = component(
  MediaQueryDefinition,
  ({ minTextScaleFactor: least, maxTextScaleFactor: most, child }, { root }) => (
    <LimitedLetters least={least} most={most} root={root} className={around(child)}>
      <NodeView node={child} />
    </LimitedLetters>
  ),
);

interface Limits {
  readonly least?: number;
  readonly most: number;
  readonly root?: Self['root'];
  readonly className?: string;
  readonly children: ReactNode;
}

export function LimitedLetters({ least = 0, most, root, className = css.box, children }: Limits) {
  const element = useRef<HTMLDivElement>(null);
  // Asked before anything is drawn: afterwards the browser would have to work out the whole page's styles for it.
  const phone = letterScale();
  const around = use(Scale) ?? phone;
  const scale = Math.min(Math.max(around, least), most);
  useLayoutEffect(() => {
    if (element.current) resizeLetters(element.current, scale / around, scale / phone);
  }, [scale, around, phone]);
  return (
    <div {...root} ref={element} className={className}>
      <Scale value={scale}>{children}</Scale>
    </div>
  );
}

/** How much larger than usual letters are here, if not as the phone has them. */
const Scale = createContext<number | undefined>(undefined);

/** Sizes come from tokens, or from numbers in the document. */
function resizeLetters(element: HTMLElement, change: number, letters: number): void {
  element.removeAttribute('style');
  if (change === 1) return;
  element.style.setProperty('--letters', String(letters));
  for (const token of [...fontSize.names, ...lineHeight.names]) {
    element.style.setProperty(`--${token}`, `${Number.parseFloat(tokenValue(element, token)) * change}rem`);
  }
}
