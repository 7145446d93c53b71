import { createContext } from 'react';

/** The drawer of the page that contains a component. */
interface Menu {
  /** The name of the menu button for screen readers. */
  readonly label: string;
  open(): void;
}

/**
 * Top bars show a button that opens the drawer. Many phones use a swipe from the edge for going back, so that it can't
 * open the drawer.
 */
export const MenuContext = createContext<Menu | undefined>(undefined);
