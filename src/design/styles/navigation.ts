import { boolean, integer, real, text } from '../../records/codecs';
import type { RecordOf } from '../../records/record';
import {
  boxShape,
  brandSize,
  brandVariant,
  iconButtonSize,
  iconButtonVariant,
  iconFontFamily,
  iconSize,
  imageAspectRatio,
  imageFill,
} from '../enumerations';
import { border, color, elevation, fontFamily, fontSize, fontWeight, lineHeight, radius, space } from '../tokens';
import { durationMs, lazyStyleRecord, shadowField } from '../values';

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

export const SliverTopNavigationBackgroundSliverStyle = lazyStyleRecord(
  'PSliverTopNavigationBackgroundSliverStyle',
  () => ({
    topNavigationBackgroundColor: color('qx-color-brand-primary-basis'),
    titleColor: color('qx-custom-label-oncolor-primary'),
    backButtonIconColor: color('qx-custom-label-oncolor-primary'),
    expandedHeight: real(116),
    collapsedHeight: real(56),
  }),
);
export type SliverTopNavigationBackgroundSliverStyle = RecordOf<typeof SliverTopNavigationBackgroundSliverStyle>;

export const SliverTopNavigationImageSliverStyle = lazyStyleRecord('PSliverTopNavigationImageSliverStyle', () => ({
  topNavigationBackgroundColor: color('qx-color-brand-primary-basis'),
  titleColor: color('qx-custom-label-oncolor-primary'),
  backButtonIconColor: color('qx-custom-label-oncolor-primary'),
  expandedHeight: real(194),
  collapsedHeight: real(56),
  fill: imageFill('fill'),
  /** Has no effect. */
  aspectRatio: imageAspectRatio('rectangle1'),
}));
export type SliverTopNavigationImageSliverStyle = RecordOf<typeof SliverTopNavigationImageSliverStyle>;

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

export const HeaderStyle = lazyStyleRecord('PHeaderStyle', () => ({
  paddingTopInfo: space('qx-space-1'),
  paddingLeftInfo: space('qx-space-4'),
  paddingRightIndicator: space('qx-space-1'),
}));
export type HeaderStyle = RecordOf<typeof HeaderStyle>;

export const HeaderStoreStyle = lazyStyleRecord('PHeaderStoreStyle', () => ({
  containerSpacing: space('qx-space-4'),
  containerColor: color('qx-color-interface-surface-clear'),
  imageColor: color('qx-color-neutral-10'),
  imageRightSpacing: space('qx-space-4'),
  imageHeight: real(100),
  imageWidth: real(100),
  imageBorderRadius: radius('qx-radius-4'),
  descriptionTopSpacing: space('qx-space-2'),
  elevation: elevation('qx-elevation-4'),
  dividerTopMargin: space('qx-space-4'),
  dividerBottomMargin: space('qx-space-0'),
}));
export type HeaderStoreStyle = RecordOf<typeof HeaderStoreStyle>;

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

export const BottomBarFlexStyle = lazyStyleRecord('PBottomBarFlexStyle', () => ({
  /** Has no effect. */
  horizontalPadding: space('qx-space-4'),
  verticalPadding: space('qx-space-2'),
  minimumHeight: real(56),
  backgroundColor: color('qx-color-neutral-10'),
  topBorderColor: color('qx-color-neutral-30'),
}));
export type BottomBarFlexStyle = RecordOf<typeof BottomBarFlexStyle>;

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
