import { undrawn } from '../../engine/nodes/component';
import {
  AnimatedPageDefinition,
  LegacyScaffoldDefinition,
  ModularPageDefinition,
  ScaffoldDefinition,
} from './definitions';

export const components = {
  modularPage: undrawn(ModularPageDefinition, { padding: 'no' }),
  animatedPage: undrawn(AnimatedPageDefinition, { padding: 'no' }),
  scaffold: undrawn(ScaffoldDefinition, { padding: 'no' }),
  legacyScaffold: undrawn(LegacyScaffoldDefinition),
};
