import type { ReactNode } from 'react';
import type { Self } from '../../engine/nodes/component';
import { ariaAttributes } from '../ariaRole';
import layout from '../layout/layout.module.css';
import { Text } from '../text/Text';
import css from './PickerBox.module.css';

interface BoxProps {
  readonly self: Self;
  readonly label?: string | undefined;
  readonly children: ReactNode;
}

/** The box around a picker for amounts. A tap inside never counts as a tap on a card around the picker. */
export function PickerBox({ self, label, children }: BoxProps): ReactNode {
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the element only keeps taps away from the card around the picker
    // biome-ignore lint/a11y/useKeyWithClickEvents: the element has no action of its own
    <div
      {...self.root}
      {...ariaAttributes(label)}
      className={`${layout.wide} ${css.box}`}
      onClick={(event) => event.stopPropagation()}
    >
      {children}
    </div>
  );
}

interface PickerMessageProps {
  readonly error: string | undefined;
  /** A warning about high amounts. It is only visible while `showsWarning` is true. */
  readonly warning?: string | undefined;
  readonly showsWarning?: boolean | undefined;
  readonly testId?: string | undefined;
}

/** An error or a warning above a picker. */
export function PickerMessage({ error, warning, showsWarning = false, testId }: PickerMessageProps): ReactNode {
  const text = error ?? warning;
  if (!text) return null;
  const line = (
    <Text
      color={error ? 'qx-color-semantic-error-text' : 'qx-color-interface-label-primary'}
      fontSize="qx-font-size-2"
      lineHeight="qx-font-line-height-5"
      testId={testId}
    >
      {text}
    </Text>
  );
  const isShown = error !== undefined || showsWarning;
  return (
    <div className={css.message}>
      {/* An invisible copy reserves the space of the warning, so that no button moves when the warning appears. */}
      {!isShown && <div className={css.place}>{line}</div>}
      {/* This element always exists, because screen readers only announce texts that are added to an existing one. */}
      <div role="status">{isShown && line}</div>
    </div>
  );
}
