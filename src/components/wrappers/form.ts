import { component } from '../../engine/nodes/component';
import { drawColumn } from '../layout/flex';
import { FormDefinition } from './laterDefinitions';

/** The page gathers what its fields hold by itself, so a form only places them. */
export const form = component(FormDefinition, drawColumn, { wholeNode: true });
