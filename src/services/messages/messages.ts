import { createElement } from 'react';
import type { ActionItem, ButtonItem, OverlayMessage } from '../../engine/actions/response';
import { type Listener, Listeners } from '../../engine/state/listeners';
import { isRecent } from '../../platform/clock';
import { randomId } from '../../platform/randomId';
import { ownText } from '../../platform/texts/ownText';
import { equal } from '../../records/values';
import { changeOf, type Navigation } from '../navigation/navigation';

const statuses = ['info', 'warning', 'error', 'success', 'userTriggeredStatus'] as const;

/** A message that floats over the page for a while. */
export interface Notice {
  readonly id: string;
  readonly status: (typeof statuses)[number];
  readonly message: string;
  readonly maxLines: number;
  readonly buttons: readonly MessageButton[];
  /** So many milliseconds it can be read. */
  readonly lifetime: number;
}

interface MessageButton {
  readonly label: string;
  press(): void;
}

interface MessageParts {
  readonly navigation: Navigation;
  /** Runs the action of a button that was pressed. */
  readonly run: (action: ActionItem) => void;
}

/** Notices that came with the tap that opened another page are still read there. */
const justShown = 1000;
/** What has gone wrong can be read for so long before anything else is said. */
const toRead = 2500;

/** The messages over the pages: one notice at a time, and dialogs. */
export class Messages {
  private notice: Notice | undefined;
  private shownAt = 0;
  /** The notes of one answer are read one after the other. */
  private next: readonly Notice[] = [];
  private isSameAnswer = false;
  private held: Parameters<Messages['show']>[] | undefined;
  private readonly listeners = new Listeners();
  /** The latest dialog, and what it asks. */
  private dialog = { id: '', question: {} };

  constructor(private readonly parts: MessageParts) {
    const { navigation } = parts;
    let page = navigation.current?.id;
    navigation.subscribe(() => {
      if (navigation.current?.id === page) return;
      page = navigation.current?.id;
      // What was said before no longer matters, but what may have gone wrong is still to be read.
      const banners = this.next.filter(({ status }) => status !== 'userTriggeredStatus');
      if (!isRecent(this.shownAt, justShown)) this.change(...banners);
    });
  }

  readonly current = (): Notice | undefined => this.notice;

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  /**
   * A message of the type "banner" or "dialog"; any other type is a snackbar. One without a text is not shown. `run` does
   * what its buttons ask for.
   */
  show(message: Pick<OverlayMessage, 'message'> & Partial<OverlayMessage>, run = this.parts.run): void {
    const { type, style, maxLines = 4, actions = [] } = message;
    if (message.message === '') return;
    if (this.held) return void this.held.push([message, run]);
    if (type === 'dialog') {
      // Without a network a dialog that was never needed before can't be loaded; its words are read all the same.
      this.ask(message, run).catch(() => this.show({ ...message, type: 'banner' }, run));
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
    const seconds = banner ? (message.durationInSeconds ?? 8) : (message.waitForSeconds ?? 2);
    const look = banner ? { status, maxLines } : { status: 'userTriggeredStatus' as const, maxLines: 4 };
    const notice: Notice = {
      ...look,
      id: randomId(),
      message: message.message,
      buttons,
      lifetime: Math.max(1, seconds) * 1000,
    };
    const wrong = this.notice?.status === 'error' && status !== 'error' ? this.notice : undefined;
    const rest = wrong ? this.shownAt + toRead - Date.now() : 0;
    if (rest > 0) setTimeout(() => this.hide(wrong), rest);
    if (rest > 0 || (this.isSameAnswer && !banner)) this.next = [...this.next, notice];
    else this.change(notice);
    this.isSameAnswer = true;
    queueMicrotask(() => {
      this.isSameAnswer = false;
    });
  }

  /** What is said until `step` has ended is read after it: the shopper is about to be taken to another page. */
  async holdDuring(step: () => Promise<unknown>): Promise<void> {
    this.held = [];
    try {
      await step();
    } finally {
      const { held } = this;
      this.held = undefined;
      for (const words of held) this.show(...words);
    }
  }

  /** Takes away this notice, if it is still on screen, or all that there are. */
  hide(notice?: Notice): void {
    if (!notice) this.change(undefined);
    else if (notice === this.notice) this.change(...this.next);
  }

  /** What these words say is no longer so. */
  takeBack(...words: readonly string[]): void {
    const isSo = ({ message }: Notice) => !words.includes(message);
    this.next = this.next.filter(isSo);
    if (this.notice && !isSo(this.notice)) this.hide(this.notice);
  }

  /**
   * A dialog always has a way out, and of two actions the second is the one to suggest. It waits for the one before it,
   * and what that one asks is not asked again.
   */
  private async ask(
    question: Pick<OverlayMessage, 'message'> & Partial<OverlayMessage>,
    run: MessageParts['run'],
  ): Promise<void> {
    const { title = '', message, actions = [] } = question;
    const { navigation } = this.parts;
    const [first, second] = actions.filter(({ label }) => label !== '');
    const { MessageDialog } = await import('./MessageDialog');
    while (navigation.entries.at(-1)?.id === this.dialog.id) {
      if (equal(question, this.dialog.question)) return;
      await changeOf(navigation);
    }
    this.dialog = { id: randomId(), question };
    navigation.cover({
      id: this.dialog.id,
      modal: true,
      view(ground) {
        const press = (action: ButtonItem) => () => {
          ground.close();
          run(action);
        };
        return createElement(MessageDialog, {
          title,
          description: message,
          primaryButtonLabel: second?.label ?? ownText('dismiss').toUpperCase(),
          primaryButtonOnPressed: second ? press(second) : ground.close,
          secondaryButtonLabel: first?.label,
          secondaryButtonOnPressed: first && press(first),
          ground,
        });
      },
    });
  }

  private change(notice?: Notice, ...next: readonly Notice[]): void {
    this.notice = notice;
    this.next = next;
    this.shownAt = Date.now();
    this.listeners.notify();
  }
}
