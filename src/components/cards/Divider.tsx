import { cssClass } from '../../design/cssClass';
import { axis } from '../../design/enumerations';
import { DividerStyle } from '../../design/styles/cards';
import { useStyle } from '../../design/ThemeScope';
import { color, space } from '../../design/tokens';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import type { Props } from '../../engine/nodes/resolveProperties';
import { real, text } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { convertOlder } from '../convertOlder';
import css from './Divider.module.css';

/** If a property is missing, the value of the theme is used. */
const DividerStyleOverrides = record('DividerStyleOverrides', {
  color: bound.oneOf(color)(),
  /** The thickness of the line, in pixels. */
  size: bound.real(),
  bottomMargin: bound.oneOf(space)(),
  topMargin: bound.oneOf(space)(),
});

const DividerDefinition = record('DividerDefinition', {
  ...header,
  /** Has no effect. */
  semanticLabel: bound.text(),
  /**
   * "horizontal" draws a horizontal line, between items that are stacked. "vertical" draws a vertical line, between
   * items that are side by side.
   */
  orientation: bound.oneOf(axis)('horizontal'),
  styleOverrides: nested(DividerStyleOverrides)(),
});

const DividerLegacyProperties = record('DividerLegacyProperties', {
  color: text(),
  topMargin: real(),
  bottomMargin: real(),
});

type DividerProps = Props<typeof DividerDefinition, { readonly className?: string | undefined }>;

/** A line that separates content. */
export function Divider({
  orientation = 'horizontal',
  styleOverrides: overrides,
  className = '',
  testId,
}: DividerProps) {
  const style = useStyle(DividerStyle, overrides);
  const lineClass = cssClass({
    '--size': style.size,
    // A line of 1 pixel is drawn only half a pixel thick, which looks finer on screens with a high resolution.
    '--line': style.size === 1 ? 0.5 : style.size,
    color: style.color,
    marginTop: style.topMargin,
    marginBottom: style.bottomMargin,
  });
  return <div className={`${css[orientation]} ${lineClass} ${className}`} data-testid={testId} />;
}

export const divider = component(
  DividerDefinition,
  ({ key, ...properties }, self) => <Divider {...properties} testId={self.root['data-testid']} />,
  {
    older: {
      record: DividerLegacyProperties,
      rules: {
        'styleOverrides.color': { from: 'color', as: convertOlder.color },
        'styleOverrides.bottomMargin': { from: 'bottomMargin', as: convertOlder.space },
        'styleOverrides.topMargin': { from: 'topMargin', as: convertOlder.space },
      },
    },
  },
);
