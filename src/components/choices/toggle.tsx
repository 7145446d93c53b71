import { useId } from 'react';
import { cssClass } from '../../design/cssClass';
import { ToggleStyle } from '../../design/styles/choices';
import { useStyle } from '../../design/ThemeScope';
import { color } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { boolean, required, text } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { convertOlder } from '../convertOlder';
import { IconDefinition, iconPropsFromDocument, iconPropsFromTheme } from '../pictures/Icon';
import { Text } from '../text/Text';
import { useInput } from '../useInput';
import { ErrorLine, errorAttributes } from './ErrorLine';
import css from './inputs.module.css';
import { Switch } from './Switch';

const ToggleStyleOverrides = record('ToggleStyleOverrides', {
  /** The colour of the switch while it is off. */
  trackColor: bound.oneOf(color)(),
  /** The colour of the switch while it is on. */
  activeColor: bound.oneOf(color)(),
  trackColorDisabled: bound.oneOf(color)(),
  activeColorDisabled: bound.oneOf(color)(),
  /** The colour of the switch while there is an error message. */
  activeColorErrorMessage: bound.oneOf(color)(),
  /** The space before the label, in pixels. */
  labelPaddingLeft: bound.real(),
  /** The space above the error message, in pixels. */
  errorMessagePaddingTop: bound.real(),
  /** The font size of the label, in pixels. */
  fontSize: bound.real(),
  /** The colour of the label. */
  color: bound.oneOf(color)(),
  fontFamily: bound.text(),
  /** The icon before the error message. */
  iconError: nested(IconDefinition)(),
  iconErrorColor: bound.oneOf(color)(),
  /** In pixels. */
  iconErrorSize: bound.real(),
  /** The space between the icon and the error message, in pixels. */
  iconSpacing: bound.real(),
  /** In pixels. */
  errorMessageFontSize: bound.real(),
  errorMessageColor: bound.oneOf(color)(),
  errorMessageFontFamily: bound.text(),
});

const ToggleDefinition = record('ToggleDefinition', {
  ...header,
  /** Whether the switch is initially on. */
  value: bound.boolean(false),
  /** If true, shoppers can't change the switch. */
  isDisabled: bound.boolean(false),
  /** The action that runs on every change. The backend receives the new state as `value`: "true" or "false". */
  onChanged: action(),
  /** The action that runs after `onChanged` when the switch was turned on. */
  onTrue: action(),
  /** The action that runs after `onChanged` when the switch was turned off. */
  onFalse: action(),
  /** A text next to the switch. A tap on the text also changes the switch. */
  label: bound.text(),
  /** An error message below the label. Without a label it is not shown. */
  errorMessage: bound.text(),
  /** The text for screen readers. Default: the label. */
  semanticLabel: bound.text(),
  styleOverrides: nested(ToggleStyleOverrides)(),
});

const ToggleLegacyProperties = record('ToggleLegacyProperties', {
  formId: required(text()),
  value: boolean(false),
  activeColor: text(),
  thumbColor: text(),
  trackColor: text(),
  onChanged: action(),
  semanticLabel: text(),
});

/** A switch with its label. Its value is only sent by its own actions, not when the shopper submits a form. */
export const toggle = component(
  ToggleDefinition,
  ({ isDisabled, label, errorMessage: error, semanticLabel, styleOverrides: overrides = {}, ...actions }, self) => {
    const style = useStyle(ToggleStyle);
    const choice = useInput(
      self,
      (latest) => latest.value,
      (value) => ({ value: String(value) }),
    );
    const errorId = useId();
    const { track, active } = chooseSwitchColors({ isDisabled, hasError: error !== undefined }, overrides, style);
    const change = () => {
      const next = !choice.current();
      choice.set(next);
      for (const action of [actions.onChanged, next ? actions.onTrue : actions.onFalse]) {
        choice.run(action, String(next));
      }
    };
    return (
      // biome-ignore lint/a11y/noLabelWithoutControl: the `Switch` inside is an input
      <label className={css.row} data-testid={self.root['data-testid']}>
        <Switch
          checked={choice.current()}
          disabled={isDisabled}
          onChange={change}
          label={semanticLabel ?? label}
          colors={{ track, active }}
          ariaAttributes={errorAttributes(errorId, error)}
          testId={self.partName('switch')}
        />
        {label !== undefined && (
          <span
            className={`${css.words} ${cssClass({ paddingInlineStart: overrides.labelPaddingLeft ?? style.labelPaddingLeft })}`}
          >
            <Text
              color={overrides.color ?? style.fontColor}
              fontFamily={style.fontFamily}
              fontSize={style.fontSize}
              fontWeight="qx-font-weight-normal"
              styleOverrides={{ fontSize: overrides.fontSize, fontFamily: overrides.fontFamily }}
              testId={self.partName('label')}
            >
              {label}
            </Text>
            <ErrorLine
              id={errorId}
              icon={{
                ...(overrides.iconError
                  ? iconPropsFromDocument(overrides.iconError)
                  : iconPropsFromTheme(style.iconError)),
                size: overrides.iconErrorSize ?? style.iconErrorSize,
                color: overrides.iconErrorColor ?? style.iconErrorColor,
              }}
              gap={overrides.iconSpacing ?? style.iconSpacing}
              padding={overrides.errorMessagePaddingTop ?? style.errorMessagePaddingTop}
              textProps={{
                color: overrides.errorMessageColor ?? style.errorMessageFontColor,
                fontFamily: style.errorMessageFontFamily,
                fontSize: style.errorMessageFontSize,
                fontWeight: 'qx-font-weight-normal',
                styleOverrides: {
                  fontSize: overrides.errorMessageFontSize,
                  fontFamily: overrides.errorMessageFontFamily,
                },
              }}
              testId={self.partName('error_message')}
            >
              {error}
            </ErrorLine>
          </span>
        )}
      </label>
    );
  },
  {
    older: {
      record: ToggleLegacyProperties,
      rules: {
        'styleOverrides.trackColor': { from: 'trackColor', as: convertOlder.color, wins: true },
        'styleOverrides.activeColor': { from: 'activeColor', as: convertOlder.color, wins: true },
      },
      style: 'if present',
    },
  },
);

type Colors = Partial<
  Pick<
    ToggleStyle,
    'trackColor' | 'activeColor' | 'trackColorDisabled' | 'activeColorDisabled' | 'activeColorErrorMessage'
  >
>;

/** Returns the colours of the switch while it is off (`track`) and while it is on (`active`). */
function chooseSwitchColors(
  { isDisabled, hasError }: { isDisabled: boolean; hasError: boolean },
  overrides: Colors,
  style: ToggleStyle,
) {
  const pick = (name: keyof Colors) => overrides[name] ?? style[name];
  if (isDisabled) return { track: pick('trackColorDisabled'), active: pick('activeColorDisabled') };
  if (hasError) return { track: pick('activeColorErrorMessage'), active: pick('activeColorErrorMessage') };
  return { track: pick('trackColor'), active: pick('activeColor') };
}
