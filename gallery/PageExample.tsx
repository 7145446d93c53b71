import { type ReactNode, useState } from 'react';
import type { Examples } from '../sample-backend/nodes';
import { PageHost } from '../src/engine/pages/PageHost';
import css from './Example.module.css';
import { openExampleWithFakeServer } from './openExample';

/** The event that tells the surrounding gallery page which request an example would send. */
export const callEvent = 'call';

/** Shows an example that is a whole page. The gallery opens it in a frame. */
export function PageExample({ example }: { example: Examples[string] }): ReactNode {
  const [{ page, overlays }] = useState(() =>
    openExampleWithFakeServer(example, (call) =>
      window.frameElement?.dispatchEvent(new CustomEvent(callEvent, { detail: call })),
    ),
  );
  return (
    <div className={css.page}>
      <overlays.PageWithOverlays>
        <PageHost controller={page} />
      </overlays.PageWithOverlays>
    </div>
  );
}
