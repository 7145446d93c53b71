import { component } from '../../engine/nodes/component';
import { older } from '../older';
import { drawButton, FlatButtonDefinition } from './Button';
import { circleAs, FlatButtonLegacyProperties, onlyWith, rules } from './olderButton';

export const flatButton = component(FlatButtonDefinition, drawButton, {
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
});
