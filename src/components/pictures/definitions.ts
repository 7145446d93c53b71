import { resolveColorName } from '../../design/colors';
import {
  brandSize,
  brandVariant,
  iconFontFamily,
  iconSize,
  imageAspectRatio,
  imageFill,
  textDirection,
} from '../../design/enumerations';
import { color } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { asText, bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { anything, fieldKind, integer, isMap, oneOf, required, text } from '../../records/kinds';
import { nested, prepared, record } from '../../records/record';

export const BrandDefinition = record('BrandDefinition', {
  ...header,
  variant: bound.oneOf(brandVariant)('wordmark'),
  color: bound.oneOf(oneOf(['standard', 'onColor', 'onDark']))('standard'),
  size: bound.oneOf(brandSize)('medium'),
});

export const IconStyleOverrides = record('IconStyleOverrides', {
  color: bound.oneOf(color)(),
  size: bound.real(),
});

const IconProperties = record('IconDefinition', {
  ...header,
  iconCode: bound.integer(),
  iconFontFamily: bound.oneOf(iconFontFamily)('PavoIcons'),
  /** Without effect. */
  iconFontPackage: bound.text(),
  iconName: bound.text(),
  iconSize: bound.oneOf(iconSize)('large'),
  semanticLabel: bound.text(),
  /** Without effect. */
  textDirection: bound.oneOf(textDirection)(),
  styleOverrides: nested(IconStyleOverrides)(),
});

/** Older documents wrap an icon in "icon" and give a colour and a size beside it. */
export const IconDefinition = prepared(IconProperties, (document) => {
  const icon = Object.hasOwn(document, 'icon') ? document.icon : document;
  const { color, size } = document;
  if (!isMap(icon) || icon.styleOverrides || (color === undefined && size === undefined)) return icon;
  const styleOverrides = { color: resolveColorName(color), size: typeof size === 'number' ? size : undefined };
  return { ...icon, styleOverrides };
});

export const ImageStyleOverrides = record('ImageStyleOverrides', {
  animatedOpacityDurationMs: bound.integer(),
  assetAnimatedOpacityDurationMs: bound.integer(),
});

export const ImageAnimationDefinition = record('ImageAnimationDefinition', {
  ...header,
  /** The address of a document in the common JSON animation format. */
  path: required(bound.text()),
  /** The package of a bundled document. */
  package: bound.text(),
  /** False: it rests on its first frame. */
  animate: bound.truth(),
  repeat: bound.truth(),
  /** Plays back to the start, too. */
  reverse: bound.truth(),
  /** The animation's own size when not given. */
  width: bound.real(),
  height: bound.real(),
  fit: bound.oneOf(imageFill)(),
  onWarning: action(),
  onError: action(),
  onLoaded: action(),
  onFinished: action(),
});

/** The package of a bundled picture is never bound; older documents give its former name. */
const assetPackage = fieldKind<string>({
  ...asText,
  read(value) {
    const name = isMap(value) ? value.value : value;
    return name === 'trelliq' ? 'trelliq_core' : asText.read(name);
  },
});

export const ImageDefinition = record('ImageDefinition', {
  ...header,
  path: required(bound.text()),
  fill: bound.oneOf(imageFill)('fit'),
  aspectRatio: bound.oneOf(imageAspectRatio)(),
  customAspectRatioValue: bound.text(),
  package: assetPackage(),
  semanticLabel: bound.text(),
  width: bound.real(),
  height: bound.real(),
  styleOverrides: nested(ImageStyleOverrides)(),
  animation: nested(ImageAnimationDefinition)(),
  onFinished: action(),
});

export const ImageLegacyProperties = record('ImageLegacyProperties', {
  fit: anything(),
});

export const LegacyIconProperties = record('LegacyIconProperties', {
  iconCode: integer(),
  iconFontFamily: text('MaterialIcons'),
  iconFontPackage: text(),
  iconName: text(),
});
