import { useEffect, useEffectEvent, useRef } from 'react';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { runAsAutomaticAction } from '../../engine/state/causeChain';
import { observeSize } from '../../platform/observeSize';
import { real, required } from '../../records/codecs';
import { record } from '../../records/record';
import { batchBeforePaint } from './batchBeforePaint';
import css from './layout.module.css';

const LayoutBuilderDefinition = record('LayoutBuilderDefinition', {
  ...header,
  child: required(bound.node()),
  /**
   * The action that runs when the available height is known, and whenever it changes. The backend receives it in pixels
   * as `height`. On a page that scrolls it is "Infinity".
   */
  heightCallback: action(),
  /**
   * The action that runs when the available width is known, and whenever it changes. The backend receives it in pixels
   * as `width`.
   */
  widthCallback: action(),
  /** Has no effect. */
  constrainChild: bound.boolean(false),
});

/** Tells the page how much room its child has: when it first knows, and whenever that changes. */
export const layoutBuilder = component(
  LayoutBuilderDefinition,
  ({ heightCallback, widthCallback, child }, self) => {
    const box = useRef<HTMLDivElement>(null);
    const told = useRef({ height: '', width: '' });
    const tell = useEffectEvent((room: AvailableSize) => {
      const before = told.current;
      told.current = room;
      const { height, width } = room;
      if (height !== before.height) heightCallback?.({ height }, height);
      if (width !== before.width) widthCallback?.({ width }, width);
    });
    useEffect(() => {
      const element = box.current;
      if (!element) return;
      const listener = { element, tell: (room: AvailableSize) => runAsAutomaticAction(() => tell(room)) };
      // The nearest ones may be no larger than their content, and know nothing of the room around them.
      const around: Element[] = [];
      for (let place = element.parentElement; place; place = place.parentElement) around.push(place);
      return observeSize(around, () => measureBeforePaint(listener));
    }, []);
    return (
      <div {...self.root} ref={box} className={css.box}>
        <NodeView node={child} />
      </div>
    );
  },
  { padding: 'no' },
);

/** "360.0", or "Infinity" where the page scrolls or a row lets its children be as wide as they want. */
interface AvailableSize {
  readonly width: string;
  readonly height: string;
}

interface SizeListener {
  readonly element: HTMLElement;
  readonly tell: (room: AvailableSize) => void;
}

/** For a moment the boxes take all the room that their places offer. */
const measureBeforePaint = batchBeforePaint<SizeListener>((listeners) => {
  for (const { element } of listeners)
    element.style.cssText = 'width: var(--fill-width, 100vw); height: var(--fill-height)';
  const rooms = listeners.map(({ element }) => {
    // Unlike the place on the screen, these don't change while a page opens and is drawn smaller.
    const style = getComputedStyle(element);
    const room = (side: 'width' | 'height') =>
      real.format(style.getPropertyValue(`--fill-${side}`) === 'auto' ? unlimited : Number.parseFloat(style[side]));
    return { width: room('width'), height: room('height') };
  });
  for (const { element } of listeners) element.removeAttribute('style');
  listeners.forEach(({ tell }, index) => {
    tell(rooms[index] as AvailableSize);
  });
});

const unlimited = Number.POSITIVE_INFINITY;
