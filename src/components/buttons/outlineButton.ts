/*
 * Registers the outline button as the shared `renderButton` with a fixed variant, reading older
 * documents by the common button rules.
 */
import { component } from '../../engine/nodes/component';
import { OutlineButtonDefinition, renderButton } from './Button';
import {
  OutlineButtonLegacyProperties,
  olderButtonKeys,
  olderButtonRules,
  toIconButtonIfCircleIsSet,
} from './olderButton';

/**
 * `variant` follows the spread, so that no value in `properties` can replace it.
 */
export const outlineButton = component(
  OutlineButtonDefinition,
  (properties, self) => renderButton({ ...properties, variant: 'secondary' }, self),
  {
    older: {
      record: OutlineButtonLegacyProperties,
      onlyWith: olderButtonKeys,
      rules: olderButtonRules,
      style: 'if absent',
    },
    chooseOtherComponent: (parameters) => toIconButtonIfCircleIsSet(parameters, 'secondary'),
  },
);
