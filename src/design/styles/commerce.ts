/*
 * Supplies default styles for showing a price and for choosing a quantity, either with minus and
 * plus buttons or by scrolling. The records are independent of each other and mix token names with
 * plain numbers for fixed sizes. Types are derived from the records, so the two cannot drift
 * apart.
 */
import { boolean, real, text } from '../../records/codecs';
import type { RecordOf } from '../../records/record';
import { axis, iconButtonSize, iconButtonVariant, textAlign } from '../enumerations';
import {
  border,
  color,
  elevation,
  fontFamily,
  fontSize,
  fontWeight,
  lineHeight,
  opacity,
  radius,
  space,
} from '../tokens';
import { lazyStyleRecord } from '../values';

/**
 * The original price keeps the normal price color, so in a discount only priceColorDiscount brings
 * in a different token.
 */
export const PriceStyle = lazyStyleRecord('PPriceStyle', () => ({
  columnFormat: boolean(false),
  priceColor: color('qx-color-neutral-100'),
  priceColorDiscount: color('qx-color-semantic-success-text'),
  originalPriceColor: color('qx-color-neutral-100'),
}));
export type PriceStyle = RecordOf<typeof PriceStyle>;

/**
 * The icon buttons are named one step below the control: the medium control takes small buttons
 * and the small control takes tiny ones. Keep that offset in mind when changing a height, because
 * the buttons have to fit inside 40 or 32 along with the padding.
 */
export const QuantifierStyle = lazyStyleRecord('PQuantifierStyle', () => ({
  borderRadius: radius('qx-radius-full'),
  borderColor: color('qx-custom-surface-tertiary'),
  borderWidth: border('qx-border-hairline'),
  backgroundColor: color('qx-color-neutral-0'),
  boxShadow: elevation('qx-elevation-025'),
  padding: space('qx-space-1'),
  minusIcon: text('minus'),
  plusIcon: text('plus'),
  leftPadding: space('qx-space-1'),
  fontColorDisabled: color('qx-color-interface-label-disabled'),
  fontColorEnabled: color('qx-color-interface-label-primary'),
  fontFamily: fontFamily('qx-font-family-paragraph'),
  fontWeight: fontWeight('qx-font-weight-medium'),
  /** Has no effect. */
  textAlign: textAlign('center'),
  fontSizeMedium: fontSize('qx-font-size-4'),
  fontSizeSmall: fontSize('qx-font-size-3'),
  iconSizeMedium: iconButtonSize('small'),
  iconSizeSmall: iconButtonSize('tiny'),
  /**
   * The height in pixels. Use the height of a medium button, because this control takes the place of the "add" button
   * when a shopper adds the first product.
   */
  heightMedium: real(40),
  heightSmall: real(32),
  variant: iconButtonVariant('tertiary'),
}));
export type QuantifierStyle = RecordOf<typeof QuantifierStyle>;

/**
 * viewportFraction is a share of the scrolling length, not a size. Along the vertical axis, 0.48
 * of the height of 92 gives each entry about 44, so a centered entry leaves about 24 above and
 * below for its neighbors. Changing the height or the axis changes that result too.
 */
export const ScrollableQuantifierStyle = lazyStyleRecord('PScrollableQuantifierStyle', () => ({
  width: real(85),
  height: real(92),
  viewportFraction: real(0.48),
  scrollDirection: axis('vertical'),
  backgroundColor: color('qx-color-neutral-0'),
  boxShadow: elevation('qx-elevation-2'),
  borderRadius: radius('qx-radius-2'),
  horizontalPadding: space('qx-space-4'),
  colorText: color('qx-color-interface-label-secondary'),
  opacity: opacity('qx-opacity-medium'),
  fontColorDisabled: color('qx-color-interface-label-disabled'),
  fontColorEnabled: color('qx-color-interface-label-primary'),
  fontFamily: fontFamily('qx-font-family-heading'),
  fontWeight: fontWeight('qx-font-weight-semibold'),
  fontSize: fontSize('qx-font-size-7'),
  lineHeight: lineHeight('qx-font-line-height-8'),
  align: textAlign('center'),
}));
export type ScrollableQuantifierStyle = RecordOf<typeof ScrollableQuantifierStyle>;
