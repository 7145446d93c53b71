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
import { batchUniqueItemsInMicrotask } from './batchInMicrotask';
import css from './layout.module.css';

const LayoutBuilderDefinition = record('LayoutBuilderDefinition', {
  ...header,
  child: required(bound.node()),
  /**
   * The action that runs when the available height is known, and whenever this height changes. The backend receives
   * `height` in pixels, or "Infinity" on a page that scrolls.
   */
  heightCallback: action(),
  /**
   * The action that runs when the available width is known, and whenever this width changes. The backend receives
   * `width` in pixels.
   */
  widthCallback: action(),
  /** Has no effect. */
  constrainChild: bound.boolean(false),
});

/**
 * Runs `widthCallback` and `heightCallback` with the width and height that are available to the child: once when the
 * component appears, and again whenever the available size changes.
 */
export const layoutBuilder = component(
  LayoutBuilderDefinition,
  ({ heightCallback, widthCallback, child }, self) => {
    const box = useRef<HTMLDivElement>(null);
    const reportedSize = useRef({ height: '', width: '' });
    const reportSize = useEffectEvent((size: AvailableSize) => {
      const previousSize = reportedSize.current;
      reportedSize.current = size;
      const { height, width } = size;
      if (height !== previousSize.height) heightCallback?.({ height }, height);
      if (width !== previousSize.width) widthCallback?.({ width }, width);
    });
    useEffect(() => {
      const element = box.current;
      if (!element) return;
      const listener = { element, onSize: (size: AvailableSize) => runAsAutomaticAction(() => reportSize(size)) };
      // Observe all ancestors. The nearest ancestors can be as small as their content, so their size doesn't always
      // change together with the available space.
      const ancestors: Element[] = [];
      for (let ancestor = element.parentElement; ancestor; ancestor = ancestor.parentElement) ancestors.push(ancestor);
      return observeSize(ancestors, () => measureBeforePaint(listener));
    }, []);
    return (
      <div {...self.root} ref={box} className={css.box}>
        <NodeView node={child} />
      </div>
    );
  },
  { padding: 'no' },
);

/**
 * The available space in pixels, such as "360.0". The value is "Infinity" in the direction in which the page scrolls,
 * and in rows that don't limit the width of their children.
 */
interface AvailableSize {
  readonly width: string;
  readonly height: string;
}

interface SizeListener {
  readonly element: HTMLElement;
  readonly onSize: (size: AvailableSize) => void;
}

/** Measures the available space by stretching all elements for a moment, so that they fill this space. */
const measureBeforePaint = batchUniqueItemsInMicrotask<SizeListener>((listeners) => {
  for (const { element } of listeners)
    element.style.cssText = 'width: var(--fill-width, 100vw); height: var(--fill-height)';
  const sizes = listeners.map(({ element }) => {
    // Read the computed size, because it doesn't change while a page opens with a zoom animation.
    // `getBoundingClientRect` would return smaller values.
    const style = getComputedStyle(element);
    const readSize = (side: 'width' | 'height') =>
      real.format(style.getPropertyValue(`--fill-${side}`) === 'auto' ? unlimited : Number.parseFloat(style[side]));
    return { width: readSize('width'), height: readSize('height') };
  });
  for (const { element } of listeners) element.removeAttribute('style');
  listeners.forEach(({ onSize }, index) => {
    onSize(sizes[index] as AvailableSize);
  });
});

const unlimited = Number.POSITIVE_INFINITY;
