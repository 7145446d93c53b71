import type { ComponentProps, ReactNode } from 'react';
import { cssClass } from '../../design/cssClass';
import { InputTextLabelStyle } from '../../design/styles/inputs';
import { useStyle } from '../../design/ThemeScope';
import { textStyleOfPart } from '../../design/textStyleOfPart';
import type { ColorToken, SpaceToken } from '../../design/tokens';
import { copyWith } from '../../records/record';
import { Icon, type IconProps } from '../pictures/Icon';
import { Text } from '../text/Text';
import css from './FieldFrame.module.css';

type TextStyle = Pick<
  ComponentProps<typeof Text>,
  'color' | 'fontFamily' | 'fontSize' | 'fontWeight' | 'lineHeight' | 'styleOverrides'
>;

/** Styles for the texts above a control. They replace the styles of the theme. */
export interface FieldTextStyles {
  readonly label?: TextStyle | undefined;
  readonly optional?: TextStyle | undefined;
  readonly hint?: TextStyle | undefined;
  readonly error?: TextStyle | undefined;
  /** The colour of the error message. The label has this colour, too, while there is an error. */
  readonly errorColor?: ColorToken | undefined;
  readonly errorIcon?: IconProps | undefined;
  /** The space between the icon and the error message. */
  readonly iconGap?: SpaceToken | undefined;
  /** The space between the texts and the control. */
  readonly gap?: SpaceToken | number | undefined;
}

interface FieldTexts {
  readonly label?: string | undefined;
  /** A help text below the label. */
  readonly hint?: string | undefined;
  /** An error message about the value. */
  readonly error?: string | undefined;
}

interface FieldFrameProps extends FieldTexts {
  /**
   * The id of the control, from `useId`. The control also needs the attributes from `controlAttributes(id, texts)`.
   */
  readonly id: string;
  /** A text in brackets after the label, such as "optional". */
  readonly optionalText?: string | undefined;
  readonly textStyles?: FieldTextStyles | undefined;
  readonly className?: string | undefined;
  readonly testId?: string | undefined;
  /** The test id of the element that wraps the label and the other texts above the control. */
  readonly labelTestId?: string | undefined;
  readonly children: ReactNode;
}

/** A form control with its label, help text and error message. */
export function FieldFrame({
  id,
  label,
  hint,
  error,
  textStyles = {},
  children,
  ...props
}: FieldFrameProps): ReactNode {
  const style = useStyle(InputTextLabelStyle);
  const errorColor = textStyles.errorColor ?? style.errorTextColor;
  const errorColorProps = error ? { color: errorColor } : undefined;
  return (
    <div className={`${css.frame} ${props.className ?? ''}`} data-testid={props.testId}>
      <div data-testid={props.labelTestId}>
        {label && (
          <label id={`${id}-label`} htmlFor={id}>
            <Text
              className={css.word}
              {...copyWith<TextStyle>(textStyleOfPart(style, 'label'), textStyles.label)}
              {...errorColorProps}
            >
              {label}
            </Text>
            {props.optionalText !== undefined && ' '}
            {props.optionalText !== undefined && (
              <Text
                className={css.word}
                {...copyWith<TextStyle>(textStyleOfPart(style, 'optionalText'), textStyles.optional)}
                {...errorColorProps}
              >
                {`(${props.optionalText})`}
              </Text>
            )}
          </label>
        )}
        {hint && (
          <div id={`${id}-hint`}>
            <Text {...copyWith<TextStyle>(textStyleOfPart(style, 'hintText'), textStyles.hint)}>{hint}</Text>
          </div>
        )}
        {/* This element always exists, because screen readers only announce texts that are added to an existing one. */}
        <div id={`${id}-error`} aria-live="polite">
          {error && (
            <div className={`${css.error} ${cssClass({ gap: textStyles.iconGap ?? style.iconRightMargin })}`}>
              <Icon
                {...copyWith<IconProps>(
                  {
                    name: style.errorIconName,
                    family: style.errorIconFontFamily,
                    size: style.errorIconSize,
                    color: errorColor,
                  },
                  textStyles.errorIcon,
                )}
              />
              <Text
                {...copyWith<TextStyle>(textStyleOfPart(style, 'errorText'), textStyles.error)}
                {...errorColorProps}
              >
                {error}
              </Text>
            </div>
          )}
        </div>
      </div>
      {(label || hint || error) && <div className={cssClass({ height: textStyles.gap ?? 'qx-space-1' })} />}
      {children}
    </div>
  );
}

/**
 * Returns the attributes that link a control to the hint and the error message of its `FieldFrame`, for screen readers.
 * Example: `<input {...controlAttributes(id, texts)} />`. A `<label>` can't label a group of controls, so a group also
 * needs `aria-labelledby={`${id}-label`}`.
 */
export function controlAttributes(id: string, { hint, error }: FieldTexts) {
  const texts = [error && `${id}-error`, hint && `${id}-hint`].filter(Boolean).join(' ');
  return { id, 'aria-describedby': texts || undefined, 'aria-invalid': Boolean(error) || undefined };
}
