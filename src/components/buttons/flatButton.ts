/*
 * Registers the flat button with the shared `renderButton` and extends the common rules for older
 * buttons with a shadow and a background colour.
 */
import { component } from '../../engine/nodes/component';
import { convertOlder } from '../convertOlder';
import { FlatButtonDefinition, renderButton } from './Button';
import {
  FlatButtonLegacyProperties,
  olderButtonKeys,
  olderButtonRules,
  toIconButtonIfCircleIsSet,
} from './olderButton';

export const flatButton = component(FlatButtonDefinition, renderButton, {
  older: {
    record: FlatButtonLegacyProperties,
    onlyWith: [...olderButtonKeys, 'dropShadow'],
    rules: {
      ...olderButtonRules,
      elevation: { valueByKey: [['dropShadow', 'elevated']] },
      backgroundColor: { from: 'backgroundColor', as: convertOlder.color },
      'styleOverrides.backgroundIcon': { from: 'backgroundColor', as: convertOlder.color },
    },
    style: 'if absent',
  },
  // Older documents with `circle: true` become an `iconButton`; `primary` keeps the look of a
  // filled button.
  chooseOtherComponent: (parameters) => toIconButtonIfCircleIsSet(parameters, 'primary'),
});
