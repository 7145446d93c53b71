/*
 * Draws a status text in a coloured pill and accepts the properties of older badges, too. The
 * record supplies the text, a colour name and optional style overrides. While drawing, the colour
 * name is looked up in `colors`, unless an override gives the background directly. For an older
 * badge, one rule turns `textColor` into the font colour of the overrides.
 */
import { cssClass } from '../../design/cssClass';
import { BadgeStatusStyle } from '../../design/styles/badges';
import { useStyle } from '../../design/ThemeScope';
import { color, fontSize, fontWeight } from '../../design/tokens';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header, node } from '../../engine/nodes/node';
import { integer, oneOf, required, text, withAliases } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { convertOlder } from '../convertOlder';
import layout from '../layout/layout.module.css';
import { Text } from '../text/Text';
import css from './badge.module.css';

/**
 * None of these has a default: an absent value has to stay undefined for the fallbacks with `??`
 * below to work.
 */
const BadgeStyleOverrides = record('BadgeStyleOverrides', {
  fontColor: bound.oneOf(color)(),
  backgroundColor: bound.oneOf(color)(),
  fontWeight: bound.oneOf(fontWeight)(),
  /** The space before and after the text, in pixels. */
  horizontalPadding: bound.real(),
  /** The space above and below the text, in pixels. */
  verticalPadding: bound.real(),
  /** The radius of the corners, in pixels. */
  borderRadius: bound.real(),
  fontSize: bound.oneOf(fontSize)(),
});

/**
 * Each name allowed for `color` needs an entry in `colors` at the end of the file, or the pill has
 * no background to fall back to.
 */
const BadgeDefinition = record('BadgeDefinition', {
  ...header,
  text: required(bound.text()),
  /** The background colour. */
  color: bound.oneOf(oneOf(['blue', 'gray', 'purple', 'orange', 'red']))('blue'),
  styleOverrides: withAliases(nested(BadgeStyleOverrides)(), 'stylesOverrides', 'styleOverrides'),
});

/**
 * The `color` here is free text, not one of the names in `BadgeDefinition`. A `textColor` that
 * `convertOlder.color` doesn't know gives undefined.
 */
const BadgeLegacyProperties = record('BadgeLegacyProperties', {
  text: required(text()),
  textColor: text(),
  color: text('danger'),
  semanticLabel: text(),
  amount: integer(50),
  icon: node(),
});

/** A short text on a coloured background that shows a status. */
export const badge = component(
  BadgeDefinition,
  ({ text, color, styleOverrides: overrides }, self) => {
    const style = useStyle(BadgeStatusStyle, overrides);
    // An override of the background beats the colour name: "red" with a `backgroundColor` shows
    // only the latter.
    const pillClass = cssClass({
      minWidth: style.minWidth,
      paddingBlock: style.verticalPadding,
      paddingInline: style.horizontalPadding,
      backgroundColor: overrides?.backgroundColor ?? colors[color],
      borderRadius: style.borderRadius,
    });
    return (
      <div {...self.root} className={`${layout.wide} ${css.place}`}>
        <div className={`${css.pill} ${pillClass}`}>
          <Text
            fontSize={overrides?.fontSize ?? 'qx-font-size-3'}
            fontWeight={style.fontWeight}
            color={style.fontColor}
            testId={self.partName('text')}
          >
            {text}
          </Text>
        </div>
      </div>
    );
  },
  {
    older: {
      record: BadgeLegacyProperties,
      rules: { 'styleOverrides.fontColor': { from: 'textColor', as: convertOlder.color, wins: true } },
    },
  },
);

/**
 * Declared after `badge`, which works because the table is read only when a badge is drawn.
 * Reading it while the module loads would throw.
 */
const colors = {
  blue: 'qx-color-brand-accent-cold-background',
  gray: 'qx-color-interface-surface-primary',
  purple: 'qx-color-alternative-imagination',
  orange: 'qx-color-brand-accent-warm-background',
  red: 'qx-color-brand-accent-exciting-background',
} as const;
