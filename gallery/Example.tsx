import { type ReactNode, useEffect, useRef, useState, useSyncExternalStore } from 'react';
import type { Examples } from '../sample-backend/nodes';
import type { ActionCall } from '../src/engine/actions/actionCall';
import { NodeList } from '../src/engine/nodes/NodeView';
import { NodeScopeContext } from '../src/engine/nodes/nodeScope';
import css from './Example.module.css';
import { Json, JsonText, maxJsonLineLengthForScreen } from './Json';
import { formatJson } from './jsonText';
import { isPage, openExampleWithFakeServer } from './openExample';
import { callEvent } from './PageExample';

interface Props {
  readonly galleryPage: string;
  readonly caption: string;
  readonly example: Examples[string];
  /** Whether to show the example in a frame that runs the whole app. Actions only work there. */
  readonly runsInApp?: boolean | undefined;
}

/**
 * An example, followed by the document that it is drawn from. When the reader taps something in the example, also shows
 * the request that the app would send. Examples with `runsInApp` run in a complete app and don't show their requests.
 */
export function Example({ galleryPage, caption, example, runsInApp }: Props): ReactNode {
  const [call, setCall] = useState<ActionCall>();
  return (
    <section className={css.example} id={caption} aria-label={caption}>
      <h3>{caption}</h3>
      <div className={css.card}>
        <Preview galleryPage={galleryPage} caption={caption} example={example} runsInApp={runsInApp} onCall={setCall} />
        <output className={css.call}>{call && <SentCall call={call} />}</output>
        <Json value={example} />
      </div>
    </section>
  );
}

function Preview({ galleryPage, caption, example, runsInApp, onCall }: Props & PreviewProps): ReactNode {
  if (runsInApp)
    return <PhoneFrame address={`/example?${new URLSearchParams({ of: galleryPage, caption })}`} isShort />;
  // The bars of a page stick to the edges of the window, so a page is shown in a frame, which has a window of its own.
  if (isPage(example))
    return (
      <PhoneFrame address={`/gallery/${galleryPage}?${new URLSearchParams({ example: caption })}`} onCall={onCall} />
    );
  return <ComponentPreview example={example} onCall={onCall} />;
}

interface PreviewProps {
  readonly example: Examples[string];
  readonly onCall: (call: ActionCall) => void;
}

/** Shows the nodes of an example at the width of a phone. */
function ComponentPreview({ example, onCall }: PreviewProps): ReactNode {
  const [{ page, overlays }] = useState(() => openExampleWithFakeServer(example, onCall));
  useEffect(() => () => page.sendChangesAndClose(), [page]);
  const content = useSyncExternalStore(page.content.subscribe, page.content.current);
  return (
    <NodeScopeContext value={page.scope}>
      <div className={css.stage}>
        <div className={css.screen}>
          <overlays.PageWithOverlays>
            <div className={css.body}>
              <NodeList nodes={content.page?.body ?? []} />
            </div>
          </overlays.PageWithOverlays>
        </div>
      </div>
    </NodeScopeContext>
  );
}

interface PhoneProps {
  readonly address: string;
  readonly isShort?: boolean;
  readonly onCall?: PreviewProps['onCall'];
}

/** Shows a page of the app or the gallery in a frame with the size of a phone. */
export function PhoneFrame({ address, isShort, onCall }: PhoneProps): ReactNode {
  const frame = useRef<HTMLIFrameElement>(null);
  useEffect(() => {
    const element = frame.current;
    const listener = (event: Event) => onCall?.((event as CustomEvent<ActionCall>).detail);
    element?.addEventListener(callEvent, listener);
    return () => element?.removeEventListener(callEvent, listener);
  }, [onCall]);
  return (
    <div className={css.stage}>
      <iframe
        ref={frame}
        className={`${css.phone} ${isShort ? css.short : ''}`}
        src={address}
        title="The page on a phone"
        loading="lazy"
      />
    </div>
  );
}

function SentCall({ call: { type, url, parameters } }: { call: ActionCall }): ReactNode {
  const document = { type, url, ...(Object.keys(parameters).length > 0 && { parameters }) };
  return (
    <>
      <p>The example sends</p>
      <pre>
        <JsonText json={formatJson(document, maxJsonLineLengthForScreen())} />
      </pre>
    </>
  );
}
