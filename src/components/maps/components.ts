import { undrawn } from '../../engine/nodes/component';
import { MapsDefinition } from './definitions';

export const mapsComponents = {
  maps: undrawn(MapsDefinition),
};
