import type { ReactNode } from 'react';
import { PressArea } from '../buttons/UnstyledButton';
import layout from '../layout/layout.module.css';
import css from './PressAreaIgnoringInnerButtons.module.css';

interface Props {
  /** Without this function, taps have no effect. */
  readonly onPress?: (() => void) | undefined;
  readonly testId?: string | undefined;
  readonly buttonTestId?: string | undefined;
  readonly children: ReactNode;
}

/**
 * An area that runs `onPress` on every tap. A tap on a button inside the area also runs `onPress`, and not the action
 * of the button.
 */
export function PressAreaIgnoringInnerButtons({ onPress, testId, buttonTestId, children }: Props): ReactNode {
  return (
    <PressArea className={`${layout.box} ${css.area}`} onPress={onPress} testId={testId} buttonTestId={buttonTestId}>
      <div
        className={`${layout.box} ${css.content}`}
        onClickCapture={(event) => {
          // Shoppers can reach a button inside the area with the keyboard. Pressing the button must run the action of
          // the area, not that of the button.
          event.stopPropagation();
          onPress?.();
        }}
      >
        {children}
      </div>
    </PressArea>
  );
}
