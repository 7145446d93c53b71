import { ActionDefinition } from '../../engine/actions/records';
import { undrawn } from '../../engine/nodes/component';
import type { NodeDefinition } from '../../engine/nodes/node';
import { isMap } from '../../records/kinds';
import { older } from '../older';
import {
  AlertsDefinition,
  DialogDefinition,
  DialogLegacyProperties,
  DimmerDefinition,
  TooltipDefinition,
} from './definitions';
import { tray } from './trayOpener';

const dialog = undrawn(DialogDefinition, {
  older: {
    record: DialogLegacyProperties,
    rules: {
      primaryButtonLabel: { from: 'actions', as: labelOf('flatButton') },
      primaryButtonOnPressed: { from: 'actions', as: actionOf('flatButton') },
      secondaryButtonLabel: { from: 'actions', as: labelOf('outlineButton') },
      secondaryButtonOnPressed: { from: 'actions', as: actionOf('outlineButton') },
      semanticLabel: { from: 'semanticTitle' },
    },
  },
  padding: 'no',
});

export const components = {
  dimmer: undrawn(DimmerDefinition),
  alerts: undrawn(AlertsDefinition, { padding: 'no' }),
  tray,
  bottomSheet: tray,
  dialog,
  alertDialog: dialog,
  tooltip: undrawn(TooltipDefinition, { padding: 'no' }),
};

type Buttons = readonly NodeDefinition[];

/** Older dialogs hold their buttons as components: a flat one is the primary, an outlined one the secondary. */
function labelOf(type: string) {
  return (buttons: Buttons) => older.text(parametersOf(buttons, type)?.text);
}

function actionOf(type: string) {
  return (buttons: Buttons) => {
    const given = parametersOf(buttons, type)?.action;
    return isMap(given) ? ActionDefinition.read(given) : undefined;
  };
}

function parametersOf(buttons: Buttons, type: string) {
  return buttons.find((button) => button.type === type)?.parameters;
}
