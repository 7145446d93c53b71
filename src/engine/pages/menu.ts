import { createContext } from 'react';

/** The drawer of the page or frame around a component. */
interface Menu {
  /** What its button is called. */
  readonly label: string;
  open(): void;
}

/** A top bar shows a button for it: many phones keep the swipe from the edge to themselves. */
export const MenuContext = createContext<Menu | undefined>(undefined);
