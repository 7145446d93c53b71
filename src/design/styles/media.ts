/*
 * Holds default styles for the video player, web view, barcode and QR code. The video player
 * record is the largest, because it describes several buttons in both the playing and the paused
 * state; the others are short sets of colours, sizes and icons.
 */
import { integer, real, text } from '../../records/codecs';
import type { RecordOf } from '../../records/record';
import { alignment, boxShape, stackFit } from '../enumerations';
import { color, radius, space } from '../tokens';
import { iconField, lazyStyleRecord } from '../values';

/**
 * The close and expand buttons sit at the same spot, 10 from the top and 10 from the right, and
 * rely on opposite opacities to take turns. While playing, close is 1 and expand is 0; while
 * paused, the values swap. Changing one opacity alone would show both buttons or neither. The play
 * button follows the expand button, hidden while playing and shown while paused. All three
 * animations last 100, so changing one duration puts the swap out of step.
 */
export const VideoPlayerStyle = lazyStyleRecord('PVideoPlayerStyle', () => ({
  /** Has no effect. */
  stackAlignment: alignment('center'),
  /** Has no effect. */
  stackFit: stackFit('expand'),
  playAnimatedDuration: integer(100),
  playingPlayButtonOpacity: real(0),
  pausedPlayButtonOpacity: real(1),
  playButtonHeight: real(60),
  playButtonWidth: real(60),
  leftPlayButtonPadding: space('qx-space-1'),
  playButtonShape: boxShape('circle'),
  playIcon: text('play'),
  playIconColor: color('qx-color-neutral-0'),
  playBorderIconColor: color('qx-color-interface-label-secondary'),
  closeButtonTopPosition: real(10),
  closeButtonRightPosition: real(10),
  closeAnimatedDuration: integer(100),
  playingCloseOpacity: real(1),
  pausedCloseOpacity: real(0),
  closeIcon: text('x'),
  closeIconColor: color('qx-color-neutral-0'),
  expandButtonTopPosition: real(10),
  expandButtonRightPosition: real(10),
  playingExpandButtonOpacity: real(0),
  pausedExpandButtonOpacity: real(1),
  expandAnimatedDuration: integer(100),
  expandButtonHeight: real(35),
  expandButtonWidth: real(35),
  expandButtonBorderColor: color('qx-color-interface-label-primary'),
  expandButtonborderRadius: radius('qx-radius-2'),
  expandIcon: text('maximize_2'),
  expandButtonColor: color('qx-color-neutral-0'),
  boxGradientAlign: alignment('bottomCenter'),
  boxGradientHeight: real(25),
  gradientFirstColor: color('qx-color-neutral-100'),
  gradientSecondColor: color('qx-color-interface-surface-clear'),
  beginGradientAlignment: alignment('bottomCenter'),
  endGradientAlignment: alignment('topCenter'),
}));
export type VideoPlayerStyle = RecordOf<typeof VideoPlayerStyle>;

/**
 * Navigation icons use iconField with only a glyph name, where the video player uses plain text
 * fields for its icon names. The two kinds of field are not interchangeable, so code that reads
 * them must differ.
 */
export const WebViewStyle = lazyStyleRecord('PWebViewStyle', () => ({
  /** Has no effect. */
  itemBorderRadius: radius('qx-radius-full'),
  /** Has no effect. */
  itemSize: real(48),
  /** Has no effect. */
  itemColor: color('qx-color-neutral-0'),
  navigationHorizontalSpacing: space('qx-space-4'),
  navigationBackIcon: iconField('arrow_left'),
  navigationReloadIcon: iconField('rotate_cw'),
  navigationCloseIcon: iconField('x'),
}));
export type WebViewStyle = RecordOf<typeof WebViewStyle>;

export const BarcodeStyle = lazyStyleRecord('PBarcodeStyle', () => ({
  defaultBarCodeColor: color('qx-color-interface-label-primary'),
  defaultTextColor: color('qx-color-interface-label-primary'),
}));
export type BarcodeStyle = RecordOf<typeof BarcodeStyle>;

/**
 * The code is described by one size and not by a width and height, which keeps it square.
 */
export const QrCodeStyle = lazyStyleRecord('PQrCodeStyle', () => ({
  size: real(200),
  color: color('qx-color-neutral-100'),
}));
export type QrCodeStyle = RecordOf<typeof QrCodeStyle>;
