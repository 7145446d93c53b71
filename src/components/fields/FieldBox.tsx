import type { ReactNode } from 'react';
import { type CssDeclarations, cssClass } from '../../design/cssClass';
import type { ColorToken } from '../../design/tokens';
import css from './FieldBox.module.css';

interface FieldBoxProps {
  readonly edge: { readonly rest: ColorToken; readonly focused: ColorToken; readonly faulty: ColorToken };
  /** The rest of its look: letters, `minHeight`, `borderWidth`, `background` and, around the text, `--pad-start` ... */
  readonly looks: CssDeclarations;
  readonly testId?: string | undefined;
  readonly children: ReactNode;
}

/** The box around what is typed. Its edge tells where the shopper is, and where something is wrong. */
export function FieldBox({ edge, looks, testId, children }: FieldBoxProps): ReactNode {
  const edges = { '--edge': edge.rest, '--focused-edge': edge.focused, '--faulty-edge': edge.faulty };
  return (
    <div className={`${css.box} ${cssClass({ ...looks, ...edges })}`} data-testid={testId}>
      {children}
    </div>
  );
}
