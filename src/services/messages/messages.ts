import { createElement } from 'react';
import type { ActionCall } from '../../engine/actions/actionCall';
import type { ActionItem, ButtonItem, OverlayMessage } from '../../engine/actions/response';
import type { Layer } from '../../engine/overlays/layer';
import { type Listener, Listeners } from '../../engine/state/listeners';
import { currentLogicalTime } from '../../engine/state/timeline';
import { randomUuid } from '../../platform/randomUuid';
import { appText } from '../../platform/texts/appText';
import { deepEqual } from '../../records/values';
import { type Navigation, waitForChange } from '../navigation/navigation';

/** The content of a message, in the same format as in a response of the backend. */
export type MessageContent = Pick<OverlayMessage, 'message'> & Partial<OverlayMessage>;

const statuses = ['info', 'warning', 'error', 'success', 'userTriggeredStatus'] as const;

/** A message that is shown over the page for some time. */
export interface Notice {
  readonly id: string;
  readonly status: (typeof statuses)[number];
  readonly message: string;
  readonly maxLines: number;
  readonly buttons: readonly MessageButton[];
  readonly content: MessageContent;
  /**
   * The call that caused this notice. Undefined if the app itself created the message, or if calls from several
   * controls failed with the same message.
   */
  readonly call: ActionCall | undefined;
  /** When the notice was first shown, on the same logical clock as `Edit.createdAt`. */
  seenAt?: number;
  /** True for errors and warnings. They stay until the shopper has had enough time to read them. */
  readonly isImportant: boolean;
  /** How long it takes to read the message. */
  readonly readingTimeMs: number;
  /** How long the notice is shown if no other message follows. */
  readonly lifetimeMs: number;
}

interface MessageButton {
  readonly label: string;
  press(): void;
}

interface ShowOptions {
  /** Runs the action of a button in this message. Default: the `run` function in `MessageDependencies`. */
  readonly run?: MessageDependencies['run'];
  /** The call that has caused the message. */
  readonly call?: ActionCall;
}

interface MessageDependencies {
  readonly navigation: Navigation;
  /** Runs the action of a button. */
  readonly run: (action: ActionItem) => void;
}

/**
 * Shows dialogs and notices over the pages, one notice at a time. Errors and warnings stay until the shopper has had
 * time to read them, and further errors wait. A success message interrupts an unread error, which returns afterwards.
 * All other notices disappear as soon as the next message arrives.
 */
export class Messages {
  /** The first notice is visible now. The others follow one after the other. */
  private notices: readonly Notice[] = [];
  /** Whether the first notice was shown long enough to be read. */
  private isFirstRead = false;
  /** True while the notices of one response are being added. They are all added synchronously. */
  private isAddingNotices = false;
  private postponed: Parameters<Messages['showOrPostpone']>[] | undefined;
  private readonly listeners = new Listeners();
  /** The latest dialog and its content. */
  private dialog = { id: '', question: {} };

  constructor(private readonly dependencies: MessageDependencies) {
    const { navigation } = dependencies;
    let page = navigation.currentPage?.id;
    navigation.subscribe(() => {
      if (navigation.currentPage?.id !== page) this.hideCurrentIfRead();
      page = navigation.currentPage?.id;
    });
  }

  readonly current = (): Notice | undefined => this.notices[0];

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  /**
   * Shows a message as a banner or a dialog if its type is "banner" or "dialog", and as a snackbar otherwise. Messages
   * without a text are not shown. During `postponeDuring`, the message waits.
   */
  showOrPostpone(content: MessageContent, options: ShowOptions = {}): void {
    if (content.message === '') return;
    if (this.postponed) {
      this.postponed.push([content, options]);
    } else if (content.type === 'dialog') {
      // Without a network, the code for dialogs may be missing. The message is then shown in a banner.
      const showBanner = () => this.showOrPostpone({ ...content, type: 'banner' }, options);
      this.openDialogAfterCurrentUnlessSame(content, options.run ?? this.dependencies.run).catch(showBanner);
    } else {
      this.addNotice(this.createNotice(content, options));
    }
  }

  /** Creates a notice from the content of a message. Banners and snackbars have different durations and buttons. */
  private createNotice(content: MessageContent, { run = this.dependencies.run, call }: ShowOptions): Notice {
    const { type, style, message, actions = [] } = content;
    const isBanner = type === 'banner';
    const id = randomUuid();
    // A notice disappears when its call succeeds at the next attempt. If another control has caused the same message, the
    // notice must stay until that control's error is corrected, too, so it remembers no call.
    const correctableCall = this.hasOtherControlSameMessage(message, call) ? undefined : call;
    return {
      ...(isBanner ? bannerFormat(content) : snackbarFormat(content)),
      id,
      message,
      buttons: createButtons(actions, isBanner, run, () => this.removeNotice({ id })),
      content,
      call: correctableCall,
      isImportant: style === 'error' || style === 'warning',
      readingTimeMs: estimateReadingTimeMs(message),
    };
  }

  /**
   * Whether another control has caused a notice with the same text. For example, the amounts of two products can be
   * refused with the same error. The notice must then stay when only one amount is corrected.
   */
  private hasOtherControlSameMessage(message: string, call: ActionCall | undefined): boolean {
    return this.notices.some((other) => other.message === message && other.call?.control !== call?.control);
  }

  /**
   * Adds a notice. The first notice of a response replaces the notices of earlier responses, except for errors and
   * warnings that the shopper hasn't had time to read. A notice with the same text is always replaced.
   */
  private addNotice(notice: Notice): void {
    const isFirstOfResponse = !this.isAddingNotices;
    const keptNotices = isFirstOfResponse ? this.unreadImportant : this.notices;
    const others = keptNotices.filter(({ message }) => message !== notice.message);
    // A success message is shown before the errors of earlier responses. A shopper who doesn't see that the shop has
    // received the order may place it again.
    const isShownFirst = isFirstOfResponse && !notice.isImportant;
    if (isFirstOfResponse) this.setAddingNoticesUntilNextMicrotask();
    this.setNoticesAndMarkFirstAsSeen(isShownFirst ? [notice, ...others] : [...others, notice]);
  }

  /**
   * Sets `isAddingNotices` until the next microtask. The notices of one response are all added synchronously, so a
   * notice that is added later belongs to another response.
   */
  private setAddingNoticesUntilNextMicrotask(): void {
    this.isAddingNotices = true;
    queueMicrotask(() => {
      this.isAddingNotices = false;
    });
  }

  /** Postpones all messages until `step` has ended, because the shopper is about to see another page. */
  async postponeDuring(step: () => Promise<unknown>): Promise<void> {
    this.postponed = [];
    try {
      await step();
    } finally {
      const { postponed } = this;
      this.postponed = undefined;
      for (const [content, options] of postponed) this.showOrPostpone(content, options);
    }
  }

  removeNotice({ id }: Pick<Notice, 'id'>): void {
    this.setNoticesAndMarkFirstAsSeen(this.notices.filter((notice) => notice.id !== id));
  }

  removeAllNotices(): void {
    this.setNoticesAndMarkFirstAsSeen([]);
  }

  /** Called when a notice was shown long enough to be read. The next notice follows, if there is one. */
  markReadAndShowNextIfAny(notice: Notice): void {
    if (notice !== this.current()) return;
    this.isFirstRead = true;
    if (this.notices.length > 1) this.removeNotice(notice);
  }

  /**
   * Removes the notice if the shopper has had enough time to read it. Called when the shopper moves on to something
   * else.
   */
  hideCurrentIfRead(): void {
    const notice = this.current();
    if (notice && this.isFirstRead) this.removeNotice(notice);
  }

  /**
   * Removes the errors that the successful call `success` has corrected. For example, the error "invalid voucher"
   * disappears when the same control sends a valid voucher. An error stays if the shopper made the successful call
   * before the error appeared.
   */
  removeErrorsCorrectedBy(success: ActionCall): void {
    this.setNoticesAndMarkFirstAsSeen(this.notices.filter((notice) => !isCorrected(notice, success)));
  }

  /**
   * Removes the messages that say that the phone is offline, except important ones that the shopper hasn't had time to
   * read. Called when the network is back, or when the page itself shows such a message.
   */
  hideOfflineNoticesUnlessUnread(): void {
    const offlineTexts = [appText('offlineMessageTitle'), appText('offlineMessageDescription')];
    const { unreadImportant } = this;
    this.setNoticesAndMarkFirstAsSeen(
      this.notices.filter((notice) => unreadImportant.includes(notice) || !offlineTexts.includes(notice.message)),
    );
  }

  /** Errors and warnings that the shopper hasn't had enough time to read yet. */
  get unreadImportant(): readonly Notice[] {
    return this.notices.filter((notice, index) => notice.isImportant && !(index === 0 && this.isFirstRead));
  }

  /**
   * Opens a dialog. If another dialog is open, this one waits until it closes. If both have the same content, only one
   * is shown.
   */
  private async openDialogAfterCurrentUnlessSame(
    question: MessageContent,
    run: MessageDependencies['run'],
  ): Promise<void> {
    const { navigation } = this.dependencies;
    const { MessageDialog } = await import('./MessageDialog');
    while (navigation.stack.at(-1)?.id === this.dialog.id) {
      if (deepEqual(question, this.dialog.question)) return;
      await waitForChange(navigation);
    }
    const id = randomUuid();
    this.dialog = { id, question };
    const view = (layer: Layer) => createElement(MessageDialog, createDialogProps(question, run, layer));
    navigation.openOverlay({ id, modal: true, view });
  }

  /**
   * Replaces all notices. The first notice is shown immediately, so this also records when the shopper first saw it.
   */
  private setNoticesAndMarkFirstAsSeen(notices: readonly Notice[]): void {
    if (notices[0] !== this.current()) this.isFirstRead = false;
    this.notices = notices;
    const [first] = notices;
    if (first) first.seenAt ??= currentLogicalTime();
    this.listeners.notify();
  }
}

/**
 * Returns the properties of a dialog. The first action belongs to the secondary button, and the second action to the
 * highlighted primary button. Without a second action, the primary button only closes the dialog.
 */
function createDialogProps(
  { title = '', message, actions = [] }: MessageContent,
  run: MessageDependencies['run'],
  layer: Layer,
) {
  const [first, second] = actions.filter(({ label }) => label !== '');
  const press = (action: ButtonItem) => () => {
    layer.close();
    run(action);
  };
  return {
    title,
    description: message,
    primaryButtonLabel: second?.label ?? appText('dismiss').toUpperCase(),
    primaryButtonOnPressed: second ? press(second) : layer.close,
    secondaryButtonLabel: first?.label,
    secondaryButtonOnPressed: first && press(first),
    layer,
  };
}

/**
 * Whether the shopper has seen this error and then used the same control again with success, so that the error is
 * obsolete.
 */
function isCorrected({ content, call, seenAt }: Notice, { control, role, edit }: ActionCall): boolean {
  const isSameControl = control !== undefined && control === call?.control && role === call.role;
  const isSeen = edit !== undefined && seenAt !== undefined && edit.createdAt > seenAt;
  return content.style === 'error' && isSameControl && isSeen;
}

type NoticeFormat = Pick<Notice, 'status' | 'maxLines' | 'lifetimeMs'>;

function bannerFormat({ style, message, maxLines = 4, durationInSeconds }: MessageContent): NoticeFormat {
  const status = statuses.find((name) => name === style) ?? 'info';
  const defaultMs = Math.max(8000, estimateReadingTimeMs(message));
  return { status, maxLines, lifetimeMs: lifetimeOrDefaultMs(durationInSeconds, defaultMs) };
}

function snackbarFormat({ message, waitForSeconds }: MessageContent): NoticeFormat {
  const lifetimeMs = lifetimeOrDefaultMs(waitForSeconds, estimateReadingTimeMs(message));
  return { status: 'userTriggeredStatus', maxLines: 4, lifetimeMs };
}

function estimateReadingTimeMs(message: string): number {
  return Math.max(2000, 1000 + 50 * message.length);
}

function lifetimeOrDefaultMs(seconds: number | undefined, defaultMs: number): number {
  return seconds === undefined ? defaultMs : Math.max(1, seconds) * 1000;
}

/** How long a notice stays after one of its buttons was pressed. */
const hideDelayMs = 300;

/** Creates the buttons of a notice: up to two for a banner, one for a snackbar. Only the first tap has an effect. */
function createButtons(
  actions: readonly ButtonItem[],
  isBanner: boolean,
  run: MessageDependencies['run'],
  hide: () => void,
): readonly MessageButton[] {
  let isPressed = false;
  const press = (action: ButtonItem) => {
    if (isPressed) return;
    isPressed = true;
    run(action);
    setTimeout(hide, hideDelayMs);
  };
  return actions
    .filter(({ label }) => label !== '')
    .slice(0, isBanner ? 2 : 1)
    .map((action) => ({
      label: isBanner ? action.label : action.label.toUpperCase(),
      press: () => press(action),
    }));
}
