import type { ContextDataStore } from '../state/contextData';
import { type ActionCall, itemCall } from './call';
import type { ActionItem } from './response';

type Send = (call: ActionCall) => void;

/** Where actions go that no page has started: deep links, messages, the app's own code. */
export class ActionChannels {
  /** The open pages, the latest last. */
  private readonly pages = new Set<Send>();

  constructor(
    private readonly states: ContextDataStore,
    private readonly root: Send,
  ) {}

  /** A page takes actions from now on; the result ends that. */
  open(page: Send): () => void {
    this.pages.add(page);
    return () => void this.pages.delete(page);
  }

  /** Runs an action on the page that was opened last, or on the app's root when none is open. */
  dispatch(action: ActionItem, rootOnly = false): void {
    const send = (!rootOnly && [...this.pages].at(-1)) || this.root;
    send(itemCall(action, this.states));
  }
}
