import { type ReactNode, type RefObject, useEffect, useLayoutEffect, useRef, useSyncExternalStore } from 'react';
import { AlertMessage } from '../../components/overlays/AlertMessage';
import { SwipeToDismiss } from '../../components/overlays/SwipeToDismiss';
import { AlertsStyle } from '../../design/styles/pages';
import { useStyle } from '../../design/ThemeScope';
import { runWhenVisible } from '../../platform/runWhenVisible';
import { movePanelsBelow, rememberLayoutForLateTaps } from './headroom';
import type { Messages, Notice } from './messages';
import css from './Notices.module.css';

interface Props {
  readonly messages: Messages;
  /**
   * Whether a dialog, tray or menu is open. The notice then appears at the top of the screen, so that it doesn't cover
   * the open panel.
   */
  readonly overPanel?: boolean;
}

/**
 * The area in which notices appear. It always exists, because screen readers only announce changes in an existing live
 * region.
 */
export function Notices({ messages, overPanel = false }: Props): ReactNode {
  const notice = useSyncExternalStore(messages.subscribe, messages.current);
  const isTypingBelow = useSyncExternalStore(subscribeToFocus, () => notice !== undefined && isTypingInLowerHalf());
  return (
    <div className={`${css.place} ${overPanel || isTypingBelow ? css.above : ''}`} role="status">
      {notice && <NoticeView key={notice.id} notice={notice} overPanel={overPanel} messages={messages} />}
    </div>
  );
}

interface ShownProps extends Required<Props> {
  readonly notice: Notice;
}

/** A notice. It disappears after some time, or when the shopper taps or swipes it. */
function NoticeView({ notice, messages, overPanel }: ShownProps): ReactNode {
  const { status, message, maxLines, buttons } = notice;
  const { dismissDirection } = useStyle(AlertsStyle);
  const box = useRef<HTMLDivElement>(null);
  const hide = () => messages.removeNotice(notice);
  useNoticeTimers(notice, messages);
  useHeadroom(box, overPanel);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a tap is a shortcut, and the notice also disappears by itself
    // biome-ignore lint/a11y/useKeyWithClickEvents: see above
    <div
      ref={box}
      className={css.notice}
      onClick={({ target }) => !(target as Element).closest('button') && hide()}
      data-message
    >
      <SwipeToDismiss direction={dismissDirection} onEnd={(isGone) => isGone && hide()}>
        <AlertMessage
          variant={status === 'userTriggeredStatus' ? 'snackbar' : 'toast'}
          alertType={status}
          message={message}
          maxLines={maxLines}
          actions={buttons.map(({ label, press }) => ({ text: label, onTap: press }))}
          testId="notice"
        />
      </SwipeToDismiss>
    </div>
  );
}

/** Tells `messages` when the shopper has had time to read the notice, and hides it at the end of its lifetime. */
function useNoticeTimers(notice: Notice, messages: Messages): void {
  const { readingTimeMs, lifetimeMs } = notice;
  useEffect(
    () => runWhenVisible(() => messages.markReadAndShowNextIfAny(notice), readingTimeMs),
    [messages, notice, readingTimeMs],
  );
  useEffect(() => runWhenVisible(() => messages.removeNotice(notice), lifetimeMs), [messages, notice, lifetimeMs]);
}

/**
 * Moves an open dialog, tray or menu down while the notice is shown, so that the notice fits above it. If the panel
 * moves just before a tap, the tap still reaches the element that was there before.
 */
function useHeadroom(notice: RefObject<HTMLElement | null>, isPanelOpen: boolean): void {
  useLayoutEffect(() => {
    rememberLayoutForLateTaps();
    const movePanelsBack = isPanelOpen && notice.current ? movePanelsBelow(notice.current) : undefined;
    return () => {
      rememberLayoutForLateTaps();
      movePanelsBack?.();
    };
  }, [notice, isPanelOpen]);
}

function subscribeToFocus(onChange: () => void): () => void {
  const events = ['focusin', 'focusout', 'scrollend', 'resize'];
  for (const event of events) addEventListener(event, onChange, { capture: true });
  return () => {
    for (const event of events) removeEventListener(event, onChange, { capture: true });
  };
}

/** Whether the shopper types into a field in the lower half of the screen, which a notice would cover. */
function isTypingInLowerHalf(): boolean {
  const field = document.querySelector(':read-write:focus')?.getBoundingClientRect();
  return field !== undefined && field.top + field.bottom > innerHeight;
}
