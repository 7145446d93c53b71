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
import { ariaAttributes } from '../ariaRole';
import { noAutofillFormId } from '../noAutofillFormId';
import { controlSelector } from './controlSelector';
import css from './UnstyledButton.module.css';
import { useCodeLoadingAfterPress } from './useCodeLoading';

interface UnstyledButtonProps extends Omit<HTMLAttributes<HTMLElement>, 'onClick' | 'onPointerDown'> {
  /** Called when the button is pressed by a tap, Enter or the space bar. Without `onPress`, the button is disabled. */
  readonly onPress?: (() => void) | undefined;
  readonly disabled?: boolean | undefined;
  /** Whether an action is running. The button then ignores presses, but keeps its appearance and the focus. */
  readonly busy?: boolean | undefined;
  /** The text for screen readers. Default: the content of the button. */
  readonly label?: string | undefined;
  readonly ref?: Ref<HTMLButtonElement> | undefined;
  readonly testId?: string | undefined;
}

/**
 * A button without colours or borders of its own, for text and icons. Its tap area is at least 48 × 48 pixels. If the
 * content itself contains buttons, use `PressArea` instead.
 */
export function UnstyledButton(props: UnstyledButtonProps): ReactNode {
  const { onPress, disabled = !onPress, busy = false, label, testId, className = '', ...rest } = props;
  const { isCodeLoading, onPointerDown, runPress } = usePressHandler(onPress, disabled || busy);
  const disabledAfterBlur = useDisabledAfterBlur(disabled);
  const isBusy = busy || isCodeLoading;
  const ignoresPresses = disabled || isBusy;
  return (
    <button
      {...rest}
      {...disabledAfterBlur}
      type="button"
      // Without a form, browsers would check the button for autofill on every keystroke, which makes typing slow.
      form={noAutofillFormId}
      className={`${css.pressable} ${className}`}
      aria-disabled={ignoresPresses || undefined}
      aria-busy={isBusy || undefined}
      data-waiting={isCodeLoading || undefined}
      aria-label={label}
      data-testid={testId}
      onPointerDown={onPointerDown}
      onClick={ignoresPresses ? undefined : runPress}
    />
  );
}

/**
 * Returns attributes that disable a button only after it has lost the focus. Browsers take the focus away from a button
 * that becomes disabled, so keyboard users would lose their place when a "minus" button reaches the lowest amount.
 */
function useDisabledAfterBlur(isDisabled: boolean) {
  const [hasFocus, setFocus] = useState(false);
  return { disabled: isDisabled && !hasFocus, onFocus: () => setFocus(true), onBlur: () => setFocus(false) };
}

interface PressAreaProps extends Omit<HTMLAttributes<HTMLElement>, 'onClick' | 'onPointerDown'> {
  /**
   * Called when the area is pressed, but not when a button or another control inside the area is pressed. Without
   * `onPress`, the area is a plain `<div>`.
   */
  readonly onPress?: (() => void) | undefined;
  readonly label?: string | undefined;
  /** Whether the area shows the selected item, such as the selected row of a list. */
  readonly current?: boolean | undefined;
  /** Whether the content that this area toggles is open. Undefined if the area toggles nothing. */
  readonly expanded?: boolean | undefined;
  readonly testId?: string | undefined;
  /** The test id of the invisible button that keyboards and screen readers use. */
  readonly buttonTestId?: string | undefined;
}

/** A pressable box, such as a card or a list row, whose content can contain buttons and fields. */
export function PressArea(props: PressAreaProps): ReactNode {
  const { onPress, label, current, expanded, testId, buttonTestId, className = '', children, ...rest } = props;
  const keyboardButton = useRef<HTMLButtonElement>(null);
  const { isCodeLoading, onPointerDown, runPress } = usePressHandler(onPress);
  const isNamedByContent = onPress !== undefined && label === undefined;
  useEffect(() => {
    if (isNamedByContent && keyboardButton.current) return keepLabeledByContent(keyboardButton.current);
  }, [isNamedByContent]);
  if (!onPress) {
    return (
      <div {...rest} {...ariaAttributes(label)} className={className} data-testid={testId}>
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
      data-waiting={isCodeLoading || undefined}
      onPointerDown={onPointerDown}
      onClick={(event) => {
        if (isOnInnerControl(event)) return;
        // If the area is inside a `<label>`, keep the browser from also pressing the control that belongs to the label.
        event.preventDefault();
        if (!isCodeLoading) runPress(event);
      }}
    >
      <button
        ref={keyboardButton}
        type="button"
        form={noAutofillFormId}
        className={css.keyboardButton}
        aria-label={label}
        aria-current={current || undefined}
        aria-expanded={expanded}
        aria-busy={isCodeLoading || undefined}
        data-testid={buttonTestId}
      />
      {children}
    </div>
  );
}

/**
 * Returns handlers that run the action that the button had when the finger touched it. A response can change the button
 * before the finger is lifted: shoppers could then place an order for a total that they haven't seen.
 */
function usePressHandler(onPress: (() => void) | undefined, ignoresPresses = false) {
  const [isCodeLoading, press] = useCodeLoadingAfterPress(onPress);
  const touchStart = useRef<{ readonly press: typeof press; readonly timeStamp: number }>(undefined);
  return {
    isCodeLoading,
    onPointerDown({ timeStamp }: PointerEvent) {
      // If a response enables the button before the finger is lifted, the tap still does nothing.
      touchStart.current = { press: onPress && ignoresPresses ? () => {} : press, timeStamp };
    },
    runPress({ timeStamp }: MouseEvent) {
      const start = touchStart.current;
      // Forget this touch, because the next press may come from the keyboard, which sends no "pointerdown" event.
      touchStart.current = undefined;
      const isSameTap = start !== undefined && timeStamp - start.timeStamp < maxTapMs;
      const pressAtStart = isSameTap ? start.press : undefined;
      // If the button had no action when it was touched, run the action that it has now.
      (pressAtStart ?? press)?.();
    },
  };
}

/** Whether a button, link or field inside the area was pressed, not the area itself. */
function isOnInnerControl({ target, currentTarget }: MouseEvent): boolean {
  return (target as Element).closest(controlSelector) !== currentTarget;
}

/**
 * Uses the text of an area as the accessible name of the area's button, and hides the text itself from screen readers,
 * so that they don't read the text twice. Returns a function that removes the name and shows the text again.
 */
function keepLabeledByContent(button: HTMLElement): () => void {
  const area = button.parentElement as Element;
  /**
   * The parts that this function itself has hidden. Only these parts are shown again later: parts that were hidden
   * before stay hidden.
   */
  const hiddenParts = new Set<Element>();
  const hide = (part: Element) => {
    part.setAttribute('aria-hidden', 'true');
    hiddenParts.add(part);
  };
  const showAgain = (part: Element) => {
    part.removeAttribute('aria-hidden');
    hiddenParts.delete(part);
  };
  const updateName = () => {
    const parts = findPartsWithoutControls(area);
    button.setAttribute('aria-labelledby', parts.map(ensureId).join(' '));
    for (const part of hiddenParts) if (!parts.includes(part)) showAgain(part);
    for (const part of parts) if (!part.hasAttribute('aria-hidden')) hide(part);
  };
  updateName();
  const observer = new MutationObserver(updateName);
  observer.observe(area, { childList: true, subtree: true });
  return () => {
    observer.disconnect();
    button.removeAttribute('aria-labelledby');
    hiddenParts.forEach(showAgain);
  };
}

/**
 * Returns the outermost elements of an area that contain no controls. Their texts become the accessible name of the
 * area's button. Crossed-out prices (role "deletion") are left out, because a name can't convey that a price is crossed
 * out.
 */
function findPartsWithoutControls(area: Element): Element[] {
  const excluded = `${controlSelector}, .${css.keyboardButton}, [tabindex], [role=deletion]`;
  return [...area.children].flatMap((child) => {
    if (child.matches(excluded)) return [];
    return child.querySelector(excluded) ? findPartsWithoutControls(child) : [child];
  });
}

let idCount = 0;

function ensureId(element: Element): string {
  element.id ||= `named-${idCount++}`;
  return element.id;
}
