import { createContext } from 'react';

/** The drawer of a page, as the components on the page can use it. */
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
