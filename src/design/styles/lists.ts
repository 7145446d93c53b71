/*
 * Supplies default measures, colours and type settings for lists, grids, tables, expandable
 * sections, loading skeletons and page headers. Each record is built from a callback of field
 * factories, mixing token names with plain numbers, and exports a type derived from those same
 * fields. The records do not nest or refer to one another, so values that should agree, such as
 * the minimum width of table headers and cells, are repeated and have to be changed in each place.
 */
import { boolean, integer, real, text } from '../../records/codecs';
import type { RecordOf } from '../../records/record';
import { iconFontFamily, imageAspectRatio, imageFill, mainAxisAlignment, textOverflow } from '../enumerations';
import { color, elevation, fontFamily, fontSize, fontWeight, lineHeight, radius, space } from '../tokens';
import { lazyStyleRecord, scrollMode, shadowField } from '../values';

/**
 * The three paddings are literals and not space tokens, so a change to the spacing scale does not
 * move them. SliverListStyle repeats the top value of 20 and the horizontal value of 16.
 */
export const ListStyle = lazyStyleRecord('PListStyle', () => ({
  topPadding: real(20),
  bottomPadding: real(0),
  horizontalPadding: real(16),
}));
export type ListStyle = RecordOf<typeof ListStyle>;

/**
 * A row's height and font weight both depend on whether it has an image: 64 and semibold with one,
 * 56 and normal without. Keep each pair together when adding a variant. The numbers in padding16
 * and padding24 are only part of the key, as the real amount comes from the token, and editing the
 * token will not rename the key. Keys such as fontSize repeat the factory's name without shadowing
 * it.
 */
export const ListItemStyle = lazyStyleRecord('PListItemStyle', () => ({
  padding16: space('qx-space-4'),
  padding24: space('qx-space-6'),
  defaultColor: color('qx-color-interface-surface-clear'),
  selectedColor: color('qx-color-brand-accent-neutral-background'),
  heightWithImage: real(64),
  heightWithoutImage: real(56),
  /** Has no effect. */
  mainAxisAlignment: mainAxisAlignment('center'),
  iconInnerPadding: space('qx-space-4'),
  /** Has no effect. */
  imageRightPadding: space('qx-space-4'),
  imageFill: imageFill('fill'),
  imageWidth: space('qx-space-12'),
  fontFamily: fontFamily('qx-font-family-paragraph'),
  fontSize: fontSize('qx-font-size-3'),
  fontWeightWithoutImage: fontWeight('qx-font-weight-normal'),
  fontWeightWithImage: fontWeight('qx-font-weight-semibold'),
  lineHeight: lineHeight('qx-font-line-height-6'),
  /** Has no effect. */
  chevronIcon: text('chevron_right'),
  /** Has no effect. */
  chevronFontFamily: iconFontFamily('PavoIcons'),
  dividerTopMargin: space('qx-space-0'),
  dividerBottomMargin: space('qx-space-0'),
  defaultTextOverflow: textOverflow('ellipsis'),
  textVerticalPadding: space('qx-space-4'),
  subTextColor: color('qx-color-interface-label-secondary'),
  subTextFontSize: fontSize('qx-font-size-2'),
}));
export type ListItemStyle = RecordOf<typeof ListItemStyle>;

/**
 * Rounding differs by part, 16 for the tile and 4 for its image. The image is 120 wide by 80 high,
 * a 3:2 shape, so scale both numbers together to keep it. The inactive tile drops to 0.7 opacity
 * against 1 for the active one. The shadow is given as one object with a vertical offset of 2, so
 * it is a single field of this record.
 */
export const ListTileStyle = lazyStyleRecord('PListTileStyle', () => ({
  round: real(16),
  internalPadding: real(16),
  bottomPadding: real(24),
  opacityDeactive: real(0.7),
  opacityActive: real(1),
  boxShadow: shadowField({ blurRadius: 8, spreadRadius: 0, color: '#33000000', offset: { x: 0, y: 2 } }),
  roundImage: real(4),
  heightImage: real(80),
  widthImage: real(120),
  marginImage: real(12),
  bottomPaddingTitle: real(6),
  iconPadding: space('qx-space-1'),
  /** Has no effect. */
  background: boolean(true),
  iconColor: color('qx-color-alternative-comfort'),
  /** Has no effect. */
  backgroundColor: color('qx-color-neutral-70'),
  /** Has no effect. */
  titleColor: color('qx-color-neutral-0'),
  titleSize: fontSize('qx-font-size-3'),
  titleFontWeight: fontWeight('qx-font-weight-semibold'),
  descriptionColor: color('qx-color-interface-label-primary'),
  descriptionSize: fontSize('qx-font-size-3'),
}));
export type ListTileStyle = RecordOf<typeof ListTileStyle>;

/**
 * Has no bottom padding field, unlike ListStyle, whose bottom padding is 0. Code that accepts
 * either style cannot read bottomPadding from this one.
 */
export const SliverListStyle = lazyStyleRecord('PSliverListStyle', () => ({
  topPadding: real(20),
  horizontalPadding: real(16),
}));
export type SliverListStyle = RecordOf<typeof SliverListStyle>;

/**
 * Gaps between tiles use the same token on both axes, and the outer horizontal padding matches
 * them, so the side margins equal the gaps between columns. Top and bottom padding use a smaller
 * step name. The scroll bar's thickness is a literal, while its radius follows a token.
 */
export const GridStyle = lazyStyleRecord('PGridStyle', () => ({
  scrollBarThickness: real(6),
  scrollBarRadius: radius('qx-radius-4'),
  scrollBarPhysics: scrollMode('scrollPhysics'),
  crossAxisSpacing: space('qx-space-4'),
  mainAxisSpacing: space('qx-space-4'),
  topPadding: space('qx-space-2'),
  bottomPadding: space('qx-space-2'),
  horizontalPadding: space('qx-space-4'),
}));
export type GridStyle = RecordOf<typeof GridStyle>;

/**
 * The background, text area and icon colours name one token, so changing that token moves all
 * three together; to set one apart, override its own field. Unlike ListTileStyle, only the
 * inactive opacity is listed here, and there is no matching field for the active state.
 */
export const GridTileStyle = lazyStyleRecord('PGridTileStyle', () => ({
  round: real(16),
  opacityDeactive: real(0.7),
  verticalPaddingTitle: space('qx-space-4'),
  stack: boolean(true),
  background: boolean(true),
  backgroundColor: color('qx-custom-component-surface'),
  textAreaColor: color('qx-custom-component-surface'),
  iconColor: color('qx-custom-component-surface'),
  padding: space('qx-space-1'),
  textFontWeight: fontWeight('qx-font-weight-semibold'),
}));
export type GridTileStyle = RecordOf<typeof GridTileStyle>;

/**
 * Content has left, right and bottom padding but no top field, so any gap under the header must
 * come from the header's own padding. The divider has padding for all four sides, with a top token
 * of qx-space-0 and a bottom token of qx-space-2. Its height of 0 is separate from that padding,
 * so the space around it remains.
 */
export const ExpandableSectionsStyle = lazyStyleRecord('PExpandableSectionsStyle', () => ({
  highlightColorHeader: color('qx-color-interface-surface-clear'),
  iconColor: color('qx-color-semantic-info-text'),
  dividerHeight: real(0),
  dividerColor: color('qx-color-interface-surface-secondary'),
  iconHeader: text('chevron_down'),
  iconFontFamily: iconFontFamily('PavoIcons'),
  padding: space('qx-space-025'),
  paddingHeader: space('qx-space-4'),
  fontFamilyHeader: fontFamily('qx-font-family-heading'),
  lineHeightsHeader: lineHeight('qx-font-line-height-5'),
  fontWeightsHeader: fontWeight('qx-font-weight-semibold'),
  paddingContentLeft: space('qx-space-4'),
  paddingContentRight: space('qx-space-4'),
  paddingContentBottom: space('qx-space-4'),
  paddingDividerLeft: space('qx-space-4'),
  paddingDividerRight: space('qx-space-4'),
  paddingDividerBottom: space('qx-space-2'),
  paddingDividerTop: space('qx-space-0'),
}));
export type ExpandableSectionsStyle = RecordOf<typeof ExpandableSectionsStyle>;

/**
 * The minimum width of 42 and the horizontal padding are the same as in TableCellStyle, which
 * helps headers line up with the cells below them. Change both records together. The heights are
 * independent: 35 here and 60 for a cell.
 */
export const TableHeaderStyle = lazyStyleRecord('PTableHeaderStyle', () => ({
  height: real(35),
  minWidth: real(42),
  backgroundColor: color('qx-color-neutral-20'),
  horizontalPadding: space('qx-space-2'),
  iconRightPadding: space('qx-space-1'),
  fontFamily: fontFamily('qx-font-family-heading'),
  fontSize: fontSize('qx-font-size-3'),
  lineHeight: lineHeight('qx-font-line-height-5'),
  fontWeight: fontWeight('qx-font-weight-semibold'),
  labelColor: color('qx-color-interface-label-primary'),
  iconColor: color('qx-color-interface-label-primary'),
  dividerBottomMargin: space('qx-space-0'),
  dividerTopMargin: space('qx-space-0'),
}));
export type TableHeaderStyle = RecordOf<typeof TableHeaderStyle>;

/**
 * The bottom label has two sets of size and line height. The default pair is qx-font-size-2 with
 * qx-font-line-height-5, and the double variant steps down to the same pair as the top label.
 * Switch size and line height as a pair, because mixing them gives text a line height meant for
 * another size. Family and weight are shared by both variants.
 */
export const TableCellStyle = lazyStyleRecord('PTableCellStyle', () => ({
  height: real(60),
  minWidth: real(42),
  defaultBackgroundColor: color('qx-color-neutral-0'),
  highlightBackgroundColor: color('qx-color-brand-accent-neutral-background'),
  labelsColor: color('qx-color-interface-label-primary'),
  horizontalPadding: space('qx-space-2'),
  leftContentRightPadding: space('qx-space-2'),
  topLabelFontFamily: fontFamily('qx-font-family-heading'),
  topLabelFontSize: fontSize('qx-font-size-1'),
  topLabelLineHeight: lineHeight('qx-font-line-height-4'),
  topLabelFontWeight: fontWeight('qx-font-weight-semibold'),
  bottomLabelFontFamily: fontFamily('qx-font-family-paragraph'),
  defaultBottomLabelFontSize: fontSize('qx-font-size-2'),
  doubleVariantBottomLabelFontSize: fontSize('qx-font-size-1'),
  defaultBottomLabelLineHeight: lineHeight('qx-font-line-height-5'),
  doubleVariantBottomLabelLineHeight: lineHeight('qx-font-line-height-4'),
  bottomLabelFontWeight: fontWeight('qx-font-weight-normal'),
  labelsMaxLines: integer(2),
  dividerTopMargin: space('qx-space-0'),
  dividerBottomMargin: space('qx-space-0'),
}));
export type TableCellStyle = RecordOf<typeof TableCellStyle>;

/**
 * The rectangle skeleton has different tokens above and below, qx-space-4 and qx-space-2, while
 * the grid skeleton uses one value for both vertical sides.
 */
export const LoadMoreStyle = lazyStyleRecord('PLoadMoreStyle', () => ({
  squareSkeletonRightPadding: space('qx-space-2'),
  rectangleSkeletonBottomPadding: space('qx-space-2'),
  rectangleSkeletonTopPadding: space('qx-space-4'),
  gridSkeletonVerticalPadding: space('qx-space-2'),
}));
export type LoadMoreStyle = RecordOf<typeof LoadMoreStyle>;

/**
 * The two heights set how far the bar can shrink: 116 - 56 = 60. Keep expandedHeight at least as
 * large as collapsedHeight, or there is no range left to collapse through.
 */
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

/**
 * Repeats the colours and the collapsed height of the background variant, so both bars end at 56.
 * The expanded height is larger to make room for the picture, giving a collapse range of 194 - 56
 * = 138.
 */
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

export const HeaderStyle = lazyStyleRecord('PHeaderStyle', () => ({
  paddingTopInfo: space('qx-space-1'),
  paddingLeftInfo: space('qx-space-4'),
  paddingRightIndicator: space('qx-space-1'),
}));
export type HeaderStyle = RecordOf<typeof HeaderStyle>;

/**
 * The image box is square at 100 by 100, so change width and height together to keep the rounded
 * corners even around it. The divider has space above it and a qx-space-0 margin below, which lets
 * the following content supply its own gap.
 */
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
