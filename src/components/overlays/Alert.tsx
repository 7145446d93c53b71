/*
 * Describes an alert as a record and draws it as a coloured box with a message, an optional icon,
 * action buttons and a close button. `Alert` settles the type first, because the colours and the
 * icon are looked up in the theme by names that contain it. It then builds the action buttons once
 * and places them according to their number. Each button reads its own colours from a separate
 * button style. Nothing here keeps state: a tap only calls the handler from the props, and the
 * alert stays until its parent stops rendering it.
 */
import type { ReactNode } from 'react';
import { onOff } from '../../design/enumerations';
import { lettering } from '../../design/lettering';
import { look } from '../../design/look';
import { AlertsButtonStyle } from '../../design/styles/buttons';
import { AlertsStyle } from '../../design/styles/pages';
import { ThemeOverride, useStyle } from '../../design/ThemeScope';
import { action } from '../../engine/actions/records';
import { bound } from '../../engine/nodes/fields';
import { header, key } from '../../engine/nodes/node';
import { partName } from '../../engine/nodes/partName';
import type { Props } from '../../engine/nodes/settle';
import { listOf, oneOf, required } from '../../records/kinds';
import { nested, record } from '../../records/record';
import { IconButton } from '../buttons/IconButton';
import { Pressable } from '../buttons/Pressable';
import { Icon } from '../pictures/Icon';
import { Text } from '../text/Text';
import css from './Alert.module.css';

const AlertsAction = record('AlertsAction', {
  key: key(),
  text: required(bound.text()),
  onTap: required(action()),
});

const AlertsStyleOverrides = record('AlertsStyleOverrides', {
  containerMinHeight: bound.real(),
});

export const AlertsDefinition = record('AlertsDefinition', {
  ...header,
  /** "inline" stands in the page, the others float above it. */
  variant: bound.oneOf(oneOf(['inline', 'toast', 'snackbar']))('inline'),
  /** A snackbar is always a "userTriggeredStatus". */
  alertType: bound.oneOf(oneOf(['info', 'warning', 'error', 'success', 'userTriggeredStatus']))('info'),
  message: required(bound.text()),
  actions: listOf(AlertsAction)([]),
  /** Whoever shows the alert takes it away. */
  onClosePressed: action(),
  /** What floats can be swiped away, and all but a snackbar have a close button. */
  dismissable: bound.oneOf(onOff)('off'),
  onDismissStart: action(),
  /** "dismissed" says whether it was swiped away or has come back. */
  onDismissEnd: action(),
  styleOverrides: nested(AlertsStyleOverrides)(),
});

/**
 * The two swipe actions are left out, because `Alert` has no code that handles a swipe. Whatever
 * makes an alert float has to deal with them.
 */
type AlertProps = Omit<Props<typeof AlertsDefinition, CodeProps>, 'onDismissStart' | 'onDismissEnd'>;

interface CodeProps {
  readonly message: string;
  /** 4 when not given. */
  readonly maxLines?: number | undefined;
  readonly actions?: readonly AlertAction[] | undefined;
  /** What the close button is called. */
  readonly closeLabel?: string | undefined;
}

/**
 * The prop is optional, so undefined is removed here. What remains can be used to form style
 * names.
 */
type AlertType = NonNullable<AlertProps['alertType']>;

interface AlertAction {
  /**
   * Serves as the React key and as the test id of the button. Without it, the position becomes the
   * React key and the button gets no test id. Two actions of one alert must not share a key, since
   * React needs them to be unique among siblings.
   */
  readonly key?: string | undefined;
  readonly text: string;
  readonly onTap: () => void;
}

/** A short message in a coloured box. */
export function Alert(props: AlertProps): ReactNode {
  const { variant = 'inline', actions = [], testId } = props;
  // The variant wins over `alertType`: a snackbar with the type "error" still gets the colours of
  // "userTriggeredStatus", and no icon. The result becomes part of style names, "warning" for
  // example leads to `warningBackgroundColor`, so a new type also needs its entries in both
  // styles.
  const type = variant === 'snackbar' ? 'userTriggeredStatus' : (props.alertType ?? 'info');
  const style = useStyle(AlertsStyle);
  // A minimum height of 0 in the overrides is kept, because `??` falls back to the theme only for
  // null and undefined.
  const box = look({
    padding: style.containerPadding,
    minHeight: props.styleOverrides?.containerMinHeight ?? style.containerMinHeight,
    background: style[`${type}BackgroundColor`],
    borderRadius: style.containerBorderRadius,
    boxShadow: variant === 'inline' ? undefined : style.containerElevation,
  });
  // They keep the app's theme, whatever the part of the page around them wears.
  const buttons = actions.map(({ key, text, onTap }, index) => (
    <ThemeOverride key={key ?? String(index)}>
      <Action type={type} text={text} onTap={onTap} isFilled={style.showButtonBackground} testId={key} />
    </ThemeOverride>
  ));
  // One button stands in the row after the message, two or more stand in a block below the row,
  // and without actions neither place is drawn.
  return (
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
          {...lettering(style, 'message')}
          className={css.message}
          minFontSize={style.messageFontSize}
          textOverflow={style.messageTextOverflow}
          maxLines={props.maxLines ?? 4}
          testId={partName(testId, 'message')}
        >
          {props.message}
        </Text>
        {buttons.length === 1 && (
          <div className={`${css.part} ${look({ paddingInlineEnd: style.singleActionRightPadding })}`}>{buttons}</div>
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
}

/**
 * React keeps `key` for itself and doesn't pass it on as a prop, so the button receives the same
 * value again as `testId`.
 */
interface ActionProps extends Omit<AlertAction, 'key'> {
  readonly type: AlertType;
  readonly isFilled: boolean;
  readonly testId: string | undefined;
}

function Action({ type, text, onTap, isFilled, testId }: ActionProps): ReactNode {
  const style = useStyle(AlertsButtonStyle);
  // The button style names this colour after the snackbar, so an inline alert of the type
  // "userTriggeredStatus" reads `snackbarBackgroundColor` too.
  const kind = type === 'userTriggeredStatus' ? 'snackbar' : type;
  // The opacity is a fraction that `calc` turns into a percentage: 0.2 becomes 20%, and the other
  // 80% of the mix is transparent. Without a fill, the background stays undefined.
  const box = look({
    minHeight: style.height,
    paddingInline: style.padding,
    borderRadius: style.backgroundCornerRadius,
    background: isFilled
      ? `color-mix(in srgb, ${style[`${kind}BackgroundColor`]} calc( ${style.backgroundOpacity} * 100%), transparent)`
      : undefined,
  });
  return (
    <Pressable className={box} onPress={onTap} testId={testId}>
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
    </Pressable>
  );
}
