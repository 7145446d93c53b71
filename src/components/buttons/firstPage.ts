import { component } from '../../engine/nodes/component';
import type { Rule } from '../../engine/nodes/merge';
import type { JsonMap } from '../../records/kinds';
import { older } from '../older';
import { drawButton, drawOutlineButton } from './Button';
import {
  ButtonDefinition,
  FlatButtonDefinition,
  FlatButtonLegacyProperties,
  IconButtonDefinition,
  OutlineButtonDefinition,
  OutlineButtonLegacyProperties,
} from './definitions';
import { drawIconButton } from './IconButton';
import { textButton } from './TextButton';
import { textLink } from './TextLink';

/** Keys that only older buttons have. */
const onlyWith = [
  'prefixIcon',
  'icon',
  'color',
  'circle',
  'align',
  'height',
  'width',
  'action',
  'horizontalPadding',
  'verticalPadding',
  'bold',
];

const rules: Readonly<Record<string, Rule>> = {
  iconType: {
    first: [
      ['prefixIcon', 'leading'],
      ['icon', 'trailing'],
    ],
  },
  onTap: { from: 'action' },
  icon: { from: ['prefixIcon', 'icon'], as: older.icon },
  shrinkWrapText: { from: 'width', as: (width: number) => width <= 1000 },
  'styleOverrides.fontColor': { from: 'color', as: older.color },
  'styleOverrides.iconColor': { from: 'color', as: older.color },
};

export const components = {
  textLink,
  linkButton: textLink,
  iconButton: component(IconButtonDefinition, drawIconButton, {
    older: {
      record: FlatButtonLegacyProperties,
      onlyWith: ['icon'],
      rules: { icon: { from: 'icon', as: older.icon }, onTap: { from: 'action' } },
    },
  }),
  button: component(ButtonDefinition, drawButton),
  flatButton: component(FlatButtonDefinition, drawButton, {
    older: {
      record: FlatButtonLegacyProperties,
      onlyWith: [...onlyWith, 'dropShadow'],
      rules: {
        ...rules,
        elevation: { first: [['dropShadow', 'elevated']] },
        backgroundColor: { from: 'backgroundColor', as: older.color },
        'styleOverrides.backgroundIcon': { from: 'backgroundColor', as: older.color },
      },
      style: 'if absent',
    },
    handOver: circleAs('primary'),
  }),
  outlineButton: component(OutlineButtonDefinition, drawOutlineButton, {
    older: { record: OutlineButtonLegacyProperties, onlyWith, rules, style: 'if absent' },
    handOver: circleAs('secondary'),
  }),
  textButton,
};

/** A round button is an icon button; its variant follows the type, whatever the document says. */
function circleAs(variant: string) {
  return (parameters: JsonMap) =>
    String(parameters.circle) === 'true' ? { type: 'iconButton', parameters: { ...parameters, variant } } : undefined;
}
