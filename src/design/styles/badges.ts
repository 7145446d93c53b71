/*
 * Describes the looks of category badges, status badges and avatars. Most fields name a design
 * token instead of a fixed value, so a change to a token reaches the fields that name it. The type
 * below each record is derived from the record and has the same name.
 */
import { real } from '../../records/codecs';
import type { RecordOf } from '../../records/record';
import { boxShape, mainAxisAlignment } from '../enumerations';
import { color, fontFamily, fontSize, fontWeight, lineHeight, radius, space } from '../tokens';
import { lazyStyleRecord } from '../values';

/**
 * The disabled state shares its background token with the default state and its font colour token
 * with the pressed state. Changing only one of these fields can therefore make two states look
 * alike.
 */
export const BadgeCategoryStyle = lazyStyleRecord('PBadgeCategoryStyle', () => ({
  defaultBackgroundColor: color('qx-color-interface-surface-primary'),
  defaultPressedBackgroundColor: color('qx-color-interface-surface-secondary'),
  defaultDisabledBackgroundColor: color('qx-color-interface-surface-primary'),
  defaultDisabledFontColor: color('qx-color-interface-label-secondary'),
  defaultPressedFontColor: color('qx-color-interface-label-secondary'),
  defaultFontColor: color('qx-color-interface-label-primary'),
  defaulticonColor: color('qx-color-neutral-100'),
  borderRadius: radius('qx-radius-4'),
  verticalExternalPadding: space('qx-space-05'),
  rightExternalPadding: space('qx-space-2'),
  leftExternalPadding: space('qx-space-1'),
  /** Has no effect. */
  iconLeftPadding: space('qx-space-1'),
  iconRightPadding: space('qx-space-2'),
  defaultPaddingIcon: space('qx-space-05'),
  mainAxisAlignment: mainAxisAlignment('center'),
  defaultFontSize: fontSize('qx-font-size-2'),
  fontWeight: fontWeight('qx-font-weight-medium'),
}));
export type BadgeCategoryStyle = RecordOf<typeof BadgeCategoryStyle>;

/**
 * Has no field for a background, so that colour can't be set through this record. `minWidth` is a
 * plain number, which `look` would turn into `40px`.
 */
export const BadgeStatusStyle = lazyStyleRecord('PBadgeStatusStyle', () => ({
  minWidth: real(40),
  borderRadius: radius('qx-radius-4'),
  verticalPadding: space('qx-space-1'),
  horizontalPadding: space('qx-space-2'),
  fontWeight: fontWeight('qx-font-weight-medium'),
  fontColor: color('qx-color-neutral-100'),
}));
export type BadgeStatusStyle = RecordOf<typeof BadgeStatusStyle>;

/**
 * Radius and font size have a field for each of three sizes, but the single `lineHeight` has to
 * suit all three font sizes.
 */
export const AvatarStyle = lazyStyleRecord('PAvatarStyle', () => ({
  boxShape: boxShape('circle'),
  containerBackgroundColor: color('qx-custom-surface-color'),
  borderRadiusSmall: radius('qx-radius-4'),
  borderRadiusMedium: radius('qx-radius-6'),
  borderRadiusLarge: radius('qx-radius-8'),
  fontSizeSmall: fontSize('qx-font-size-1'),
  fontSizeMedium: fontSize('qx-font-size-3'),
  fontSizeLarge: fontSize('qx-font-size-5'),
  fontFamily: fontFamily('qx-font-family-heading'),
  lineHeight: lineHeight('qx-font-line-height-4'),
  fontWeight: fontWeight('qx-font-weight-semibold'),
  fontColor: color('qx-custom-icon-label-primary'),
}));
export type AvatarStyle = RecordOf<typeof AvatarStyle>;
