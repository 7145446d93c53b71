/*
 * Declares the properties that documents can set on QR codes, avatars, upload boxes, barcodes and
 * video players. The current definitions start from the shared header and wrap most values in
 * "bound" fields, with defaults where a property may be left out. The legacy records describe
 * older documents: they have no header and use plain fields. Style overrides are records of their
 * own, nested in the definition they belong to.
 */
import { size } from '../../design/enumerations';
import { color } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { bound } from '../../engine/nodes/fields';
import { header, node } from '../../engine/nodes/node';
import { oneOf, real, required, text, truth } from '../../records/kinds';
import { nested, record } from '../../records/record';

export const QrCodeStyleOverrides = record('QrCodeStyleOverrides', {
  color: bound.oneOf(color)(),
  size: bound.real(),
});

/**
 * Only "data" is required. Colour and size are nested in the overrides, so a document can't set
 * them at the top level.
 */
export const QrCodeDefinition = record('QrCodeDefinition', {
  ...header,
  data: required(bound.name()),
  roundEdges: bound.truth(false),
  semanticLabel: bound.text(),
  styleOverrides: nested(QrCodeStyleOverrides)(),
});

export const AvatarStyleOverrides = record('AvatarStyleOverrides', {
  backgroundColor: bound.oneOf(color)(),
});

/**
 * Without initials, the value is "--", so there is a text even if a document gives neither image
 * nor initials.
 */
export const AvatarDefinition = record('AvatarDefinition', {
  ...header,
  image: bound.text(),
  semanticLabel: bound.text(),
  initials: bound.text('--'),
  size: bound.oneOf(size)('large'),
  styleOverrides: nested(AvatarStyleOverrides)(),
});

/**
 * The error texts default to an empty text, and an empty "errorButtonText" means that the error
 * message has no button.
 */
export const FileUploaderDefinition = record('FileUploaderDefinition', {
  ...header,
  semanticLabel: bound.text(),
  boxText: required(bound.text()),
  onBrowsePressed: action(),
  buttonText: required(bound.text()),
  variant: bound.oneOf(oneOf(['image', 'document', 'file']))('image'),
  hasError: bound.truth(false),
  errorText: bound.text(''),
  errorButtonText: bound.text(''),
  errorButtonFunction: action(),
});

/**
 * "data" has no check for Codabar characters here; encodeCodabar does that and returns undefined
 * for texts it can't encode. For example, "123456" becomes 101 narrow bars wide, including 10 on
 * each side.
 */
export const BarcodeDefinition = record('BarcodeDefinition', {
  ...header,
  data: required(bound.name()),
  color: bound.oneOf(color)(),
  backgroundColor: bound.oneOf(color)(),
  width: bound.real(),
  height: bound.real(),
  drawText: bound.truth(true),
  semanticLabel: bound.text(),
});

export const VideoPlayerDefinition = record('VideoPlayerDefinition', {
  ...header,
  /** The address of the film. */
  video: required(bound.text()),
  /** A picture that hides the film until it is first played, and again when it is over. */
  cover: bound.text(),
  /** It closes the page that the film is on. */
  showCloseButton: bound.truth(false),
  showExpandButton: bound.truth(false),
  /** Without it the button shows the film on the whole screen. */
  onTapExpand: action(),
});

/**
 * Has the same property names as the current definition, but the values are plain instead of
 * bound.
 */
export const VideoPlayerLegacyProperties = record('VideoPlayerLegacyProperties', {
  video: required(text()),
  cover: text(),
  showCloseButton: truth(false),
  showExpandButton: truth(false),
  onTapExpand: action(),
});

/**
 * Only "semanticLabel" has the same name and place as in the current definition. "backgroundColor"
 * is at the top level here, but inside "styleOverrides" there.
 */
export const AvatarLegacyProperties = record('AvatarLegacyProperties', {
  child: node(),
  backgroundImage: text(),
  backgroundColor: text(),
  radius: real(),
  padding: real(),
  semanticLabel: text(),
});

/**
 * Colours are plain texts here, not limited to the names of colour tokens as in the current
 * definition. "drawText" defaults to true in both, so a document that omits it means the same
 * either way.
 */
export const BarcodeLegacyProperties = record('BarcodeLegacyProperties', {
  data: required(text()),
  color: text(),
  backgroundColor: text(),
  width: real(),
  height: real(),
  drawText: truth(true),
  semanticLabel: text(),
});
