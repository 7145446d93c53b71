/*
 * Maps document type names to overlay components, with `bottomSheet` and `alertDialog` as second
 * names for `tray` and `dialog`.
 */
import { alerts } from './alerts';
import { dialog } from './Dialog';
import { dimmer } from './dimmer';
import { tooltip } from './tooltip';
import { tray } from './tray';

export const components = {
  dimmer,
  alerts,
  tray,
  bottomSheet: tray,
  dialog,
  alertDialog: dialog,
  tooltip,
};
