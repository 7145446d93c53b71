import type { ReactNode } from 'react';
import { cssClass } from '../../design/cssClass';
import { onOff } from '../../design/enumerations';
import { AlertsButtonStyle } from '../../design/styles/buttons';
import { AlertsStyle } from '../../design/styles/pages';
import { ThemeOverride, useStyle } from '../../design/ThemeScope';
import { textStyleOfPart } from '../../design/textStyleOfPart';
import { action } from '../../engine/actions/records';
import { bound } from '../../engine/nodes/fields';
import { header, key } from '../../engine/nodes/node';
import { partName } from '../../engine/nodes/partName';
import type { Props } from '../../engine/nodes/resolveProperties';
import { listOf, oneOf, required } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { IconButton } from '../buttons/IconButton';
import { UnstyledButton } from '../buttons/UnstyledButton';
import { Icon } from '../pictures/Icon';
import { Text } from '../text/Text';
import css from './AlertMessage.module.css';

/** A button in an alert message. */
const AlertsAction = record('AlertsAction', {
  /** A name by which tests find the button. */
  key: key(),
  /** The text of the button. */
  text: required(bound.text()),
  /** The action that runs on a tap. */
  onTap: required(action()),
});

const AlertsStyleOverrides = record('AlertsStyleOverrides', {
  /** The minimum height, in pixels. */
  containerMinHeight: bound.real(),
});

export const AlertsDefinition = record('AlertsDefinition', {
  ...header,
  /** "toast" and "snackbar" have a shadow, and can be swiped away if `dismissable` is "on". */
  variant: bound.oneOf(oneOf(['inline', 'toast', 'snackbar']))('inline'),
  /** The colours and the icon of the message. A snackbar always looks like "userTriggeredStatus". */
  alertType: bound.oneOf(oneOf(['info', 'warning', 'error', 'success', 'userTriggeredStatus']))('info'),
  /** The text of the message. */
  message: required(bound.text()),
  /** The buttons. A single button is shown after the message, several buttons are shown below the message. */
  actions: listOf(AlertsAction)([]),
  /**
   * The action that runs on a tap on the close button. The alert doesn't disappear by itself: this action must remove
   * the alert from the page.
   */
  onClosePressed: action(),
  /**
   * If "on", the shopper can close the message. Inline messages and toasts have a close button. Toasts and snackbars
   * can be swiped away.
   */
  dismissable: bound.oneOf(onOff)('off'),
  /** The action that runs when the shopper begins to swipe the message away. */
  onDismissStart: action(),
  /**
   * The action that runs after the swipe. The backend receives `dismissed`: "true" if the message has disappeared, and
   * "false" if the message has moved back.
   */
  onDismissEnd: action(),
  styleOverrides: nested(AlertsStyleOverrides)(),
});

type AlertProps = Omit<Props<typeof AlertsDefinition, CodeProps>, 'onDismissStart' | 'onDismissEnd'>;

interface CodeProps {
  readonly message: string;
  /** How many lines of the message are visible. Default: 4. */
  readonly maxLines?: number | undefined;
  readonly actions?: readonly AlertAction[] | undefined;
  /** The text of the close button for screen readers. */
  readonly closeLabel?: string | undefined;
}

type AlertType = NonNullable<AlertProps['alertType']>;

interface AlertAction {
  readonly key?: string | undefined;
  readonly text: string;
  readonly onTap: () => void;
}

/** A short message in a coloured box. */
export function AlertMessage(props: AlertProps): ReactNode {
  const { variant = 'inline', actions = [], testId } = props;
  const type = variant === 'snackbar' ? 'userTriggeredStatus' : (props.alertType ?? 'info');
  const style = useStyle(AlertsStyle);
  const boxClass = cssClass({
    padding: style.containerPadding,
    minHeight: props.styleOverrides?.containerMinHeight ?? style.containerMinHeight,
    background: style[`${type}BackgroundColor`],
    borderRadius: style.containerBorderRadius,
    boxShadow: variant === 'inline' ? undefined : style.containerElevation,
  });
  // The buttons always use the app's theme, even if a part of the page has another one.
  const buttons = actions.map(({ key, text, onTap }, index) => (
    <ThemeOverride key={key ?? String(index)}>
      <AlertButton type={type} text={text} onTap={onTap} isFilled={style.showButtonBackground} testId={key} />
    </ThemeOverride>
  ));
  return (
    <div className={`${css.alert} ${boxClass}`} data-testid={testId}>
      <div className={css.row}>
        {type !== 'userTriggeredStatus' && <AlertIcon type={type} testId={partName(testId, 'icon')} />}
        <Text
          {...textStyleOfPart(style, 'message')}
          className={css.message}
          minFontSize={style.messageFontSize}
          textOverflow={style.messageTextOverflow}
          maxLines={props.maxLines ?? 4}
          testId={partName(testId, 'message')}
        >
          {props.message}
        </Text>
        {buttons.length === 1 && (
          <div className={`${css.part} ${cssClass({ paddingInlineEnd: style.singleActionRightPadding })}`}>
            {buttons}
          </div>
        )}
        {props.dismissable === 'on' && variant !== 'snackbar' && (
          <div className={css.part}>
            <IconButton
              icon={{ name: style.closeIconButtonIcon.iconName, family: style.closeIconButtonIcon.fontFamily }}
              variant={style.closeIconButtonVariant}
              size={style.closeIconButtonSize}
              label={props.closeLabel}
              onTap={props.onClosePressed}
              testId={partName(testId, 'dismiss_button')}
            />
          </div>
        )}
      </div>
      {buttons.length > 1 && (
        <div
          className={`${css.actions} ${cssClass({
            gap: style.multipleActionInnerPadding,
            paddingTop: style.multipleActionTopPadding,
            paddingInlineEnd: style.multipleActionRightPadding,
          })}`}
          data-testid={partName(testId, 'alerts_actions_content')}
        >
          {buttons}
        </div>
      )}
    </div>
  );
}

interface AlertIconProps {
  readonly type: Exclude<AlertType, 'userTriggeredStatus'>;
  readonly testId: string | undefined;
}

function AlertIcon({ type, testId }: AlertIconProps): ReactNode {
  const style = useStyle(AlertsStyle);
  const icon = style[`${type}Icon`];
  return (
    <div className={css.part}>
      <Icon name={icon.iconName} family={icon.fontFamily} color={style[`${type}IconColor`]} testId={testId} />
    </div>
  );
}

interface AlertButtonProps extends Omit<AlertAction, 'key'> {
  readonly type: AlertType;
  readonly isFilled: boolean;
  readonly testId: string | undefined;
}

function AlertButton({ type, text, onTap, isFilled, testId }: AlertButtonProps): ReactNode {
  const style = useStyle(AlertsButtonStyle);
  // The theme stores the colour for the type "userTriggeredStatus" under the name "snackbar", because by default only
  // snackbars have this type.
  const backgroundColor = style[`${type === 'userTriggeredStatus' ? 'snackbar' : type}BackgroundColor`];
  const buttonClass = cssClass({
    minHeight: style.height,
    paddingInline: style.padding,
    borderRadius: style.backgroundCornerRadius,
    background: isFilled
      ? `color-mix(in srgb, ${backgroundColor} calc( ${style.backgroundOpacity} * 100%), transparent)`
      : undefined,
  });
  return (
    <UnstyledButton className={buttonClass} onPress={onTap} testId={testId}>
      <Text
        className={css.label}
        fontSize={style.fontSize}
        minFontSize={style.fontSize}
        fontWeight={style.fontWeight}
        textOverflow="ellipsis"
        maxLines={2}
      >
        {text}
      </Text>
    </UnstyledButton>
  );
}
