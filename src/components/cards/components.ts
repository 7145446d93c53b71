/*
 * Gathers the list, tile and header components into one object under their own names.
 */
import { gridTile } from './gridTile';
import { header } from './header';
import { headerStore } from './headerStore';
import { listItem } from './ListItem';
import { listTile } from './listTile';

export const components = { listItem, header, gridTile, headerStore, listTile };
