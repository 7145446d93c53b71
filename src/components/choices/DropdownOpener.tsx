/*
 * Renders the pressable field that stands for a dropdown while its list is closed. Everything
 * variable arrives through props, so the caller owns the selection, the error and the opening of
 * the list. Sizes and colours are settled first, taking the document's override where there is one
 * and the theme otherwise. They then flow into a FieldFrame, which gets label and error, and into
 * the UnstyledButton inside it, which holds prefix icon, text and arrow.
 */
import { type ReactNode, type RefObject, useId } from 'react';
import { cssClass } from '../../design/cssClass';
import { DropdownButtonStyle } from '../../design/styles/choices';
import { useStyle } from '../../design/ThemeScope';
import { partName } from '../../engine/nodes/partName';
import type { Props } from '../../engine/nodes/resolveProperties';
import { UnstyledButton } from '../buttons/UnstyledButton';
import { controlAttributes, FieldFrame } from '../fields/FieldFrame';
import { Icon, iconPropsFromDocument } from '../pictures/Icon';
import { Text } from '../text/Text';
import css from './DropdownOpener.module.css';
import type { SingleSelectionDropdownDefinition } from './definitions';

/**
 * Taking the types from the definition keeps this component in step with the document format: a
 * property renamed there fails to compile here.
 */
type DocumentProps = Pick<
  Props<typeof SingleSelectionDropdownDefinition>,
  'buttonPrefixIcon' | 'formVariant' | 'label' | 'size' | 'styleOverrides' | 'width' | 'testId'
>;

/**
 * The error and the enabled state are required here, so a caller can't forget to decide on them.
 */
interface DropdownOpenerProps extends DocumentProps {
  /** The error message. If it is an empty text, only the border shows that there is an error. */
  readonly error: string | undefined;
  /** Whether there is more than one option. If there is only one, the button has no arrow. */
  readonly hasChoice: boolean;
  /**
   * Passed on to the inner button; the surrounding frame doesn't receive it.
   */
  readonly buttonRef: RefObject<HTMLButtonElement | null>;
  readonly enabled: boolean;
  /** Opens the list of options. Undefined if there is only one option. */
  readonly onPress: (() => void) | undefined;
  /** The labels of the selected options, or the placeholder. */
  readonly children: string | undefined;
}

/** The button of a dropdown. It shows the selected options, and a tap on it opens the list of all options. */
export function DropdownOpener(props: DropdownOpenerProps): ReactNode {
  // A missing `size` is treated as "medium", which matters below because the size becomes part of
  // a property name. Missing overrides become an empty object, so each lookup simply falls through
  // to the theme.
  const { size = 'medium', formVariant, styleOverrides: overrides = {}, error, onPress, testId } = props;
  const style = useStyle(DropdownButtonStyle);
  // Joins frame, button and label for screen readers. With a label, `aria-labelledby` names
  // `${id}-label` first and then the button's own id, so the label comes before the selected text.
  const id = useId();
  // The label belongs to the form variant. In the other variant it is dropped here, which also
  // removes the `aria-labelledby` below.
  const label = formVariant ? props.label : undefined;
  // Covers the button's content only: the label in the frame keeps the enabled colour even when
  // the button is disabled.
  const textColor = props.enabled
    ? (overrides.enabledColor ?? style.enabledColor)
    : (overrides.disabledColor ?? style.disabledColor);
  // Used twice: for the border of the button and, through the frame, for the error message.
  const errorColor = overrides.errorColor ?? style.errorColor;
  // The corner radius has separate overrides for the two variants, so `buttonBorderRadius` has no
  // effect on a form variant. The line colour is chosen in the order own `borderColor`, error
  // colour, theme border. With the error "" and no own `borderColor`, the border gets the error
  // colour, because only undefined means "no error".
  const faceClass = cssClass({
    minHeight: overrides[`${size}ButtonHeight`] ?? style[`${size}ButtonHeight`],
    paddingInlineStart: overrides.textLeftPadding ?? style.textLeftPadding,
    borderRadius: formVariant
      ? (overrides.formVariantBorderRadius ?? style.formVariantBorderRadius)
      : (overrides.buttonBorderRadius ?? style.buttonBorderRadius),
    background: overrides.fillColor ?? style.fillColor,
    color: textColor,
    '--line': overrides.borderWidth ?? style.borderWidth,
    '--line-color': overrides.borderColor ?? (error !== undefined ? errorColor : style.borderColor),
  });
  // The press handler is withheld while the button is disabled. `error !== undefined || undefined`
  // gives true or undefined, so React omits the attribute when there is no error. Only "small" has
  // its own theme font size; "medium" and other sizes share `textFontSize`.
  return (
    <FieldFrame
      id={id}
      label={label}
      error={error}
      textStyles={{
        label: {
          fontFamily: style.fontFamily,
          fontWeight: style.fontweight,
          color: overrides.enabledColor ?? style.enabledColor,
          fontSize: style.labelFontSize,
          lineHeight: style.labelLineHeight,
          styleOverrides: {
            fontFamily: overrides.fontFamily,
            fontSize: overrides.labelFontSize,
            lineHeight: overrides.labelLineHeigh,
          },
        },
        errorColor,
        gap: overrides.labelPaddingBottom ?? style.labelPaddingBottom,
      }}
      className={cssClass({ width: props.width })}
      testId={testId}
      labelTestId={partName(testId, 'label')}
    >
      <UnstyledButton
        className={`${css.button} ${faceClass}`}
        ref={props.buttonRef}
        onPress={props.enabled ? onPress : undefined}
        {...controlAttributes(id, { error })}
        aria-invalid={error !== undefined || undefined}
        aria-haspopup="dialog"
        aria-labelledby={label ? `${id}-label ${id}` : undefined}
        testId={partName(testId, 'text_form_field')}
      >
        {props.buttonPrefixIcon && <Icon {...iconPropsFromDocument(props.buttonPrefixIcon)} size="large" />}
        <Text
          className={css.text}
          maxLines={1}
          textOverflow="ellipsis"
          color="inherit"
          fontFamily={style.fontFamily}
          fontWeight={overrides.fontWeight ?? style.fontweight}
          fontSize={size === 'small' ? style.textFontSizeSmall : style.textFontSize}
          styleOverrides={{ fontFamily: overrides.fontFamily, fontSize: overrides.textFontSize }}
        >
          {props.children}
        </Text>
        {props.hasChoice && (
          <Icon
            {...(overrides.suffixIcon
              ? iconPropsFromDocument(overrides.suffixIcon)
              : { name: style.suffixIcon, family: overrides.iconFontFamily ?? style.iconFontFamily })}
            size="medium"
            color={undefined}
            testId={partName(testId, 'icon')}
          />
        )}
      </UnstyledButton>
    </FieldFrame>
  );
}
