import type { ReactNode } from 'react';
import { type CssDeclarations, cssClass } from '../../design/cssClass';
import type { ColorToken } from '../../design/tokens';
import css from './FieldBox.module.css';

interface FieldBoxProps {
  readonly edge: { readonly rest: ColorToken; readonly focused: ColorToken; readonly faulty: ColorToken };
  /** The other styles of the box, such as `minHeight`, `background` and the space before the text (`--pad-start`). */
  readonly looks: CssDeclarations;
  readonly testId?: string | undefined;
  readonly children: ReactNode;
}

/** The box around the text of a field. The colour of its border shows whether the field has the focus or an error. */
export function FieldBox({ edge, looks, testId, children }: FieldBoxProps): ReactNode {
  const edges = { '--edge': edge.rest, '--focused-edge': edge.focused, '--faulty-edge': edge.faulty };
  return (
    <div className={`${css.box} ${cssClass({ ...looks, ...edges })}`} data-testid={testId}>
      {children}
    </div>
  );
}
