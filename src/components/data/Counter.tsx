/*
 * Draws a number in a bubble that grows with its content. `CounterBadge` does the drawing from
 * plain properties, so other JSX can use it directly, while `counter` wraps it as a node and hands
 * over its properties and test id. A count of 0 is drawn like any other number.
 */
import type { ReactNode } from 'react';
import { cssClass } from '../../design/cssClass';
import { smallOrLarge } from '../../design/enumerations';
import { CounterStyle } from '../../design/styles/navigation';
import { useStyle } from '../../design/ThemeScope';
import { color } from '../../design/tokens';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { partName } from '../../engine/nodes/partName';
import type { Props } from '../../engine/nodes/resolveProperties';
import { nested, record } from '../../records/record';
import { Text } from '../text/Text';
import css from './Counter.module.css';

/**
 * No field has a default. An absent `size` must stay undefined, or the height from the theme would
 * never be used.
 */
export const CounterStyleOverrides = record('CounterStyleOverrides', {
  /** The height in pixels. */
  size: bound.real(),
  backgroundColor: bound.oneOf(color)(),
  textColor: bound.oneOf(color)(),
});

const CounterDefinition = record('CounterDefinition', {
  ...header,
  /** The number. From 100 on, "99+" is shown. */
  counter: bound.integer(0),
  size: bound.oneOf(smallOrLarge)('small'),
  styleOverrides: nested(CounterStyleOverrides)(),
});

/** A number in a small bubble. */
export function CounterBadge(props: Props<typeof CounterDefinition>): ReactNode {
  // These defaults repeat those of the record for JSX that renders the badge directly and leaves
  // properties out.
  const { counter = 0, size = 'small', styleOverrides: overrides = {}, testId } = props;
  const style = useStyle(CounterStyle, overrides);
  // The theme has one height for each size: "large" reads `largeHeight`. The result is the least
  // width as well as the least height, so one digit doesn't make the bubble narrower than it is
  // high.
  const height = overrides.size ?? style[`${size}Height`];
  const bubbleClass = cssClass({
    minWidth: height,
    minHeight: height,
    paddingInline: style[`${size}HorizontalPadding`],
    backgroundColor: style.backgroundColor,
    borderRadius: style.borderRadius,
  });
  return (
    <div className={`${css.counter} ${bubbleClass}`} data-testid={testId}>
      <Text
        fontFamily={style.fontFamily}
        fontSize={style.fontSize}
        fontWeight={style.fontWeight}
        lineHeight={style.lineHeight}
        align={style.textAlign}
        color={style.textColor}
        testId={partName(testId, 'counter')}
      >
        {counter < 100 ? String(counter) : '99+'}
      </Text>
    </div>
  );
}

/**
 * `key` is taken out because React treats a `key` in JSX as its own and doesn't pass it on as a
 * property.
 */
export const counter = component(CounterDefinition, ({ key, ...properties }, self) => (
  <CounterBadge {...properties} testId={self.root['data-testid']} />
));
