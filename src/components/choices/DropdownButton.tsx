/*
 * Draws the closed face of a dropdown purely from its props: it keeps no state, and the caller
 * supplies the text, the error and the function that opens the list. Each look starts from the
 * theme's DropdownButtonStyle, and the overrides of the document are laid over it with `??`. The
 * outcome is a FieldFrame with label and error around one Pressable, tied together by a generated
 * id.
 */
import { type ReactNode, type RefObject, useId } from 'react';
import { cssClass } from '../../design/cssClass';
import { DropdownButtonStyle } from '../../design/styles/buttons';
import { useStyle } from '../../design/ThemeScope';
import { partName } from '../../engine/nodes/partName';
import type { Props } from '../../engine/nodes/resolveProperties';
import { Pressable } from '../buttons/Pressable';
import { FieldFrame, idAndAriaAttributes } from '../fields/FieldFrame';
import { Icon, iconPropsFromDocument } from '../pictures/Icon';
import { Text } from '../text/Text';
import css from './DropdownButton.module.css';
import type { SingleSelectionDropdownDefinition } from './definitions';

/**
 * Picked from the props of the single selection definition, so these names and types follow the
 * document format. Dropdowns with another definition must offer compatible properties to spread
 * them in here.
 */
type DocumentProps = Pick<
  Props<typeof SingleSelectionDropdownDefinition>,
  'buttonPrefixIcon' | 'formVariant' | 'label' | 'size' | 'styleOverrides' | 'width' | 'testId'
>;

interface DropdownButtonProps extends DocumentProps {
  /** The error message. An empty text only colours the border. */
  readonly error: string | undefined;
  /** Whether there is more than one option. Only then the button has an arrow. */
  readonly hasChoice: boolean;
  /**
   * Ends up on the pressable element itself, not on the frame around it, so the caller can reach
   * the button.
   */
  readonly buttonRef: RefObject<HTMLButtonElement | null>;
  readonly enabled: boolean;
  /** Opens the list of options. It is undefined if there is only one option. */
  readonly onPress: (() => void) | undefined;
  /** The labels of the selected options, or the placeholder. */
  readonly children: string | undefined;
}

/** The button of a dropdown. It shows the selected options, and a tap on it opens the list of all options. */
export function DropdownButton(props: DropdownButtonProps): ReactNode {
  // The default `{}` lets the code below read `own.…` without checks when the document has no
  // overrides.
  const { size = 'medium', formVariant, styleOverrides: own = {}, error, onPress, testId } = props;
  const style = useStyle(DropdownButtonStyle);
  // One id serves the frame, the ARIA attributes and the `${id}-label` reference, so all three
  // must get the same value.
  const id = useId();
  // Without `formVariant` a label in the document is ignored, and `aria-labelledby` is left out as
  // well.
  const label = formVariant ? props.label : undefined;
  // Set on the button as a whole; the text takes it over through `color="inherit"`.
  const color = props.enabled ? (own.enabledColor ?? style.enabledColor) : (own.disabledColor ?? style.disabledColor);
  const errorColor = own.errorColor ?? style.errorColor;
  // `size` builds the key of the height: "small" reads `smallButtonHeight`. Because of `??`, an
  // override of 0 counts and isn't replaced by the theme. For the border, an own `borderColor`
  // comes before the error colour, and the check against undefined makes an empty error text count
  // as an error.
  const face = cssClass({
    minHeight: own[`${size}ButtonHeight`] ?? style[`${size}ButtonHeight`],
    paddingInlineStart: own.textLeftPadding ?? style.textLeftPadding,
    borderRadius: formVariant
      ? (own.formVariantBorderRadius ?? style.formVariantBorderRadius)
      : (own.buttonBorderRadius ?? style.buttonBorderRadius),
    background: own.fillColor ?? style.fillColor,
    color,
    '--line': own.borderWidth ?? style.borderWidth,
    '--line-color': own.borderColor ?? (error !== undefined ? errorColor : style.borderColor),
  });
  // A disabled button gets no `onPress`, whatever the caller passed. `aria-invalid` stands after
  // the spread attributes so that it has the last word; it is true or absent, but not "false".
  return (
    <FieldFrame
      id={id}
      label={label}
      error={error}
      looks={{
        label: {
          fontFamily: style.fontFamily,
          fontWeight: style.fontweight,
          color: own.enabledColor ?? style.enabledColor,
          fontSize: style.labelFontSize,
          lineHeight: style.labelLineHeight,
          styleOverrides: { fontFamily: own.fontFamily, fontSize: own.labelFontSize, lineHeight: own.labelLineHeigh },
        },
        errorColor,
        gap: own.labelPaddingBottom ?? style.labelPaddingBottom,
      }}
      className={cssClass({ width: props.width })}
      testId={testId}
      labelTestId={partName(testId, 'label')}
    >
      <Pressable
        className={`${css.button} ${face}`}
        ref={props.buttonRef}
        onPress={props.enabled ? onPress : undefined}
        {...idAndAriaAttributes(id, { error })}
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
          fontWeight={own.fontWeight ?? style.fontweight}
          fontSize={size === 'small' ? style.textFontSizeSmall : style.textFontSize}
          styleOverrides={{ fontFamily: own.fontFamily, fontSize: own.textFontSize }}
        >
          {props.children}
        </Text>
        {props.hasChoice && (
          <Icon
            {...(own.suffixIcon
              ? iconPropsFromDocument(own.suffixIcon)
              : { name: style.suffixIcon, family: own.iconFontFamily ?? style.iconFontFamily })}
            size="medium"
            color={undefined}
            testId={partName(testId, 'icon')}
          />
        )}
      </Pressable>
    </FieldFrame>
  );
}
