import { card } from './Card';
import { divider } from './Divider';
import { gridTile } from './GridTile';
import { header } from './Header';
import { headerStore } from './HeaderStore';
import { listItem } from './ListItem';
import { listTile } from './ListTile';

export const cardsComponents = { divider, listItem, header, card, gridTile, headerStore, listTile };
