import { gridTile } from './GridTile';
import { header } from './Header';
import { headerStore } from './HeaderStore';
import { listItem } from './ListItem';
import { listTile } from './ListTile';

/** What a first page hardly shows. */
export const laterCardsComponents = { listItem, header, gridTile, headerStore, listTile };
