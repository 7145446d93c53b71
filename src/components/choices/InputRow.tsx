import type { ReactNode } from 'react';
import { cssClass } from '../../design/cssClass';
import type { SpaceToken } from '../../design/tokens';
import css from './inputs.module.css';

interface InputRowProps {
  readonly input: ReactNode;
  /** The space between the input and its texts. */
  readonly gap: SpaceToken | number;
  readonly testId?: string | undefined;
  readonly children: ReactNode;
}

/** A check box or radio button with its texts next to it. A tap on the texts also changes the input. */
export function InputRow({ input, gap, testId, children }: InputRowProps): ReactNode {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: `input` is the control
    <label className={css.row} data-testid={testId}>
      {input}
      <span className={`${css.words} ${cssClass({ paddingInlineStart: gap })}`}>{children}</span>
    </label>
  );
}
