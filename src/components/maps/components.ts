import { maps } from './Maps';

export const components = { maps };
