/*
 * Defines default styles for top and bottom navigation bars, their items, page indicators and
 * counters. The records do not nest, so the bottom bar and its items repeat the same surface and
 * primary label tokens to look like one piece. Time values take two forms, a durationMs field for
 * the bar's transition and a plain integer for the page indicator.
 */
import { boolean, integer, real, text } from '../../records/codecs';
import type { RecordOf } from '../../records/record';
import {
  boxShape,
  brandSize,
  brandVariant,
  iconButtonSize,
  iconButtonVariant,
  iconFontFamily,
  textAlign,
} from '../enumerations';
import { color, elevation, fontFamily, fontSize, fontWeight, lineHeight, radius, space } from '../tokens';
import { durationMs, lazyStyleRecord, shadowField } from '../values';

/**
 * Each icon is split into a glyph name and a font family, so the selector and back icons can come
 * from different icon fonts, but a glyph must exist in the family beside it.
 */
export const TopNavigationStyle = lazyStyleRecord('PTopNavigationStyle', () => ({
  /** Has no effect. */
  centerTitle: boolean(false),
  elevation: elevation('qx-elevation-4'),
  brandSize: brandSize('small'),
  brandVariant: brandVariant('icon'),
  topNavigationPadding: space('qx-space-4'),
  backgroundColor: color('qx-custom-component-surface'),
  selectorIcon: text('chevron_down'),
  selectorIconFontFamily: iconFontFamily('PavoIcons'),
  backButtonIcon: text('arrow_left'),
  backButtonIconFontFamily: iconFontFamily('PavoIcons'),
  actionSize: iconButtonSize('small'),
  actionVariant: iconButtonVariant('primary'),
  actionSpacing: space('qx-space-1'),
  /** Has no effect. */
  defaultElevation: real(4),
}));
export type TopNavigationStyle = RecordOf<typeof TopNavigationStyle>;

/**
 * The shadow's vertical offset is -4, the opposite sign to the list tile's 2, so it falls towards
 * the content above the bar. The indicator is a thin strip, 32 wide by 2 high, in the same colour
 * token as an active item.
 */
export const NavBottomBarStyle = lazyStyleRecord('PNavBottomBarStyle', () => ({
  boxShadow: shadowField({ blurRadius: 4, spreadRadius: 0, color: '#0f000000', offset: { x: 0, y: -4 } }),
  transitionDuration: durationMs(250),
  indicatorColor: color('qx-custom-label-primary'),
  navBarColor: color('qx-custom-component-surface'),
  indicatorHeight: real(2),
  indicatorWidth: real(32),
}));
export type NavBottomBarStyle = RecordOf<typeof NavBottomBarStyle>;

export const BottomNavItemStyle = lazyStyleRecord('PBottomNavItemStyle', () => ({
  containerColor: color('qx-custom-component-surface'),
  containerHeight: real(48),
  activeIconColor: color('qx-custom-label-primary'),
  inactiveIconColor: color('qx-custom-label-secondary'),
}));
export type BottomNavItemStyle = RecordOf<typeof BottomNavItemStyle>;

/**
 * The height is a minimum of 56 and not a fixed value, so taller content can stretch the bar.
 */
export const BottomBarFlexStyle = lazyStyleRecord('PBottomBarFlexStyle', () => ({
  /** Has no effect. */
  horizontalPadding: space('qx-space-4'),
  verticalPadding: space('qx-space-2'),
  minimumHeight: real(56),
  backgroundColor: color('qx-color-neutral-10'),
  topBorderColor: color('qx-color-neutral-30'),
}));
export type BottomBarFlexStyle = RecordOf<typeof BottomBarFlexStyle>;

/**
 * Dot diameters step down from 7 to 5 to 2. The scale widths, 5 and 10, form a range, so keep the
 * minimum below the maximum.
 */
export const IndicatorStyle = lazyStyleRecord('PIndicatorStyle', () => ({
  indicatorDiameterDefault: real(7),
  indicatorDiameterMedium: real(5),
  indicatorDiameterSmall: real(2),
  indicatorShape: boxShape('circle'),
  indicatorAnimationDuration: integer(300),
  minimumScaleWidth: integer(5),
  maximumScaleWidth: integer(10),
  minimumSizeDotList: integer(3),
}));
export type IndicatorStyle = RecordOf<typeof IndicatorStyle>;

/**
 * Large and small differ in height and horizontal padding only. Font size and line height are
 * shared, so a larger font has to fit the small height of 16 as well.
 */
export const CounterStyle = lazyStyleRecord('PCounterStyle', () => ({
  largeHeight: real(24),
  smallHeight: real(16),
  largeHorizontalPadding: space('qx-space-2'),
  smallHorizontalPadding: space('qx-space-1'),
  backgroundColor: color('qx-custom-icon-surface-color'),
  borderRadius: radius('qx-radius-full'),
  fontFamily: fontFamily('qx-font-family-paragraph'),
  fontSize: fontSize('qx-font-size-2'),
  fontWeight: fontWeight('qx-font-weight-semibold'),
  textAlign: textAlign('center'),
  lineHeight: lineHeight('qx-font-line-height-3'),
  textColor: color('qx-custom-icon-label-primary'),
}));
export type CounterStyle = RecordOf<typeof CounterStyle>;
