import type { ReactNode } from 'react';
import { PressArea } from '../buttons/UnstyledButton';
import layout from '../layout/layout.module.css';
import css from './SinglePressArea.module.css';

interface Props {
  /** Without this function, taps have no effect. */
  readonly onPress?: (() => void) | undefined;
  readonly testId?: string | undefined;
  readonly buttonTestId?: string | undefined;
  readonly children: ReactNode;
}

/**
 * An area that runs `onPress` on every tap, even on a tap on a button inside it. That button's own action doesn't run.
 */
export function SinglePressArea({ onPress, testId, buttonTestId, children }: Props): ReactNode {
  return (
    <PressArea className={`${layout.box} ${css.area}`} onPress={onPress} testId={testId} buttonTestId={buttonTestId}>
      <div
        className={`${layout.box} ${css.content}`}
        onClickCapture={(event) => {
          // With a keyboard, shoppers can still press the buttons inside the area. The button's own action must not run
          // then, only the action of the area.
          event.stopPropagation();
          onPress?.();
        }}
      >
        {children}
      </div>
    </PressArea>
  );
}
