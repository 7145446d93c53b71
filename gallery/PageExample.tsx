import { type ReactNode, useState } from 'react';
import type { Examples } from '../sample-backend/nodes';
import { PageHost } from '../src/engine/pages/PageHost';
import css from './Example.module.css';
import { openExample } from './openExample';

/** The frame around a page hears what the page would send. */
export const callEvent = 'call';

/** One example that is a whole page, and nothing else. */
export function PageExample({ example }: { example: Examples[string] }): ReactNode {
  const [{ page, overlays }] = useState(() =>
    openExample(example, (call) => window.frameElement?.dispatchEvent(new CustomEvent(callEvent, { detail: call }))),
  );
  return (
    <div className={css.page}>
      <overlays.Around>
        <PageHost controller={page} />
      </overlays.Around>
    </div>
  );
}
