import { createElement } from 'react';
import type { ActionCall } from '../../engine/actions/actionCall';
import type { ActionItem, ButtonItem, OverlayMessage } from '../../engine/actions/response';
import { type Listener, Listeners } from '../../engine/state/listeners';
import { currentLogicalTime } from '../../engine/state/timeline';
import { randomId } from '../../platform/randomId';
import { appText } from '../../platform/texts/appText';
import { deepEqual } from '../../records/values';
import { type Navigation, waitForChange } from '../navigation/navigation';

/** What is to be said, as answers say it. */
export type MessageContent = Pick<OverlayMessage, 'message'> & Partial<OverlayMessage>;

const statuses = ['info', 'warning', 'error', 'success', 'userTriggeredStatus'] as const;

/** A message that floats over the page for a while. */
export interface Notice {
  readonly id: string;
  readonly status: (typeof statuses)[number];
  readonly message: string;
  readonly maxLines: number;
  readonly buttons: readonly MessageButton[];
  readonly content: MessageContent;
  /** The call whose answer the notice tells; none when the app itself says something, or calls of several controls failed. */
  readonly call: ActionCall | undefined;
  /** When the notice first came on screen, in the order of all that happens in the app. */
  seenAt?: number;
  /** Something has gone wrong, or may have, and the shopper has to know. */
  readonly isImportant: boolean;
  /** After so many milliseconds it could be read. */
  readonly readingTimeMs: number;
  /** So many it stays when nothing else is said. */
  readonly lifetimeMs: number;
}

interface MessageButton {
  readonly label: string;
  press(): void;
}

interface ShowOptions {
  /** Runs the action of a button of this message, in place of the function that all messages have for that. */
  readonly run?: MessageParts['run'];
  /** The call whose answer the message tells. */
  readonly call?: ActionCall;
}

interface MessageParts {
  readonly navigation: Navigation;
  /** Runs the action of a button that was pressed. */
  readonly run: (action: ActionItem) => void;
}

/**
 * The messages over the pages: one notice at a time, and dialogs. What the shopper has to know stays until it could be read,
 * whatever opens meanwhile; what has gone well is said at once, and the rest after it. All else gives way to what is said next.
 */
export class Messages {
  /** The first is on screen, the others are read after it. */
  private notices: readonly Notice[] = [];
  /** The first could be read by now. */
  private isFirstRead = false;
  private isSameAnswer = false;
  private postponed: Parameters<Messages['show']>[] | undefined;
  private readonly listeners = new Listeners();
  /** The latest dialog, and what it asks. */
  private dialog = { id: '', question: {} };

  constructor(private readonly parts: MessageParts) {
    const { navigation } = parts;
    let page = navigation.current?.id;
    navigation.subscribe(() => {
      if (navigation.current?.id !== page) this.hideIfRead();
      page = navigation.current?.id;
    });
  }

  readonly current = (): Notice | undefined => this.notices[0];

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  /** Shows a message of the type "banner" or "dialog"; any other type is a snackbar. One without a text is not shown. */
  show(content: MessageContent, options: ShowOptions = {}): void {
    const { run = this.parts.run, call } = options;
    const { type, style, message, maxLines = 4, actions = [] } = content;
    if (message === '') return;
    if (this.postponed) return void this.postponed.push([content, options]);
    if (type === 'dialog') {
      // Without a network a dialog that was never needed before can't be loaded; its words are read all the same.
      this.showDialog(content, run).catch(() => this.show({ ...content, type: 'banner' }, options));
      return;
    }
    const banner = type === 'banner';
    const status = statuses.find((name) => name === style) ?? 'info';
    let isAnswered = false;
    const buttons = actions
      .filter(({ label }) => label !== '')
      .slice(0, banner ? 2 : 1)
      .map((action) => ({
        label: banner ? action.label : action.label.toUpperCase(),
        press: () => {
          if (isAnswered) return;
          isAnswered = true;
          run(action);
          setTimeout(() => this.hide(notice), 300);
        },
      }));
    // Two controls can fail with the same words. Correcting one of them doesn't correct the other.
    const hasOtherCause = this.notices.some(
      (other) => other.message === message && other.call?.control !== call?.control,
    );
    const readingTimeMs = estimateReadingTimeMs(message);
    const seconds = banner ? content.durationInSeconds : content.waitForSeconds;
    const look = banner ? { status, maxLines } : { status: 'userTriggeredStatus' as const, maxLines: 4 };
    const notice: Notice = {
      ...look,
      id: randomId(),
      message,
      buttons,
      content,
      call: hasOtherCause ? undefined : call,
      isImportant: status === 'error' || status === 'warning',
      readingTimeMs,
      lifetimeMs: seconds === undefined ? Math.max(banner ? 8000 : 0, readingTimeMs) : Math.max(1, seconds) * 1000,
    };
    const before = (this.isSameAnswer ? this.notices : this.unreadImportant).filter(
      (other) => other.message !== message,
    );
    // Whoever has ordered, and reads nothing of it, orders again.
    const isFirst = !notice.isImportant && !this.isSameAnswer;
    this.setNotices(isFirst ? [notice, ...before] : [...before, notice]);
    this.isSameAnswer = true;
    queueMicrotask(() => {
      this.isSameAnswer = false;
    });
  }

  /** What is said until `step` has ended is read after it: the shopper is about to be taken to another page. */
  async postponeDuring(step: () => Promise<unknown>): Promise<void> {
    this.postponed = [];
    try {
      await step();
    } finally {
      const { postponed } = this;
      this.postponed = undefined;
      for (const words of postponed) this.show(...words);
    }
  }

  /** Takes away this notice, or all that there are. */
  hide(notice?: Notice): void {
    this.setNotices(notice ? this.notices.filter((other) => other !== notice) : []);
  }

  /** It has been on screen for long enough. */
  markRead(notice: Notice): void {
    if (notice !== this.current()) return;
    this.isFirstRead = true;
    if (this.notices.length > 1) this.hide(notice);
  }

  /** The shopper looks at something else now. What they could read before no longer matters. */
  hideIfRead(): void {
    if (this.isFirstRead) this.hide(this.current());
  }

  /**
   * Removes the errors that the shopper has corrected with the same control: after "$15 less" nobody has to read again that
   * the first voucher was wrong. Of two orders that were pressed in a row, the refusal of the first stays.
   */
  removeErrorsCorrectedBy(success: ActionCall): void {
    this.setNotices(this.notices.filter((notice) => !isCorrected(notice, success)));
  }

  /** The network is back, or the page itself says that there is none. */
  hideOfflineNotices(): void {
    const words = [appText('offlineMessageTitle'), appText('offlineMessageDescription')];
    const { unreadImportant } = this;
    this.setNotices(
      this.notices.filter((notice) => unreadImportant.includes(notice) || !words.includes(notice.message)),
    );
  }

  /** What the shopper has to know, and could not read yet. */
  get unreadImportant(): readonly Notice[] {
    return this.notices.filter((notice, place) => notice.isImportant && !(place === 0 && this.isFirstRead));
  }

  /**
   * A dialog always has a way out, and of two actions the second is the one to suggest. It waits for the one before it,
   * and what that one asks is not asked again.
   */
  private async showDialog(question: MessageContent, run: MessageParts['run']): Promise<void> {
    const { title = '', message, actions = [] } = question;
    const { navigation } = this.parts;
    const [first, second] = actions.filter(({ label }) => label !== '');
    const { MessageDialog } = await import('./MessageDialog');
    while (navigation.entries.at(-1)?.id === this.dialog.id) {
      if (deepEqual(question, this.dialog.question)) return;
      await waitForChange(navigation);
    }
    this.dialog = { id: randomId(), question };
    navigation.openOverlay({
      id: this.dialog.id,
      modal: true,
      view(layer) {
        const press = (action: ButtonItem) => () => {
          layer.close();
          run(action);
        };
        return createElement(MessageDialog, {
          title,
          description: message,
          primaryButtonLabel: second?.label ?? appText('dismiss').toUpperCase(),
          primaryButtonOnPressed: second ? press(second) : layer.close,
          secondaryButtonLabel: first?.label,
          secondaryButtonOnPressed: first && press(first),
          layer,
        });
      },
    });
  }

  private setNotices(notices: readonly Notice[]): void {
    if (notices[0] !== this.current()) this.isFirstRead = false;
    this.notices = notices;
    const [first] = notices;
    if (first) first.seenAt ??= currentLogicalTime();
    this.listeners.notify();
  }
}

/** Whether the shopper has used the notice's control again after the notice came on screen, and for the same purpose. */
function isCorrected({ content, call, seenAt }: Notice, { control, role, edit }: ActionCall): boolean {
  const isSameControl = control !== undefined && control === call?.control && role === call.role;
  const isSeen = edit !== undefined && seenAt !== undefined && edit.createdAt > seenAt;
  return content.style === 'error' && isSameControl && isSeen;
}

/** In milliseconds. */
function estimateReadingTimeMs(words: string): number {
  return Math.max(2000, 1000 + 50 * words.length);
}
