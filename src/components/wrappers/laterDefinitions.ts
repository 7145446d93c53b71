/*
 * Declares the properties of further wrapper nodes: cards that turn, forms, containers that open a
 * page, and selectable parts. Most are plain records on top of the shared `header`. The form
 * instead reshapes its input into that of a column before it is read, and the container narrows
 * its closing action to the bare request.
 */
import { openContainerTransition } from '../../design/enumerations';
import { color } from '../../design/tokens';
import { ActionDefinition, action } from '../../engine/actions/records';
import { bound } from '../../engine/nodes/fields';
import { header, key, node } from '../../engine/nodes/node';
import { fieldKind, integer, isMap, map, real, required, text, truth } from '../../records/kinds';
import { prepared, record } from '../../records/record';
import { ColumnDefinition } from '../layout/column';

/**
 * Unlike `flipOnTouchBack` and `durationMs`, both sides have to be in the document, so a card with
 * only a front doesn't fit this record.
 */
export const FlipperDefinition = record('FlipperDefinition', {
  ...header,
  front: required(bound.node()),
  back: required(bound.node()),
  /** Without effect. */
  skew: bound.truth(false),
  /** Without effect: what shoppers have set stays in any case. */
  keepAlive: bound.truth(true),
  flipOnTouchBack: bound.truth(true),
  durationMs: bound.integer(300),
});

export const FlipperActionDefinition = record('FlipperActionDefinition', {
  ...header,
  child: required(bound.node()),
});

/** A form is a column, but its context and observers stand beside its parameters instead of among them. */
export const FormDefinition = prepared(ColumnDefinition, (form) => ({
  ...form,
  ...(isMap(form.parameters) && form.parameters),
}));

/** An action of which only the request counts: its reactions don't, and it waits in no queue. */
const request = fieldKind<ActionDefinition>({
  ...ActionDefinition,
  // Replaces only `read` and keeps the other members of `ActionDefinition`. The value is first
  // read as a map, then just these five entries are passed on, so anything else in the document is
  // dropped before the action is built. The fallbacks are among the five and therefore survive. A
  // new property of actions has no effect here until it is added to both lists.
  read(value) {
    const { type, url, parameters, reactionsFallback, partialUpdatesFallback } = map.read(value);
    return ActionDefinition.read({ type, url, parameters, reactionsFallback, partialUpdatesFallback });
  },
});

/**
 * The three colours default to a clear surface. `onClosed` uses `request` instead of `action`, so
 * only the entries copied there reach it. Both children are required, even for a container with
 * `tappable` set to false.
 */
export const OpenContainerDefinition = record('OpenContainerDefinition', {
  ...header,
  closedColor: bound.oneOf(color)('qx-color-interface-surface-clear'),
  openColor: bound.oneOf(color)('qx-color-interface-surface-clear'),
  middleColor: bound.oneOf(color)('qx-color-interface-surface-clear'),
  closedElevation: bound.real(1),
  /** Without effect. */
  openElevation: bound.real(4),
  onClosed: request(),
  tappable: bound.truth(true),
  transitionDuration: bound.integer(300),
  transitionType: bound.oneOf(openContainerTransition)('fade'),
  /** Without effect. */
  useRootNavigator: bound.truth(false),
  openChild: required(node()),
  closedChild: required(node()),
});

export const WidgetSelectionDefinition = record('WidgetSelectionDefinition', {
  ...header,
  child: required(bound.node()),
  widgetKey: required(key()),
});

/**
 * Takes the same property names as `OpenContainerDefinition`, but without `header` and without
 * `bound`. Defaults differ too: colours are plain text with "background" as default, and
 * `closedElevation` starts at 0 instead of 1. Here `onClosed` is a full action, not one reduced by
 * `request`.
 */
export const OpenContainerLegacyProperties = record('OpenContainerLegacyProperties', {
  closedColor: text('background'),
  openColor: text('background'),
  middleColor: text('background'),
  closedElevation: real(0),
  openElevation: real(4),
  onClosed: action(),
  tappable: truth(true),
  transitionDuration: integer(300),
  transitionType: text('fade'),
  useRootNavigator: truth(false),
  openChild: required(node()),
  closedChild: required(node()),
});
