import type { ReactNode } from 'react';
import { PressArea } from '../buttons/Pressable';
import layout from '../layout/layout.module.css';
import css from './SinglePressArea.module.css';

interface Props {
  /** Without it a press does nothing. */
  readonly onPress?: (() => void) | undefined;
  readonly testId?: string | undefined;
  readonly buttonTestId?: string | undefined;
  readonly children: ReactNode;
}

/** Takes every press on what is in it. The buttons inside do nothing of their own. */
export function SinglePressArea({ onPress, testId, buttonTestId, children }: Props): ReactNode {
  return (
    <PressArea className={`${layout.box} ${css.area}`} onPress={onPress} testId={testId} buttonTestId={buttonTestId}>
      <div
        className={`${layout.box} ${css.content}`}
        onClickCapture={(event) => {
          // A keyboard has pressed a button inside.
          event.stopPropagation();
          onPress?.();
        }}
      >
        {children}
      </div>
    </PressArea>
  );
}
