import { createContext } from 'react';

/** Opens the drawer of a page. Available to all components on the page. */
interface Menu {
  /** The name of the menu button for screen readers. */
  readonly label: string;
  open(): void;
}

/**
 * The menu that the button in the top bar opens. The button is needed because on many phones, a swipe from the edge
 * goes back instead of opening the menu.
 */
export const MenuContext = createContext<Menu | undefined>(undefined);
