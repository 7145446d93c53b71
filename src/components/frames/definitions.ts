/*
 * Declares which fields the four page frames take from a document, apart from any code that draws
 * them. The modular and the animated page in pages.tsx are built from the definitions here. Each
 * record begins with the shared `header` fields, and a field that isn't marked as required may be
 * absent.
 */
import { floatingActionButtonLocation } from '../../design/enumerations';
import { color } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { required } from '../../records/kinds';
import { record } from '../../records/record';

export const ModularPageDefinition = record('ModularPageDefinition', {
  ...header,
  root: required(bound.node()),
});

/**
 * Only `root` has to be there. The component in pages.tsx takes an absent layer as an empty list.
 */
export const AnimatedPageDefinition = record('AnimatedPageDefinition', {
  ...header,
  root: required(bound.node()),
  backgroundLayer: bound.nodes(),
  foregroundLayer: bound.nodes(),
});

export const ScaffoldDefinition = record('ScaffoldDefinition', {
  ...header,
  body: required(bound.node()),
  bottomNavigationBar: bound.node(),
  floatingActionButton: bound.node(),
  floatingActionButtonLocation: bound.oneOf(floatingActionButtonLocation)(),
  drawer: bound.node(),
  resizeToAvoidBottomInset: bound.truth(true),
  backgroundColor: bound.oneOf(color)('qx-color-neutral-10'),
  extendBody: bound.truth(false),
  onDrawerChanged: action(),
});

/**
 * Nothing is required here, not even the body, whereas ScaffoldDefinition insists on one.
 */
export const LegacyScaffoldDefinition = record('LegacyScaffoldDefinition', {
  ...header,
  bodySizeCallback: action(),
  onRefresh: action(),
  appBar: bound.node(),
  drawer: bound.node(),
  bottomNavigationBar: bound.node(),
  endDrawer: bound.node(),
  floatingActionButton: bound.node(),
  body: bound.node(),
  backgroundColor: bound.oneOf(color)('qx-color-neutral-10'),
  refreshIndicatorBackground: bound.oneOf(color)('qx-color-neutral-10'),
  floatingActionButtonLocation: bound.oneOf(floatingActionButtonLocation)(),
  pullToRefresh: bound.truth(false),
  safeTop: bound.truth(true),
  resizeToAvoidBottomInset: bound.truth(true),
  safeBottom: bound.truth(false),
  bodySize: bound.real(),
});
