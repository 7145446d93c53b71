import { card } from './Card';
import { divider } from './Divider';

export const cardsComponents = { card, divider };
