import type { ReactNode } from 'react';
import { type CssDeclarations, cssClass } from '../../design/cssClass';
import type { ColorToken } from '../../design/tokens';
import css from './FieldBox.module.css';

interface FieldBoxProps {
  readonly borderColors: { readonly normal: ColorToken; readonly focused: ColorToken; readonly error: ColorToken };
  /** The other styles of the box, such as `minHeight`, `background` and the space before the text (`--pad-start`). */
  readonly styles: CssDeclarations;
  readonly testId?: string | undefined;
  readonly children: ReactNode;
}

/** The box around the text of a field. The colour of its border shows whether the field has the focus or an error. */
export function FieldBox({ borderColors, styles, testId, children }: FieldBoxProps): ReactNode {
  const colorVariables = {
    '--edge': borderColors.normal,
    '--focused-edge': borderColors.focused,
    '--faulty-edge': borderColors.error,
  };
  return (
    <div className={`${css.box} ${cssClass({ ...styles, ...colorVariables })}`} data-testid={testId}>
      {children}
    </div>
  );
}
