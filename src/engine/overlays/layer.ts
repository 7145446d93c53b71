import type { ReactNode } from 'react';
import type { CauseChain } from '../state/causeChain';
import type { Listener } from '../state/listeners';

/** Something over a page: a dialog, a tray, a drawer, a tooltip. */
export interface Overlay {
  /** What is open under this id already doesn't open again. Without one each overlay is another. */
  readonly id?: string | undefined;
  /** Made once, when it opens. */
  view(layer: Layer): ReactNode;
  /** Nothing below it can be reached as long as it is open. */
  readonly modal?: boolean | undefined;
  /** It is like a page to the shopper. */
  readonly fillsScreen?: boolean | undefined;
  /** It goes by itself, and the way back takes no notice of it. */
  readonly isIgnoredByBackButton?: boolean | undefined;
  /** A menu: it has closed when the shopper comes back from where it led. */
  readonly closesOnNavigation?: boolean | undefined;
  /** Called just before it shows. */
  readonly onOpen?: (() => void) | undefined;
  /** Called when it has closed, whoever closed it. */
  readonly onClose?: (() => void) | undefined;
}

/** One that is open. The way back closes it first. */
export interface OpenOverlay extends Omit<Overlay, 'view' | 'onOpen'> {
  readonly id: string;
  readonly view: ReactNode;
  /** How it came to open. */
  readonly chain: CauseChain;
}

/** What a component stands on: its page, or the dialog or tray over it. */
export interface Layer {
  /** Closing twice closes once. */
  close(): void;
  /** Asks before the shopper goes back from here; "false" keeps it open. The result ends the asking. */
  addLeaveGuard(mayLeave: () => boolean): () => void;
  /** How many pages, dialogs and trays lie below it; -1 while another tab has taken its place. */
  readonly depth: () => number;
  /** Tells when that may have changed. */
  readonly subscribe: (listener: Listener) => () => void;
}
