import { undrawn } from '../../engine/nodes/component';
import { MapsDefinition } from './definitions';

export const components = {
  maps: undrawn(MapsDefinition),
};
