import { type ReactNode, useEffect, useId } from 'react';
import { Button } from '../../components/buttons/Button';
import { Text } from '../../components/text/Text';
import { look } from '../../design/look';
import { DialogStyle } from '../../design/styles/overlays';
import { useStyle } from '../../design/ThemeScope';
import type { Ground } from '../../engine/nodes/scope';
import { Panel } from '../../engine/overlays/Panel';
import css from './MessageDialog.module.css';

export interface MessageButton {
  readonly label: string;
  press(): void;
}

interface Props {
  readonly title: string;
  readonly message: string;
  readonly primary: MessageButton;
  readonly secondary?: MessageButton | undefined;
  readonly ground: Ground;
}

/** A question that one of its buttons answers; the way back leaves it open. */
export function MessageDialog({ title, message, primary, secondary, ground }: Props): ReactNode {
  const style = useStyle(DialogStyle);
  const id = useId();
  useEffect(() => ground.guard(() => false), [ground]);
  const box = look({
    padding: style.paddingModalVariant,
    maxWidth: style.modalMaxWidth,
    background: style.backgroundColor,
    borderRadius: style.borderRadius,
    boxShadow: style.elevation,
    gap: style.heigthBetweenTitleDescription,
  });
  return (
    <Panel modal className={`${css.dialog} ${box}`} labelledBy={id}>
      <div id={id} className={css.texts}>
        {title && (
          <Text
            fontFamily={style.titleFontFamily}
            fontSize={style.titleFontSize}
            lineHeight={style.titleLineHeight}
            testId="dialog_title"
          >
            {title}
          </Text>
        )}
        <Text lineHeight={style.descriptionLineHeight} testId="dialog_message">
          {message}
        </Text>
      </div>
      <div className={css.buttons}>
        {secondary && (
          <Button variant="secondary" text={secondary.label} onTap={secondary.press} testId="dialog_secondary" />
        )}
        <Button text={primary.label} onTap={primary.press} testId="dialog_primary" />
      </div>
    </Panel>
  );
}
