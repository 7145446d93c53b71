import { component } from '../../engine/nodes/component';
import { drawButton, OutlineButtonDefinition } from './Button';
import { circleAs, OutlineButtonLegacyProperties, onlyWith, rules } from './olderButton';

export const outlineButton = component(
  OutlineButtonDefinition,
  (properties, self) => drawButton({ ...properties, variant: 'secondary' }, self),
  {
    older: { record: OutlineButtonLegacyProperties, onlyWith, rules, style: 'if absent' },
    handOver: circleAs('secondary'),
  },
);
