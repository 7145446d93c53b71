import { createContext } from 'react';

/** Opens the drawer of a page. Available to all components on the page. */
interface Menu {
  /** The name of the menu button for screen readers. */
  readonly label: string;
  open(): void;
}

/**
 * The menu that the button in the top bar opens. A swipe from the edge can't always open it, because many phones use
 * this swipe for going back.
 */
export const MenuContext = createContext<Menu | undefined>(undefined);
