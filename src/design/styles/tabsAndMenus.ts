/*
 * Gives the default look of the selector in the top navigation, tabs, the side navigation with its
 * items, and pagination. None of these records has changes in the built-in theme, so
 * `getStyleOfBuiltInTheme` returns their defaults directly, and an edit here shows there at once.
 * Colours, fonts and most paddings are token names and follow the theme's tokens, whereas heights
 * and widths given with `real` stay fixed.
 */
import { integer, real, text } from '../../records/codecs';
import type { RecordOf } from '../../records/record';
import { iconFontFamily, iconSize } from '../enumerations';
import { border, color, fontFamily, fontSize, fontWeight, lineHeight, radius, space } from '../tokens';
import { lazyStyleRecord } from '../values';

/**
 * The font fields have no prefix, so `textStyleOfPart` can't collect them: it joins a part with a
 * capitalised name, and even an empty part would look for `FontSize` instead of `fontSize`.
 */
export const TopNavigationBottomSelectorStyle = lazyStyleRecord('PTopNavigationBottomSelectorStyle', () => ({
  fontSize: fontSize('qx-font-size-2'),
  lineHeight: lineHeight('qx-font-line-height-3'),
  color: color('qx-custom-label-oncolor-primary'),
  fontFamily: fontFamily('qx-font-family-paragraph'),
  fontWeight: fontWeight('qx-font-weight-medium'),
  iconLeftPadding: space('qx-space-1'),
  selectorIconName: text('chevron_down'),
  selectorIconFontFamily: text('PavoIcons'),
}));
export type TopNavigationBottomSelectorStyle = RecordOf<typeof TopNavigationBottomSelectorStyle>;

/**
 * The spacers and `tabHeight` are plain numbers, so a theme that changes its spacing tokens
 * doesn't move them. The title has font fields but no `titleColor`; the colour depends on the
 * selection and comes from the two label colours.
 */
export const TabsStyle = lazyStyleRecord('PTabsStyle', () => ({
  initialSpacerNoneSize: real(0),
  initialSpacerSmallSize: real(32),
  initialSpacerMediumSize: real(40),
  initialSpacerLargeSize: real(48),
  backgroundTabColor: color('qx-custom-component-surface'),
  highlightColor: color('qx-color-interface-surface-primary'),
  /** Has no effect. */
  splashColor: color('qx-color-interface-surface-clear'),
  unselectedLabelColor: color('qx-color-interface-label-secondary'),
  selectedLabelColor: color('qx-color-interface-label-primary'),
  labelHorizontalPadding: space('qx-space-2'),
  tabHeight: real(38),
  titleFontFamily: fontFamily('qx-font-family-paragraph'),
  titleFontSize: fontSize('qx-font-size-2'),
  /** Has no effect. */
  titleLineHeight: lineHeight('qx-font-line-height-3'),
  titleFontWeight: fontWeight('qx-font-weight-medium'),
  indicatorColor: color('qx-color-interface-label-primary'),
}));
export type TabsStyle = RecordOf<typeof TabsStyle>;

/**
 * The list and the footer have the same left and right paddings, 'qx-space-2' and 'qx-space-6';
 * change them in pairs to keep both aligned. The background already uses the token that the
 * built-in theme sets for the surfaces of other components, so it needs no entry among the changes
 * there.
 */
export const SideNavStyle = lazyStyleRecord('PSideNavStyle', () => ({
  /** Has no effect. */
  thicknessScrollbar: space('qx-space-2'),
  /** Has no effect. */
  cornerRadiusScrollbar: radius('qx-radius-full'),
  listViewPaddingLeft: space('qx-space-2'),
  listViewPaddingRight: space('qx-space-6'),
  columnFooterPaddingLeft: space('qx-space-2'),
  columnFooterPaddingRight: space('qx-space-6'),
  columnFooterPaddingTop: space('qx-space-05'),
  columnFooterPaddingBottom: space('qx-space-05'),
  /** Has no effect. */
  dividerHeight: real(0),
  backIcon: text('arrow_left'),
  backIconFontFamily: iconFontFamily('PavoIcons'),
  headerHeight: real(56),
  /** Has no effect. */
  footerItemSize: integer(3),
  headerPaddingLeft: space('qx-space-4'),
  /** Has no effect. */
  headerPaddingBottom: space('qx-space-4'),
  backgroundColor: color('qx-custom-component-surface'),
}));
export type SideNavStyle = RecordOf<typeof SideNavStyle>;

/**
 * Text and icon use one token in each state, 'qx-custom-icon-label-primary' when selected and
 * 'qx-custom-label-primary' otherwise, so a change to one colour should be made to its partner.
 * `itemTextPercentWidth` is a fraction, 0.73 and not 73. `itemLineHeights` is plural, so
 * `textStyleOfPart(style, 'item')` doesn't pick it up.
 */
export const SideNavItemStyle = lazyStyleRecord('PSideNavItemStyle', () => ({
  itemPaddingTop: space('qx-space-1'),
  itemPaddingBottom: space('qx-space-1'),
  itemSize: real(48),
  itemTextPercentWidth: real(0.73),
  itemRadius: radius('qx-radius-full'),
  itemIconPaddingLeft: space('qx-space-4'),
  itemTextPaddingLeft: space('qx-space-2'),
  itemTextPaddingRight: space('qx-space-4'),
  itemTextPaddingBottom: space('qx-space-1'),
  itemTextPaddingTop: space('qx-space-1'),
  itemFontFamily: fontFamily('qx-font-family-paragraph'),
  itemFontSize: fontSize('qx-font-size-2'),
  itemFontWeight: fontWeight('qx-font-weight-normal'),
  itemLineHeights: lineHeight('qx-font-line-height-5'),
  itemTextColorSelected: color('qx-custom-icon-label-primary'),
  itemTextColorNotSelected: color('qx-custom-label-primary'),
  backgroundColorSelected: color('qx-custom-icon-surface-color'),
  backgroundColorNotSelected: color('qx-color-interface-surface-clear'),
  itemIconColorSelected: color('qx-custom-icon-label-primary'),
  itemIconColorNotSelected: color('qx-custom-label-primary'),
}));
export type SideNavItemStyle = RecordOf<typeof SideNavItemStyle>;

/**
 * Buttons and the page indicator have separate border fields that happen to hold equal values, so
 * changing one leaves the other as it is. The same goes for the left and right icon fonts.
 * Disabled text and disabled icons share the token 'qx-color-interface-label-disabled', and filled
 * text looks like default text; only the border has its own colour for the filled or focused
 * indicator.
 */
export const PaginationStyle = lazyStyleRecord('PPaginationStyle', () => ({
  heightComponent: real(40),
  widthButtons: real(44),
  widthPageIndicator: real(78),
  fontSize: fontSize('qx-font-size-2'),
  fontWeight: fontWeight('qx-font-weight-semibold'),
  lineHeights: lineHeight('qx-font-line-height-5'),
  fontFamily: fontFamily('qx-font-family-paragraph'),
  backgroundColor: color('qx-color-interface-surface-clear'),
  borderColorButton: color('qx-color-neutral-30'),
  borderColorIndicator: color('qx-color-neutral-30'),
  borderColorIndicatorFilledFocus: color('qx-color-neutral-100'),
  borderButton: border('qx-border-hairline'),
  borderPageIndicator: border('qx-border-hairline'),
  cornerRadiusButton: radius('qx-radius-full'),
  iconSize: iconSize('medium'),
  fontColorDefault: color('qx-color-interface-label-primary'),
  fontColorDisabled: color('qx-color-interface-label-disabled'),
  fontColorFocus: color('qx-color-interface-label-secondary'),
  fontColorFilled: color('qx-color-interface-label-primary'),
  iconColor: color('qx-color-interface-label-primary'),
  iconColorDisabled: color('qx-color-interface-label-disabled'),
  leftIcon: text('chevron_left'),
  rightIcon: text('chevron_right'),
  iconFontFamilyLeft: iconFontFamily('PavoIcons'),
  iconFontFamilyRight: iconFontFamily('PavoIcons'),
}));
export type PaginationStyle = RecordOf<typeof PaginationStyle>;
