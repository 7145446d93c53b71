/*
 * Declares the properties that documents can give to these wrapper nodes. Each record spreads the
 * shared `header` fields first and then adds its own. A value in parentheses, as in
 * `bound.truth(true)`, applies when a document leaves the property out.
 */
import { systemUiOverlayStyle } from '../../design/enumerations';
import { color } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { bound } from '../../engine/nodes/fields';
import { header, node } from '../../engine/nodes/node';
import { present, required } from '../../records/kinds';
import { record } from '../../records/record';

export const InkWellDefinition = record('InkWellDefinition', {
  ...header,
  child: required(bound.node()),
  action: action(),
});

/**
 * The two flags differ in their defaults: a node that sets neither has `ignoring` on, while
 * `ignoringSemantics` gets no default here.
 */
export const IgnorePointerDefinition = record('IgnorePointerDefinition', {
  ...header,
  ignoringSemantics: bound.truth(),
  ignoring: bound.truth(true),
  child: bound.node(),
});

export const OverlayStyleDefinition = record('OverlayStyleDefinition', {
  ...header,
  child: required(bound.node()),
  /** Without effect: the phone sees to it that its icons stand out. */
  systemUiOverlayStyle: bound.oneOf(systemUiOverlayStyle)(),
  backgroundColorReference: bound.oneOf(color)('qx-color-neutral-10'),
});

export const GestureDetectorDefinition = record('GestureDetectorDefinition', {
  ...header,
  child: required(bound.node()),
  action: present(action()),
});

/**
 * Both the placeholder and the content are required, whatever `loading` says. A document without
 * `loading` counts as still loading, because the default is true.
 */
export const ContentFragmentDefinition = record('ContentFragmentDefinition', {
  ...header,
  event: required(action()),
  skeleton: required(node()),
  child: required(node()),
  visibilityThreshold: bound.real(0.3),
  loading: bound.truth(true),
  /** Without effect: what shoppers have set stays in any case. */
  keepAlive: bound.truth(false),
});

export const VisibilityChangedDefinition = record('VisibilityChangedDefinition', {
  ...header,
  visible: bound.truth(true),
  onAppear: action(),
  onDisappear: action(),
  child: bound.node(),
});
