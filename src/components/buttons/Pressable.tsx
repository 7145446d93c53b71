import {
  type HTMLAttributes,
  type MouseEvent,
  type PointerEvent,
  type ReactNode,
  type Ref,
  useEffect,
  useRef,
  useState,
} from 'react';
import { maxTapMs } from '../../platform/timeLimits';
import { ariaRoleIfLabeled } from '../ariaRole';
import { noAutofillFormId } from '../noAutofillFormId';
import { controlSelector } from './controlSelector';
import css from './Pressable.module.css';
import { useCodeLoadingAfterPress } from './useCodeLoadingAfterPress';

interface PressableProps extends Omit<HTMLAttributes<HTMLElement>, 'onClick' | 'onPointerDown'> {
  /** What a tap, Enter or the space bar does. Without it the button is disabled. */
  readonly onPress?: (() => void) | undefined;
  readonly disabled?: boolean | undefined;
  /** Something is under way: the button takes no press, but keeps its look and the focus. */
  readonly busy?: boolean | undefined;
  /** What screen readers say in place of the content. */
  readonly label?: string | undefined;
  readonly ref?: Ref<HTMLButtonElement> | undefined;
  readonly testId?: string | undefined;
}

/**
 * A button without a look of its own, around texts and icons. Its hit area is at least 48 px wide and high.
 * What may hold buttons itself goes into a `PressArea`.
 */
export function Pressable(props: PressableProps): ReactNode {
  const { onPress, disabled = !onPress, busy = false, label, testId, className = '', ...rest } = props;
  const [isWaiting, press] = useCodeLoadingAfterPress(onPress);
  const { onPointerDown, runPressAsSeen } = usePressAsSeenOnTouch(press);
  const isBusy = busy || isWaiting;
  const takesPress = !disabled && !isBusy;
  // A browser would take the focus from a minus that has just reached the end.
  const [hasFocus, setFocus] = useState(false);
  return (
    <button
      {...rest}
      type="button"
      form={noAutofillFormId}
      className={`${css.pressable} ${className}`}
      disabled={disabled && !hasFocus}
      aria-disabled={!takesPress || undefined}
      aria-busy={isBusy || undefined}
      data-waiting={isWaiting || undefined}
      aria-label={label}
      data-testid={testId}
      onFocus={() => setFocus(true)}
      onBlur={() => setFocus(false)}
      onPointerDown={onPointerDown}
      onClick={(event) => {
        if (takesPress) runPressAsSeen(event);
      }}
    />
  );
}

interface PressAreaProps extends Omit<HTMLAttributes<HTMLElement>, 'onClick' | 'onPointerDown'> {
  /** What a press on anything inside does that takes no press itself. Without it the area is a plain box. */
  readonly onPress?: (() => void) | undefined;
  readonly label?: string | undefined;
  /** It stands for what is chosen at the moment. */
  readonly current?: boolean | undefined;
  /** Whether what a press shows is open. */
  readonly expanded?: boolean | undefined;
  readonly testId?: string | undefined;
  /** The name of the button that keyboards and screen readers press. */
  readonly buttonTestId?: string | undefined;
}

/** A box that can be pressed, around content that may hold buttons and fields itself: a card, a row of a list. */
export function PressArea(props: PressAreaProps): ReactNode {
  const { onPress, label, current, expanded, testId, buttonTestId, className = '', children, ...rest } = props;
  const cover = useRef<HTMLButtonElement>(null);
  const [isWaiting, press] = useCodeLoadingAfterPress(onPress);
  const { onPointerDown, runPressAsSeen } = usePressAsSeenOnTouch(press);
  const isNamedByParts = onPress !== undefined && label === undefined;
  useEffect(
    () => (isNamedByParts && cover.current ? keepLabeledByContent(cover.current) : undefined),
    [isNamedByParts],
  );
  if (!onPress) {
    return (
      <div {...rest} {...ariaRoleIfLabeled(label)} className={className} data-testid={testId}>
        {children}
      </div>
    );
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: keyboards and screen readers use the button inside
    // biome-ignore lint/a11y/useKeyWithClickEvents: keyboards and screen readers use the button inside
    <div
      {...rest}
      className={`${css.area} ${className}`}
      data-testid={testId}
      data-waiting={isWaiting || undefined}
      onPointerDown={onPointerDown}
      onClick={(event) => {
        if (!isOutsideInnerControls(event)) return;
        // An option around it would be chosen as well.
        event.preventDefault();
        if (!isWaiting) runPressAsSeen(event);
      }}
    >
      <button
        ref={cover}
        type="button"
        form={noAutofillFormId}
        className={css.keyboardButton}
        aria-label={label}
        aria-current={current || undefined}
        aria-expanded={expanded}
        aria-busy={isWaiting || undefined}
        data-testid={buttonTestId}
      />
      {children}
    </div>
  );
}

/**
 * A finger presses what its shopper has seen when it came down. Should an answer bring another total just then, nobody
 * orders for that.
 */
function usePressAsSeenOnTouch(press: (() => void) | undefined) {
  const seen = useRef<{ readonly press: typeof press; readonly at: number }>(undefined);
  return {
    onPointerDown({ timeStamp: at }: PointerEvent) {
      seen.current = { press, at };
    },
    runPressAsSeen({ timeStamp }: MouseEvent) {
      const last = seen.current;
      // Keys may press it next.
      seen.current = undefined;
      const before = last && timeStamp - last.at < maxTapMs ? last.press : undefined;
      (before ?? press)?.();
    },
  };
}

/** A press belongs to the innermost thing around the finger that takes one. */
function isOutsideInnerControls({ target, currentTarget }: MouseEvent): boolean {
  return (target as Element).closest(controlSelector) === currentTarget;
}

/** The button of an area is called by what is in that, which isn't read once more then. */
function keepLabeledByContent(button: HTMLElement): () => void {
  const area = button.parentElement as Element;
  let hidden: readonly Element[] = [];
  const name = () => {
    const parts = findPartsWithoutControls(area);
    button.setAttribute('aria-labelledby', parts.map(getOrCreateId).join(' '));
    for (const part of hidden) if (!parts.includes(part)) part.removeAttribute('aria-hidden');
    hidden = parts.filter((part) => hidden.includes(part) || !part.hasAttribute('aria-hidden'));
    for (const part of hidden) part.setAttribute('aria-hidden', 'true');
  };
  name();
  const observer = new MutationObserver(name);
  observer.observe(area, { childList: true, subtree: true });
  return () => {
    observer.disconnect();
    button.removeAttribute('aria-labelledby');
    for (const part of hidden) part.removeAttribute('aria-hidden');
  };
}

/**
 * The largest parts of an area without a control in them: its name is theirs, and not that of a button inside. Within a name
 * nobody would hear which of two prices no longer holds, so that one is read by itself.
 */
function findPartsWithoutControls(area: Element): Element[] {
  const others = `${controlSelector}, .${css.keyboardButton}, [tabindex], [role=deletion]`;
  return [...area.children].flatMap((child) => {
    if (child.matches(others)) return [];
    return child.querySelector(others) ? findPartsWithoutControls(child) : [child];
  });
}

let createdIds = 0;

function getOrCreateId(element: Element): string {
  element.id ||= `named-${createdIds++}`;
  return element.id;
}
