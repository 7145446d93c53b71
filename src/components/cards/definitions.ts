import { axis } from '../../design/enumerations';
import { color, space } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { bound } from '../../engine/nodes/fields';
import { header, node } from '../../engine/nodes/node';
import { oneOf, real, required, text } from '../../records/kinds';
import { nested, record } from '../../records/record';

/** What is not given is the theme's. */
export const DividerStyleOverrides = record('DividerStyleOverrides', {
  color: bound.oneOf(color)(),
  /** How thick the line is, in pixels. */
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
  /** Stands above the child and reaches the card's edges. */
  header: bound.node(),
  child: bound.node(),
  /** The free space below the card, in pixels; the theme's when not given. */
  bottomPadding: bound.real(),
  /** Covers the whole card, behind header and child. */
  backgroundImage: bound.text(),
  /** What a tap on the card does. Buttons inside it act alone. */
  onPressed: action(),
  semanticLabel: bound.text(),
  border: bound.oneOf(cardBorder)('none'),
  cornerRadius: bound.oneOf(cardRadius)('radius4'),
  /** "elevation025" without a border is no shadow at all. */
  elevation: bound.oneOf(cardElevation)('elevation2'),
  styleOverrides: nested(CardStyleOverrides)(),
});

export const DividerLegacyProperties = record('DividerLegacyProperties', {
  color: text(),
  topMargin: real(),
  bottomMargin: real(),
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
