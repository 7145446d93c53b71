import { iconFontFamily, lightOrDark, onOff } from '../../design/enumerations';
import { color, space } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { bound, plain } from '../../engine/nodes/fields';
import { header, key, node, nodes } from '../../engine/nodes/node';
import { bindable } from '../../engine/nodes/reactive';
import { fieldKind, listOf, milliseconds, oneOf, real, required, text, truth } from '../../records/kinds';
import { nested, record } from '../../records/record';

export const DimmerDefinition = record('DimmerDefinition', {
  ...header,
  color: plain(lightOrDark)('dark'),
  intensity: plain(oneOf(['intense', 'medium', 'light', 'semi']))('intense'),
});

export const AlertsAction = record('AlertsAction', {
  key: key(),
  text: required(bound.text()),
  onTap: required(action()),
});

export const AlertsStyleOverrides = record('AlertsStyleOverrides', {
  containerMinHeight: bound.real(),
});

export const AlertsDefinition = record('AlertsDefinition', {
  ...header,
  /** "inline" stands in the page, the others float above it. */
  variant: bound.oneOf(oneOf(['inline', 'toast', 'snackbar']))('inline'),
  /** A snackbar is always a "userTriggeredStatus". */
  alertType: bound.oneOf(oneOf(['info', 'warning', 'error', 'success', 'userTriggeredStatus']))('info'),
  message: required(bound.text()),
  actions: listOf(AlertsAction)([]),
  /** Whoever shows the alert takes it away. */
  onClosePressed: action(),
  /** What floats can be swiped away, and all but a snackbar have a close button. */
  dismissable: bound.oneOf(onOff)('off'),
  onDismissStart: action(),
  /** "dismissed" says whether it was swiped away or has come back. */
  onDismissEnd: action(),
  styleOverrides: nested(AlertsStyleOverrides)(),
});

export const TrayStyleOverrides = record('TrayStyleOverrides', {
  height: bound.real(),
  contentPadding: bound.oneOf(space)(),
  headerPadding: bound.oneOf(space)(),
});

export const trayType = oneOf(['static', 'closable', 'pulldown', 'top', 'criticalityHigh', 'fixedHeader']);

/** A tray of a type that nobody knows is pulled down to close it. */
const anyTrayType = bindable(
  fieldKind({ ...trayType, read: (name) => trayType.names.find((known) => known === name) ?? 'pulldown' }),
);

export const TrayDefinition = record('TrayDefinition', {
  ...header,
  /** Stands in the head of a "fixedHeader" tray when it has no `headerWidget`. */
  title: bound.text(),
  trayType: anyTrayType(),
  /** False: the page stays within reach. */
  modal: bound.truth(true),
  /** The content is a list from edge to edge. */
  list: bound.truth(false),
  disabled: bound.truth(false),
  /** The share of the screen that it takes, 1 being the highest tray; as much as its content needs when not given. */
  screenFraction: bound.real(),
  child: required(bound.node()),
  /** Without one that can be shown, nothing opens. */
  content: bound.node(),
  headerWidget: bound.node(),
  onClose: action(),
  onOpen: action(),
  openOnLoad: bound.truth(false),
  openOnLoadDelay: bound.milliseconds(300),
  /** Darkens the page behind a modal tray. */
  dimmer: bound.truth(true),
  semanticClose: bound.text(),
  /** The way back leaves it open, unless nothing in it can be pressed. */
  avoidCloseByNavigation: bound.truth(false),
  styleOverrides: nested(TrayStyleOverrides)(),
});

export const DialogStyleOverrides = record('DialogStyleOverrides', {
  backgroundColor: bound.oneOf(color)(),
  primaryButtonBackgroundColor: bound.oneOf(color)(),
  primaryButtonFontColor: bound.oneOf(color)(),
  secondaryButtonBackgroundColor: bound.oneOf(color)(),
  secondaryButtonFontColor: bound.oneOf(color)(),
  primaryButtonBackgroundColorCritical: bound.oneOf(color)(),
  primaryButtonFontColorCritical: bound.oneOf(color)(),
  secondaryButtonBackgroundColorCritical: bound.oneOf(color)(),
  secondaryButtonFontColorCritical: bound.oneOf(color)(),
  borderRadius: bound.real(),
  icon: bound.text(),
  iconFontFamily: bound.oneOf(iconFontFamily)(),
});

export const DialogDefinition = record('DialogDefinition', {
  ...header,
  title: required(bound.text()),
  description: required(bound.text()),
  primaryButtonOnPressed: action(),
  secondaryButtonOnPressed: action(),
  /** The shopper leaves without an answer. */
  onClose: action(),
  /** Without a label there is no such button. */
  primaryButtonLabel: bound.text(),
  secondaryButtonLabel: bound.text(),
  semanticLabel: bound.text(),
  semanticClose: bound.text(),
  showClose: bound.truth(true),
  /** A tap beside the box closes what the dialog stands on. */
  barrierDismissible: bound.truth(false),
  /** False: the way back leaves it open. */
  enableBack: bound.truth(true),
  /** A "takeover" fills the screen. */
  variant: bound.oneOf(oneOf(['modal', 'takeover']))('modal'),
  dialogType: bound.oneOf(oneOf(['normal', 'destructive', 'criticallyHigh']))('normal'),
  styleOverrides: nested(DialogStyleOverrides)(),
});

export const TooltipDefinition = record('TooltipDefinition', {
  ...header,
  tooltip: required(bound.text()),
  interaction: bound.oneOf(oneOf(['passive', 'active']))('passive'),
  position: bound.oneOf(oneOf(['bottom', 'top', 'left', 'right']))('bottom'),
  child: bound.node(),
});

export const TrayLegacyProperties = record('TrayLegacyProperties', {
  title: text(),
  modal: truth(),
  list: truth(),
  disabled: truth(false),
  height: real(),
  screenFraction: real(),
  child: required(node()),
  content: required(node()),
  openOnLoad: truth(false),
  openOnLoadDelay: milliseconds(300),
  semanticTitle: text(),
  semanticClose: text(),
  showCloseButton: truth(true),
  avoidCloseByNavigation: truth(false),
  avoidBottomSheetResize: truth(false),
  includeAppBarHeight: truth(false),
  onClose: action(),
});

export const DialogLegacyProperties = record('DialogLegacyProperties', {
  title: required(text()),
  description: required(text()),
  actions: nodes(),
  semanticTitle: text(),
  semanticClose: text(),
  showClose: truth(true),
  barrierDismissible: truth(false),
  enableBack: truth(true),
});
