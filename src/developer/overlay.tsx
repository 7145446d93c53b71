import { type ReactNode, useEffect, useState, useSyncExternalStore } from 'react';
import { createRoot } from 'react-dom/client';
import { Button } from '../components/buttons/Button';
import { look } from '../design/look';
import { ThemeScope } from '../design/ThemeScope';
import { findTheme } from '../design/theme';
import { NodeView } from '../engine/nodes/NodeView';
import { type NodeScope, NodeScopeContext } from '../engine/nodes/scope';
import { loadComponents } from '../engine/pages/loadComponents';
import { PageHost } from '../engine/pages/PageHost';
import type { Listener } from '../engine/state/listeners';
import type { JsonMap } from '../records/kinds';
import { masked } from '../records/masked';
import type { ActionLogEntry } from '../services/actions/dispatcher';
import type { AppParts } from '../services/actions/handler';
import { sectionNames } from '../services/configuration/sections';
import { listenToDevelopers } from './messages';
import css from './overlay.module.css';
import type { RequestLog } from './requestLog';
import { configurationPage, eventCard, requestsPage } from './screens';

export interface DeveloperParts extends AppParts {
  readonly requests: RequestLog;
  readonly actions: {
    readonly latest: () => ActionLogEntry | undefined;
    readonly subscribe: (listener: Listener) => () => void;
  };
  readonly pages: {
    readonly top: { readonly scope: NodeScope } | undefined;
    readonly subscribe: (listener: Listener) => () => void;
  };
}

/** Shows the developers' card over every page. */
export function showOverlay(parts: DeveloperParts): void {
  const place = document.body.appendChild(document.createElement('div'));
  createRoot(place).render(<Overlay parts={parts} />);
}

function Overlay({ parts }: { parts: DeveloperParts }): ReactNode {
  const { pages, actions, requests, runOnPage: run, report, sections } = parts;
  const scope = useSyncExternalStore(pages.subscribe, () => pages.top?.scope);
  const entry = useSyncExternalStore(actions.subscribe, actions.latest);
  const [value, showNumber] = useState(0);
  useEffect(() => listenToDevelopers({ run, showNumber, report }), [run, report]);
  if (!scope) return null;
  const openRequests = () => open(requestsPage(requests.entries, parts.configurationAddress()), scope).catch(report);
  const openConfiguration = async () => {
    const known = await Promise.all(sectionNames.map(async (name) => [name, await sections.read(name)] as const));
    await open(configurationPage(masked(Object.fromEntries(known))), scope);
  };
  return (
    <ThemeScope theme={findTheme(undefined, 'light')}>
      <aside
        className={`${css.overlay} ${look({ background: 'qx-custom-component-surface' })}`}
        aria-label="Developer tools"
      >
        {entry && <Event key={entry.startedAt.getTime()} entry={entry} scope={scope} />}
        {value !== 0 && <output>{value}</output>}
        <Button size="small" variant="secondary" text="Requests" onTap={openRequests} />
        <Button size="small" variant="secondary" text="Config" onTap={() => void openConfiguration().catch(report)} />
      </aside>
    </ThemeScope>
  );
}

/** Drawn in the page's scope, so that it opens over the page. */
function Event({ entry, scope }: { entry: ActionLogEntry; scope: NodeScope }): ReactNode {
  const [card, setCard] = useState<JsonMap>();
  useEffect(() => {
    const { call, name, milliseconds, startedAt } = entry;
    const document = eventCard({
      type: call.type,
      name,
      url: call.url,
      elapsed: `${milliseconds} ms`,
      time: startedAt.toISOString(),
      detail: JSON.stringify(masked(call.parameters), null, 2),
    });
    Promise.resolve(loadComponents(scope.components, document)).then(() => setCard(document));
  }, [entry, scope]);
  return (
    card && (
      <NodeScopeContext value={scope}>
        <Card document={card} scope={scope} />
      </NodeScopeContext>
    )
  );
}

function Card({ document, scope }: { document: JsonMap; scope: NodeScope }): ReactNode {
  const [adopted] = useState(() => scope.adopt([document]));
  useEffect(() => adopted.end, [adopted]);
  const [node] = useSyncExternalStore(adopted.content.subscribe, adopted.content.current).page?.body ?? [];
  return node && <NodeView node={node} />;
}

async function open(document: JsonMap, scope: NodeScope): Promise<void> {
  await loadComponents(scope.components, document);
  let close = () => {};
  scope.cover({
    id: 'developer page',
    modal: true,
    view(ground) {
      const opened = scope.openPage(document, ground);
      close = opened.close;
      return (
        <div className={css.page}>
          <PageHost controller={opened.page} />
        </div>
      );
    },
    onClose: () => close(),
  });
}
