import { gridTile } from './GridTile';
import { header } from './Header';
import { headerStore } from './HeaderStore';
import { listItem } from './ListItem';
import { listTile } from './ListTile';

export const components = { listItem, header, gridTile, headerStore, listTile };
