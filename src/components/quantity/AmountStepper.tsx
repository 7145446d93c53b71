import {
  type CSSProperties,
  type MouseEvent,
  memo,
  type ReactNode,
  useLayoutEffect,
  useRef,
  useSyncExternalStore,
} from 'react';
import { cssClass } from '../../design/cssClass';
import { QuantifierStyle } from '../../design/styles/commerce';
import { useStyle } from '../../design/ThemeScope';
import { partName } from '../../engine/nodes/partName';
import { announceToScreenReadersDebounced } from '../../platform/announceToScreenReadersDebounced';
import { appText } from '../../platform/texts/appText';
import { IconButton } from '../buttons/IconButton';
import { formatWhileTyping } from '../fields/formatWhileTyping';
import { handleEnterKey } from '../fields/keyboard';
import layout from '../layout/layout.module.css';
import { noAutofillFormId } from '../noAutofillFormId';
import css from './AmountStepper.module.css';
import { amountFormat } from './amountFormat';
import type { AmountPicker } from './amountPicker';

interface Props {
  readonly picker: AmountPicker;
  readonly size: 'small' | 'medium';
  readonly disabled?: boolean | undefined;
  readonly minusDisabled?: boolean | undefined;
  readonly plusDisabled?: boolean | undefined;
  /**
   * Functions that run on a tap on a button, instead of changing the number. A button without a function is disabled.
   */
  readonly actions?: { readonly minus?: (() => void) | undefined; readonly plus?: (() => void) | undefined };
  /** Called when the shopper leaves the number field. */
  readonly onLeave?: () => void;
  /** The label of the number field for screen readers. Default: "Quantity", in the language of the app. */
  readonly label?: string | undefined;
  readonly testId?: string | undefined;
}

/** A number field between a minus button and a plus button. */
export function AmountStepper(props: Props): ReactNode {
  const { picker, size, disabled = false, minusDisabled, plusDisabled, actions, onLeave, testId } = props;
  const style = useStyle(QuantifierStyle);
  const { amount, text, canMinus, canPlus } = useSyncExternalStore(picker.subscribe, picker.view);
  const changes = { minus: canMinus ? picker.minus : undefined, plus: canPlus ? picker.plus : undefined };
  const { minus, plus } = actions ?? changes;
  const isDisabled = disabled || !(actions || canMinus || canPlus);
  const label = props.label || appText('quantity');
  const buttonProps = { size: size === 'medium' ? style.iconSizeMedium : style.iconSizeSmall, variant: style.variant };
  /**
   * Announces the new amount: the focus stays on the button, so screen readers wouldn't read the amount by themselves.
   */
  const announceAmount = ({ target }: MouseEvent) => {
    if ((target as Element).closest('button')) announceToScreenReadersDebounced(() => picker.view().text);
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only the buttons inside are pressed
    // biome-ignore lint/a11y/useKeyWithClickEvents: only the buttons inside are pressed
    <div
      className={`${layout.wide} ${css.stepper} ${stepperClass(style, size, isDisabled)}`}
      onClick={announceAmount}
      data-testid={testId}
    >
      <StepButton
        {...buttonProps}
        icon={style.minusIcon}
        // "−" and "+" need no translation: screen readers read them in the shopper's language.
        label={`− ${label}`}
        onTap={disabled || minusDisabled ? undefined : minus}
        testId={partName(testId, 'minus')}
      />
      <NumberField
        picker={picker}
        text={text}
        amount={amount}
        disabled={isDisabled}
        onLeave={onLeave}
        label={label}
        testId={partName(testId, 'input')}
      />
      <StepButton
        {...buttonProps}
        icon={style.plusIcon}
        label={`+ ${label}`}
        onTap={disabled || plusDisabled ? undefined : plus}
        testId={partName(testId, 'plus')}
      />
    </div>
  );
}

function stepperClass(style: QuantifierStyle, size: Props['size'], isDisabled: boolean): string {
  return cssClass({
    height: size === 'medium' ? style.heightMedium : style.heightSmall,
    padding: style.padding,
    border: `${style.borderWidth} solid ${style.borderColor}`,
    borderRadius: style.borderRadius,
    background: style.backgroundColor,
    boxShadow: style.boxShadow,
    '--gap': style.leftPadding,
    color: isDisabled ? style.fontColorDisabled : style.fontColorEnabled,
    fontFamily: style.fontFamily,
    fontWeight: style.fontWeight,
    '--font-size': size === 'medium' ? style.fontSizeMedium : style.fontSizeSmall,
  });
}

interface StepButtonProps {
  readonly icon: string;
  readonly label: string;
  readonly size: QuantifierStyle['iconSizeSmall'];
  readonly variant: QuantifierStyle['variant'];
  readonly onTap: (() => void) | undefined;
  readonly testId: string | undefined;
}

/**
 * Memoized, because the number next to the button changes often, while the button itself only changes when it is
 * enabled or disabled.
 */
const StepButton = memo(function StepButton({ icon, ...props }: StepButtonProps) {
  return <IconButton {...props} icon={{ name: icon }} />;
});

interface NumberFieldProps {
  readonly picker: AmountPicker;
  readonly text: string;
  readonly amount: number;
  readonly disabled: boolean;
  readonly onLeave: (() => void) | undefined;
  readonly label: string;
  readonly testId: string | undefined;
}

function NumberField(props: NumberFieldProps): ReactNode {
  const { picker, text, amount, disabled, onLeave, label, testId } = props;
  const inputRef = useRef<HTMLInputElement>(null);
  const hasJustGotFocus = useRef(false);
  useLayoutEffect(() => {
    const input = inputRef.current as HTMLInputElement;
    const onTyped = () => {
      picker.enterText(input.value);
      setText(input, picker.view().text);
    };
    return formatWhileTyping(input, { format: () => amountFormat, onTyped });
  }, [picker]);
  useLayoutEffect(() => setText(inputRef.current, text), [text]);
  return (
    <span className={css.place} style={{ '--digits': text.length } as CSSProperties}>
      <input
        ref={inputRef}
        className={css.field}
        type="text"
        form={noAutofillFormId}
        inputMode="numeric"
        enterKeyHint="done"
        autoComplete="off"
        role="spinbutton"
        aria-label={label}
        aria-valuenow={amount}
        disabled={disabled}
        onFocus={() => {
          hasJustGotFocus.current = true;
        }}
        onClick={({ currentTarget }) => {
          // The first tap selects the whole number, to replace it. The next tap places the caret, to change a digit.
          if (hasJustGotFocus.current) currentTarget.select();
          hasJustGotFocus.current = false;
        }}
        onBlur={() => {
          picker.endTyping();
          onLeave?.();
        }}
        onKeyDown={handleEnterKey}
        data-testid={testId}
      />
    </span>
  );
}

/** Sets the text of a field, but only if it has changed. Writing the same text again would move the caret. */
function setText(field: HTMLInputElement | null, text: string): void {
  if (field && field.value !== text) field.value = text;
}
