import { type ReactNode, useSyncExternalStore } from 'react';
import { Pressable } from '../../components/buttons/Pressable';
import { Icon } from '../../components/pictures/Icon';
import { Text } from '../../components/text/Text';
import { look } from '../../design/look';
import { AlertsStyle } from '../../design/styles/pages';
import { useStyle } from '../../design/ThemeScope';
import type { Messages, Notice } from './messages';
import css from './Notices.module.css';

/** The place where notices appear. It is always there, so that screen readers read out what comes into it. */
export function Notices({ messages }: { messages: Messages }): ReactNode {
  const notice = useSyncExternalStore(messages.subscribe, messages.current);
  return (
    <div className={css.place} role="status">
      {notice && <NoticeBox notice={notice} />}
    </div>
  );
}

function NoticeBox({ notice }: { notice: Notice }): ReactNode {
  const { status, message, maxLines, buttons } = notice;
  const style = useStyle(AlertsStyle);
  const box = look({
    background: style[`${status}BackgroundColor`],
    padding: style.containerPadding,
    gap: style.containerPadding,
    minHeight: style.containerMinHeight,
    borderRadius: style.containerBorderRadius,
    boxShadow: style.containerElevation,
  });
  return (
    <div className={`${css.notice} ${box}`} data-testid="notice">
      {status !== 'userTriggeredStatus' && (
        <Icon name={style[`${status}Icon`].iconName} color={style[`${status}IconColor`]} />
      )}
      <Text
        className={css.message}
        color={style.messageColor}
        fontFamily={style.messageFontFamily}
        fontSize={style.messageFontSize}
        minFontSize={style.messageFontSize}
        fontWeight={style.messageFontWeight}
        lineHeight={style.messageLineHeight}
        maxLines={maxLines}
      >
        {message}
      </Text>
      {buttons.map(({ label, press }) => (
        <Pressable key={label} className={css.button} onPress={press}>
          <Text fontSize="qx-font-size-2" fontWeight="qx-font-weight-semibold">
            {label}
          </Text>
        </Pressable>
      ))}
    </div>
  );
}
