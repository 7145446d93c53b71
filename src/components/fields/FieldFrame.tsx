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

/** What differs from the theme's labels. */
export interface FieldTextStyles {
  readonly label?: TextStyle | undefined;
  readonly optional?: TextStyle | undefined;
  readonly hint?: TextStyle | undefined;
  readonly error?: TextStyle | undefined;
  /** Also that of the label while something is wrong. */
  readonly errorColor?: ColorToken | undefined;
  readonly errorIcon?: IconProps | undefined;
  /** Between the icon and the error. */
  readonly iconGap?: SpaceToken | undefined;
  /** Between these texts and the control. */
  readonly gap?: SpaceToken | number | undefined;
}

interface FieldTexts {
  readonly label?: string | undefined;
  /** Helps to fill the field in. */
  readonly hint?: string | undefined;
  /** What is wrong with the value. */
  readonly error?: string | undefined;
}

interface FieldFrameProps extends FieldTexts {
  /** The control's id, from `useId`; the control itself gets `idAndAriaAttributes(id, texts)`. */
  readonly id: string;
  /** Marks the field as one that may stay empty. */
  readonly optionalText?: string | undefined;
  readonly looks?: FieldTextStyles | undefined;
  readonly className?: string | undefined;
  readonly testId?: string | undefined;
  /** The name of the texts above the control. */
  readonly labelTestId?: string | undefined;
  readonly children: ReactNode;
}

/** A control of a form with its label, what helps to fill it in and what is wrong with it. */
export function FieldFrame({ id, label, hint, error, looks = {}, children, ...props }: FieldFrameProps): ReactNode {
  const style = useStyle(InputTextLabelStyle);
  const errorColor = looks.errorColor ?? style.errorTextColor;
  const alarm = error ? { color: errorColor } : undefined;
  return (
    <div className={`${css.frame} ${props.className ?? ''}`} data-testid={props.testId}>
      <div data-testid={props.labelTestId}>
        {label && (
          <label id={`${id}-label`} htmlFor={id}>
            <Text
              className={css.word}
              {...copyWith<TextStyle>(textStyleOfPart(style, 'label'), looks.label)}
              {...alarm}
            >
              {label}
            </Text>
            {props.optionalText !== undefined && ' '}
            {props.optionalText !== undefined && (
              <Text
                className={css.word}
                {...copyWith<TextStyle>(textStyleOfPart(style, 'optionalText'), looks.optional)}
                {...alarm}
              >
                {`(${props.optionalText})`}
              </Text>
            )}
          </label>
        )}
        {hint && (
          <div id={`${id}-hint`}>
            <Text {...copyWith<TextStyle>(textStyleOfPart(style, 'hintText'), looks.hint)}>{hint}</Text>
          </div>
        )}
        {/* Always there, so that it is read out when a text comes in */}
        <div id={`${id}-error`} aria-live="polite">
          {error && (
            <div className={`${css.error} ${cssClass({ gap: looks.iconGap ?? style.iconRightMargin })}`}>
              <Icon
                {...copyWith<IconProps>(
                  {
                    name: style.errorIconName,
                    family: style.errorIconFontFamily,
                    size: style.errorIconSize,
                    color: errorColor,
                  },
                  looks.errorIcon,
                )}
              />
              <Text {...copyWith<TextStyle>(textStyleOfPart(style, 'errorText'), looks.error)} {...alarm}>
                {error}
              </Text>
            </div>
          )}
        </div>
      </div>
      {(label || hint || error) && <div className={cssClass({ height: looks.gap ?? 'qx-space-1' })} />}
      {children}
    </div>
  );
}

/**
 * Ties a control to the texts of its frame, for those who listen: `<input {...idAndAriaAttributes(id, texts)} />`. A label
 * names only inputs and buttons by itself; a group of controls also gets `aria-labelledby={`${id}-label`}`.
 */
export function idAndAriaAttributes(id: string, { hint, error }: FieldTexts) {
  const texts = [error && `${id}-error`, hint && `${id}-hint`].filter(Boolean).join(' ');
  return { id, 'aria-describedby': texts || undefined, 'aria-invalid': Boolean(error) || undefined };
}
