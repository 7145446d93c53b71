import type { ReactNode } from 'react';
import { look } from '../../design/look';
import { AlertsButtonStyle } from '../../design/styles/buttons';
import { AlertsStyle } from '../../design/styles/pages';
import { ThemeOverride, useStyle } from '../../design/ThemeScope';
import { partName } from '../../engine/nodes/partName';
import type { Props } from '../../engine/nodes/settle';
import { IconButton } from '../buttons/IconButton';
import { Pressable } from '../buttons/Pressable';
import { Icon } from '../pictures/Icon';
import { Text } from '../text/Text';
import css from './Alert.module.css';
import type { AlertsDefinition } from './definitions';
import { Swipe } from './Swipe';

type AlertProps = Props<typeof AlertsDefinition, CodeProps>;

interface CodeProps {
  readonly message: string;
  /** 4 when not given. */
  readonly maxLines?: number | undefined;
  readonly actions?: readonly AlertAction[] | undefined;
  readonly onDismissEnd?: ((dismissed: boolean) => void) | undefined;
}

type AlertType = NonNullable<AlertProps['alertType']>;

interface AlertAction {
  readonly key?: string | undefined;
  readonly text: string;
  readonly onTap: () => void;
}

/** A short message in a coloured box. */
export function Alert(props: AlertProps): ReactNode {
  const { variant = 'inline', actions = [], testId } = props;
  const type = variant === 'snackbar' ? 'userTriggeredStatus' : (props.alertType ?? 'info');
  const style = useStyle(AlertsStyle);
  const floats = variant !== 'inline';
  const canBeDismissed = props.dismissable === 'on';
  const box = look({
    padding: style.containerPadding,
    minHeight: props.styleOverrides?.containerMinHeight ?? style.containerMinHeight,
    background: style[`${type}BackgroundColor`],
    borderRadius: style.containerBorderRadius,
    boxShadow: floats ? style.containerElevation : undefined,
  });
  const buttons = actions.map(({ key, ...action }, index) => (
    <Action key={key ?? String(index)} type={type} {...action} />
  ));
  const alert = (
    <div className={`${css.alert} ${box}`} data-testid={testId}>
      <div className={css.row}>
        {type !== 'userTriggeredStatus' && (
          <div className={css.part}>
            <Icon
              name={style[`${type}Icon`].iconName}
              family={style[`${type}Icon`].fontFamily}
              color={style[`${type}IconColor`]}
              testId={partName(testId, 'icon')}
            />
          </div>
        )}
        <Text
          className={css.message}
          color={style.messageColor}
          fontFamily={style.messageFontFamily}
          fontSize={style.messageFontSize}
          minFontSize={style.messageFontSize}
          fontWeight={style.messageFontWeight}
          lineHeight={style.messageLineHeight}
          textOverflow={style.messageTextOverflow}
          maxLines={props.maxLines ?? 4}
          testId={partName(testId, 'message')}
        >
          {props.message}
        </Text>
        {buttons.length === 1 && (
          <div className={`${css.part} ${look({ paddingInlineEnd: style.singleActionRightPadding })}`}>{buttons}</div>
        )}
        {canBeDismissed && variant !== 'snackbar' && (
          <div className={css.part}>
            <IconButton
              icon={{ name: style.closeIconButtonIcon.iconName, family: style.closeIconButtonIcon.fontFamily }}
              variant={style.closeIconButtonVariant}
              size={style.closeIconButtonSize}
              onTap={props.onClosePressed}
              testId={partName(testId, 'dismiss_button')}
            />
          </div>
        )}
      </div>
      {buttons.length > 1 && (
        <div
          className={`${css.actions} ${look({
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
  if (!floats || !canBeDismissed) return alert;
  return (
    <Swipe direction={style.dismissDirection} onStart={props.onDismissStart} onEnd={props.onDismissEnd}>
      {alert}
    </Swipe>
  );
}

interface ActionProps {
  readonly type: AlertType;
  readonly text: string;
  readonly onTap: () => void;
}

/** It keeps the app's theme, whatever the part of the page around it wears. */
function Action(props: ActionProps): ReactNode {
  const { showButtonBackground } = useStyle(AlertsStyle);
  return (
    <ThemeOverride>
      <ActionButton {...props} isFilled={showButtonBackground} />
    </ThemeOverride>
  );
}

function ActionButton({
  type,
  text,
  onTap,
  isFilled,
}: AlertAction & { type: AlertType; isFilled: boolean }): ReactNode {
  const style = useStyle(AlertsButtonStyle);
  const kind = type === 'userTriggeredStatus' ? 'snackbar' : type;
  const box = look({
    minHeight: style.height,
    paddingInline: style.padding,
    borderRadius: style.backgroundCornerRadius,
    background: isFilled
      ? `color-mix(in srgb, ${style[`${kind}BackgroundColor`]} calc( ${style.backgroundOpacity} * 100%), transparent)`
      : undefined,
  });
  return (
    <Pressable className={box} onPress={onTap}>
      <Text fontSize={style.fontSize} fontWeight={style.fontWeight}>
        {text}
      </Text>
    </Pressable>
  );
}
