import type { ReactNode } from 'react';
import type { CauseChain } from '../state/causeChain';
import type { Listener } from '../state/listeners';

/** Something that opens above a page: a dialog, a tray, a drawer or a tooltip. */
export interface Overlay {
  /** If an overlay with this id is already open, the new overlay isn't opened. Default: a random id. */
  readonly id?: string | undefined;
  /** Creates the content. Called once, when the overlay opens. */
  view(layer: Layer): ReactNode;
  /** Whether the overlay blocks everything below it. */
  readonly modal?: boolean | undefined;
  /** Whether the overlay covers the whole screen. Messages then appear in the same place as on a page. */
  readonly fillsScreen?: boolean | undefined;
  /** Whether the back button skips the overlay. Used for tooltips, which close by themselves. */
  readonly isIgnoredByBackButton?: boolean | undefined;
  /**
   * Whether the overlay closes when another page opens above the overlay. Used for menus: when the shopper comes back
   * to the page, no menu should be open.
   */
  readonly closesOnNavigation?: boolean | undefined;
  /** Called just before the overlay appears. */
  readonly onOpen?: (() => void) | undefined;
  /** Called after the overlay was closed, for whatever reason. */
  readonly onClose?: (() => void) | undefined;
}

/** An overlay that is open. The back button first closes the open overlays, and then the page. */
export interface OpenOverlay extends Omit<Overlay, 'view' | 'onOpen'> {
  readonly id: string;
  readonly view: ReactNode;
  /** The cause of this overlay: a tap by the shopper, or a chain of automatic actions. */
  readonly chain: CauseChain;
}

/** The page, dialog or tray that contains a component. */
export interface Layer {
  /** Closes the page, dialog or tray. Further calls have no effect. */
  close(): void;
  /**
   * Calls `mayLeave` before the shopper goes back. If `mayLeave` returns false, the page, dialog or tray stays open.
   * Returns a function that removes the guard.
   */
  addLeaveGuard(mayLeave: () => boolean): () => void;
  /** The number of pages, dialogs and trays below this one, or -1 while the shopper is in another tab of the app. */
  readonly depth: () => number;
  /** Adds a listener for changes of `depth`. */
  readonly subscribe: (listener: Listener) => () => void;
}
