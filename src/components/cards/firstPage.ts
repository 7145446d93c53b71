import { card } from './Card';
import { divider } from './Divider';

export const components = { card, divider };
