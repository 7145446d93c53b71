/*
 * Describes the properties of five components as records, without any code that draws them. Each
 * component has a definition for current documents, whose fields are mostly `bound`, and a legacy
 * record of plain fields for older ones. Style overrides are records of their own, nested in the
 * definitions. They must be declared first, because `nested` receives them while the module loads,
 * and a `const` can't be read before its declaration has run.
 */
import { textOverflow } from '../../design/enumerations';
import { color, fontSize, fontWeight, space } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { bound, plain } from '../../engine/nodes/fields';
import { header, node } from '../../engine/nodes/node';
import { anything, oneOf, real, required, text, truth } from '../../records/kinds';
import { nested, record } from '../../records/record';
import { IconDefinition, LegacyIconProperties } from '../pictures/definitions';

/**
 * The default `padding16` in `ListItemDefinition` must remain one of these values.
 */
export const listItemPadding = oneOf(['padding0', 'padding16', 'padding24']);

/**
 * The fields have no defaults, so a missing override stays distinguishable from a chosen value.
 */
export const ListItemStyleOverrides = record('ListItemStyleOverrides', {
  defaultColor: bound.oneOf(color)(),
  selectedColor: bound.oneOf(color)(),
  horizontalPadding: bound.real(),
});

/**
 * The shared `header` fields are spread first, so a field declared below would replace a shared
 * one of the same name. `textOverflow` is the only field here wrapped in `plain` instead of
 * `bound`.
 */
export const ListItemDefinition = record('ListItemDefinition', {
  ...header,
  text: required(bound.text()),
  padding: bound.oneOf(listItemPadding)('padding16'),
  /** Gives way to a leading image. */
  leadingIcon: nested(IconDefinition)(),
  leadingIconOnPressed: action(),
  trailingIcon: nested(IconDefinition)(),
  trailingIconOnPressed: action(),
  leadingImage: bound.text(),
  /** The last one of a list has no line below it. */
  last: bound.truth(false),
  semanticLabel: bound.text(),
  textOverflow: plain(textOverflow)(),
  onPressed: action(),
  selected: bound.truth(false),
  styleOverrides: nested(ListItemStyleOverrides)(),
  /** A second, quieter line. */
  subText: bound.text(),
});

/**
 * Title and info are nodes rather than strings, so their look is set in the document. This is also
 * the only definition here without `styleOverrides`: colour and padding are direct properties.
 */
export const HeaderDefinition = record('HeaderDefinition', {
  ...header,
  indicator: bound.node(),
  title: required(bound.node()),
  info: bound.node(),
  background: bound.oneOf(color)(),
  contentPadding: bound.real(0),
  columnFormat: bound.truth(false),
});

export const GridTileStyleOverrides = record('GridTileStyleOverrides', {
  round: bound.real(),
  opacityDeactive: bound.real(),
  stack: bound.truth(),
  background: bound.truth(),
  verticalPaddingTitle: bound.oneOf(space)(),
  padding: bound.oneOf(space)(),
  backgroundColor: bound.oneOf(color)(),
  textAreaColor: bound.oneOf(color)(),
  iconColor: bound.oneOf(color)(),
});

/**
 * The colour behind the picture belongs to `styleOverrides.backgroundColor`, whereas the legacy
 * record has it at the top level as `boxBackground`.
 */
export const GridTileDefinition = record('GridTileDefinition', {
  ...header,
  text: required(bound.text()),
  path: bound.text(),
  icon: nested(IconDefinition)(),
  semanticLabel: bound.text(),
  onPressed: action(),
  styleOverrides: nested(GridTileStyleOverrides)(),
});

export const HeaderStoreStyleOverrides = record('HeaderStoreStyleOverrides', {
  backgroundColor: bound.oneOf(color)(),
  imageColor: bound.oneOf(color)(),
  textColor: bound.oneOf(color)(),
});

export const HeaderStoreDefinition = record('HeaderStoreDefinition', {
  ...header,
  path: required(bound.text()),
  title: required(bound.text()),
  description: bound.text(),
  package: bound.text(),
  styleOverrides: nested(HeaderStoreStyleOverrides)(),
});

/**
 * These names are part of the document format, so renaming a field would stop existing documents
 * from setting it.
 */
export const ListTileStyleOverrides = record('ListTileStyleOverrides', {
  titleColor: bound.oneOf(color)(),
  titleFontSize: bound.oneOf(fontSize)(),
  descriptionFontSize: bound.oneOf(fontSize)(),
  descriptionColor: bound.oneOf(color)(),
  titleFontWeight: bound.oneOf(fontWeight)(),
});

/**
 * `text` accepts anything, as a description can be a string or a node; whoever reads it has to
 * tell the two apart. `boxBackground` is a direct property with a default, unlike in the grid
 * tile.
 */
export const ListTileDefinition = record('ListTileDefinition', {
  ...header,
  title: required(bound.text()),
  text: anything(),
  path: bound.text(),
  icon: nested(IconDefinition)(),
  boxBackground: bound.oneOf(color)('qx-custom-white'),
  onPressed: action(),
  semanticLabel: bound.text(),
  styleOverrides: nested(ListTileStyleOverrides)(),
});

/**
 * Differs from the current definition in more than names: it has `first` where that has `last`, a
 * separate `subTextLabel`, and a numeric `horizontalPadding` at the top level, which is now under
 * `styleOverrides`.
 */
export const ListItemLegacyProperties = record('ListItemLegacyProperties', {
  first: truth(false),
  selected: truth(),
  text: required(text()),
  subText: text(),
  subTextLabel: text(),
  horizontalPadding: real(),
  suffixIcon: nested(LegacyIconProperties)(),
  prefixIcon: nested(LegacyIconProperties)(),
  background: text(),
  action: action(),
  semanticLabel: text(),
});

/**
 * Has the same property names and the same defaults, 0 and false, as `HeaderDefinition`.
 * `background` is free text here, because older colour names aren't among the current tokens.
 */
export const HeaderLegacyProperties = record('HeaderLegacyProperties', {
  indicator: node(),
  title: required(node()),
  info: node(),
  background: text(),
  contentPadding: real(0),
  columnFormat: truth(false),
});

/**
 * `boxBackground` falls back to `light`, an older colour name, so it has to be converted like any
 * given value.
 */
export const GridTileLegacyProperties = record('GridTileLegacyProperties', {
  text: required(text()),
  path: text(),
  icon: nested(LegacyIconProperties)(),
  boxBackground: text('light'),
  action: action(),
  semanticLabel: text(),
});

export const HeaderStoreLegacyProperties = record('HeaderStoreLegacyProperties', {
  background: text(),
});

/**
 * `boxBackground` exists under the same name in `ListTileDefinition`, but with other values: here
 * it defaults to `light`, there to `qx-custom-white`.
 */
export const ListTileLegacyProperties = record('ListTileLegacyProperties', {
  title: required(text()),
  text: anything(),
  path: text(),
  icon: nested(LegacyIconProperties)(),
  boxBackground: text('light'),
  action: action(),
  semanticLabel: text(),
});
