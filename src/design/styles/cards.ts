/*
 * Builds default style records for cards and dividers, each from a string name and a callback that
 * returns the fields. Nearly all fields name a design token; the divider's size is the plain
 * number 1. Each record shares its name with a type derived from it, so a field is declared once,
 * in the callback.
 */
import { real } from '../../records/codecs';
import type { RecordOf } from '../../records/record';
import { border, color, elevation, opacity, radius, space } from '../tokens';
import { lazyStyleRecord } from '../values';

/**
 * The number in a corner or elevation field matches the suffix of its token: cornerRadius4 takes
 * qx-radius-4 and elevation025 takes qx-elevation-025. Keep the pairs aligned when adding a step.
 */
export const CardStyle = lazyStyleRecord('PCardStyle', () => ({
  bottomPadding: space('qx-space-6'),
  padding: space('qx-space-4'),
  /** Has no effect. */
  opacityActive: opacity('qx-opacity-opaque'),
  borderHairline: border('qx-border-hairline'),
  borderThin: border('qx-border-thin'),
  borderThick: border('qx-border-thick'),
  borderHeavy: border('qx-border-heavy'),
  /** Has no effect. */
  borderNone: border('qx-border-none'),
  cornerRadiusNone: radius('qx-radius-none'),
  cornerRadius1: radius('qx-radius-1'),
  cornerRadius2: radius('qx-radius-2'),
  cornerRadius4: radius('qx-radius-4'),
  cornerRadius6: radius('qx-radius-6'),
  cornerRadius8: radius('qx-radius-8'),
  elevation025: elevation('qx-elevation-025'),
  elevation1: elevation('qx-elevation-1'),
  elevation2: elevation('qx-elevation-2'),
  elevation4: elevation('qx-elevation-4'),
  elevation6: elevation('qx-elevation-6'),
  elevation8: elevation('qx-elevation-8'),
  borderColor: color('qx-custom-surface-secondary'),
  backgroundColor: color('qx-custom-component-surface'),
}));
export type CardStyle = RecordOf<typeof CardStyle>;

/**
 * The two margins name the same token separately, so either can change without moving the other.
 */
export const DividerStyle = lazyStyleRecord('PDividerStyle', () => ({
  color: color('qx-color-interface-label-secondary'),
  size: real(1),
  topMargin: space('qx-space-4'),
  bottomMargin: space('qx-space-4'),
}));
export type DividerStyle = RecordOf<typeof DividerStyle>;
