import type { ReactNode } from 'react';
import type { Self } from '../../engine/nodes/component';
import { ariaRoleIfLabeled } from '../ariaRole';
import layout from '../layout/layout.module.css';
import { Text } from '../text/Text';
import css from './PickerBox.module.css';

interface BoxProps {
  readonly self: Self;
  readonly label?: string | undefined;
  readonly children: ReactNode;
}

/** What is in a picker, one below the other. No tap in it reaches the card around it. */
export function PickerBox({ self, label, children }: BoxProps): ReactNode {
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps taps to itself
    // biome-ignore lint/a11y/useKeyWithClickEvents: see above
    <div
      {...self.root}
      {...ariaRoleIfLabeled(label)}
      className={`${layout.wide} ${css.box}`}
      onClick={(event) => event.stopPropagation()}
    >
      {children}
    </div>
  );
}

interface PickerMessageProps {
  readonly error: string | undefined;
  /** What may have to be said later. It keeps its place, so that it moves no button under a finger. */
  readonly warning?: string | undefined;
  readonly isWarning?: boolean | undefined;
  readonly testId?: string | undefined;
}

/** A line above a picker. */
export function PickerMessage({ error, warning, isWarning = false, testId }: PickerMessageProps): ReactNode {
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
  const isShown = error !== undefined || isWarning;
  return (
    <div className={css.message}>
      {!isShown && <div className={css.place}>{line}</div>}
      <div role="status">{isShown && line}</div>
    </div>
  );
}
