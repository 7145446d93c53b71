import type { MouseEvent, ReactNode } from 'react';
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
 * An area that runs `onPress` whenever it is pressed. If the shopper presses a button inside the area, `onPress` runs
 * instead of the action of that button.
 */
export function PressAreaIgnoringInnerButtons({ onPress, testId, buttonTestId, children }: Props): ReactNode {
  // Taps pass through the content to `PressArea`, so only a keyboard can press a button inside the content. This
  // listener then runs `onPress` instead of the button's own action. The event must not reach `PressArea`, which would
  // run `onPress` a second time.
  const handleKeyboardPressOnButton = (event: MouseEvent) => {
    event.stopPropagation();
    onPress?.();
  };
  return (
    <PressArea className={`${layout.box} ${css.area}`} onPress={onPress} testId={testId} buttonTestId={buttonTestId}>
      <div className={`${layout.box} ${css.content}`} onClickCapture={handleKeyboardPressOnButton}>
        {children}
      </div>
    </PressArea>
  );
}
