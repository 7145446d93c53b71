import type { JsonMap } from '../../records/codecs';
import { deepEqual } from '../../records/values';
import type { ActionCall } from '../actions/actionCall';
import type { QueueEntry } from '../actions/queueEntry';
import type { NodeScope } from '../nodes/nodeScope';
import { isTyping } from '../overlays/focus';
import { loadComponents } from './loadComponents';
import type { PageContent } from './PageContent';

export interface PlaceholderOptions extends Pick<NodeScope, 'components' | 'report'> {
  /** The document that stands in while a call takes its time; none for calls that go on behind the page. */
  loadPlaceholder(call: ActionCall): Promise<JsonMap | undefined>;
}

/** What was there before comes back after so many milliseconds at the earliest: anything shorter would be a flash. */
const minPlaceholderMs = 300;

/** Stands in for a page whose call takes its time. */
export class Placeholder {
  private standsFor: QueueEntry | undefined;
  private staysUntil = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private document: JsonMap | undefined;

  constructor(
    private readonly content: PageContent,
    /** What the page waits for. */
    private readonly findPendingCalls: () => readonly QueueEntry[],
    private readonly options: PlaceholderOptions,
  ) {}

  async showUnlessAnswered(entry: QueueEntry): Promise<void> {
    if (this.content.showsRememberedPage) return;
    try {
      const document = await this.options.loadPlaceholder(entry.call);
      await loadComponents(this.options, document);
      if (!document || !this.findPendingCalls().includes(entry)) return;
      // Whoever types would lose the keyboard to a page that only loads again, and their next letters with it.
      if (this.content.latestPage && !entry.call.edit && isTyping()) return;
      this.standsFor = entry;
      if (deepEqual(document, this.document)) return;
      this.document = document;
      this.staysUntil = this.content.latestPage ? performance.now() + minPlaceholderMs : 0;
      this.content.showPlaceholder(document);
    } catch (error) {
      this.options.report({ type: 'page', error });
    }
  }

  /**
   * An answer has come, or the shopper has come back. The page shows itself again if it has something to show and
   * waits no longer. Under another page it stays as it is: that page may still be on its way in.
   */
  removeUnlessNeeded(): void {
    const { latestPage, isPaused } = this.content;
    if (
      !this.document ||
      !latestPage ||
      isPaused ||
      (this.standsFor && this.findPendingCalls().includes(this.standsFor))
    )
      return;
    this.standsFor = this.findPendingCalls().findLast(({ call }) => call.skeleton !== '');
    if (this.standsFor) return;
    this.cancelRemoval();
    const rest = this.staysUntil - performance.now();
    if (rest > 0) {
      this.timer = setTimeout(() => this.removeUnlessNeeded(), rest);
    } else {
      this.document = undefined;
      this.content.removePlaceholder();
    }
  }

  /** The page has closed. */
  cancelRemoval(): void {
    clearTimeout(this.timer);
  }
}
