import { axis, textOverflow } from '../../design/enumerations';
import { color, fontSize, fontWeight, space } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { bound, plain } from '../../engine/nodes/fields';
import { header, node } from '../../engine/nodes/node';
import { anything, oneOf, real, required, text, truth } from '../../records/kinds';
import { nested, record } from '../../records/record';
import { IconDefinition, LegacyIconProperties } from '../pictures/definitions';

export const DividerStyleOverrides = record('DividerStyleOverrides', {
  color: bound.oneOf(color)(),
  size: bound.real(),
  bottomMargin: bound.oneOf(space)(),
  topMargin: bound.oneOf(space)(),
});

export const DividerDefinition = record('DividerDefinition', {
  ...header,
  semanticLabel: bound.text(),
  orientation: bound.oneOf(axis)('horizontal'),
  styleOverrides: nested(DividerStyleOverrides)(),
});

export const listItemPadding = oneOf(['padding0', 'padding16', 'padding24']);

export const ListItemStyleOverrides = record('ListItemStyleOverrides', {
  defaultColor: bound.oneOf(color)(),
  selectedColor: bound.oneOf(color)(),
  horizontalPadding: bound.real(),
});

export const ListItemDefinition = record('ListItemDefinition', {
  ...header,
  text: required(bound.text()),
  padding: bound.oneOf(listItemPadding)('padding16'),
  leadingIcon: nested(IconDefinition)(),
  leadingIconOnPressed: action(),
  trailingIcon: nested(IconDefinition)(),
  trailingIconOnPressed: action(),
  leadingImage: bound.text(),
  last: bound.truth(false),
  semanticLabel: bound.text(),
  textOverflow: plain(textOverflow)(),
  onPressed: action(),
  selected: bound.truth(false),
  styleOverrides: nested(ListItemStyleOverrides)(),
  subText: bound.text(),
});

export const HeaderDefinition = record('HeaderDefinition', {
  ...header,
  indicator: bound.node(),
  title: required(bound.node()),
  info: bound.node(),
  background: bound.oneOf(color)(),
  contentPadding: bound.real(0),
  columnFormat: bound.truth(false),
});

export const ShadowOffset = record('ShadowOffset', {
  dx: real(0),
  dy: real(0),
});

export const BoxShadowOverrides = record('BoxShadowOverrides', {
  blurRadius: bound.real(),
  spreadRadius: bound.real(),
  offset: nested(ShadowOffset)(),
  color: bound.oneOf(color)(),
});

export const cardBorder = oneOf(['none', 'hairline', 'thin', 'thick', 'heavy']);
export const cardRadius = oneOf(['none', 'radius1', 'radius2', 'radius4', 'radius6', 'radius8']);
export const cardElevation = oneOf([
  'elevation025',
  'elevation1',
  'elevation2',
  'elevation4',
  'elevation6',
  'elevation8',
]);

export const CardStyleOverrides = record('CardStyleOverrides', {
  borderWidth: bound.real(),
  padding: bound.real(),
  borderColor: bound.oneOf(color)(),
  backgroundColor: bound.oneOf(color)(),
  cornerRadius: bound.real(),
  boxShadow: nested(BoxShadowOverrides)(),
});

export const CardDefinition = record('CardDefinition', {
  ...header,
  header: bound.node(),
  child: bound.node(),
  bottomPadding: bound.real(),
  backgroundImage: bound.text(),
  onPressed: action(),
  semanticLabel: bound.text(),
  border: bound.oneOf(cardBorder)('none'),
  cornerRadius: bound.oneOf(cardRadius)('radius4'),
  elevation: bound.oneOf(cardElevation)('elevation2'),
  styleOverrides: nested(CardStyleOverrides)(),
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

export const ListTileStyleOverrides = record('ListTileStyleOverrides', {
  titleColor: bound.oneOf(color)(),
  titleFontSize: bound.oneOf(fontSize)(),
  descriptionFontSize: bound.oneOf(fontSize)(),
  descriptionColor: bound.oneOf(color)(),
  titleFontWeight: bound.oneOf(fontWeight)(),
});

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

export const DividerLegacyProperties = record('DividerLegacyProperties', {
  color: text(),
  topMargin: real(),
  bottomMargin: real(),
});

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

export const HeaderLegacyProperties = record('HeaderLegacyProperties', {
  indicator: node(),
  title: required(node()),
  info: node(),
  background: text(),
  contentPadding: real(0),
  columnFormat: truth(false),
});

export const CardLegacyProperties = record('CardLegacyProperties', {
  child: required(node()),
  header: node(),
  semanticLabel: text(),
  backgroundColor: text(),
  backgroundImage: text(),
  action: action(),
  contentPadding: real(),
  bottomPadding: real(),
});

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

export const ListTileLegacyProperties = record('ListTileLegacyProperties', {
  title: required(text()),
  text: anything(),
  path: text(),
  icon: nested(LegacyIconProperties)(),
  boxBackground: text('light'),
  action: action(),
  semanticLabel: text(),
});
