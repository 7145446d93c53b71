import { component, type Self } from '../../engine/nodes/component';
import { type ButtonNode, drawButton, OutlineButtonDefinition } from './Button';
import { circleAs, OutlineButtonLegacyProperties, onlyWith, rules } from './olderButton';

function drawOutlineButton(properties: ButtonNode, self: Self) {
  return drawButton({ ...properties, variant: 'secondary' }, self);
}

export const outlineButton = component(OutlineButtonDefinition, drawOutlineButton, {
  older: { record: OutlineButtonLegacyProperties, onlyWith, rules, style: 'if absent' },
  handOver: circleAs('secondary'),
});
