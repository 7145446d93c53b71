/*
 * Renders the developer card in a React root of its own, next to the app. The card subscribes to
 * the page stack, the event log and the navigation, and listens for messages from other pages
 * while it is mounted. A tap on a button builds a JSON document from the current logs or
 * configuration, loads the components it needs and opens it through the scope of the app's top
 * page. Failures along this path go to `report`.
 */
import { type ReactNode, useEffect, useState, useSyncExternalStore } from 'react';
import { createRoot } from 'react-dom/client';
import { Button } from '../components/buttons/Button';
import { UnstyledButton } from '../components/buttons/UnstyledButton';
import { cssClass } from '../design/cssClass';
import { ThemeScope } from '../design/ThemeScope';
import { getBuiltInTheme } from '../design/theme';
import type { NodeScope } from '../engine/nodes/nodeScope';
import { loadVisibleThenUnseenComponents } from '../engine/pages/loadComponents';
import { PageHost } from '../engine/pages/PageHost';
import type { Listener } from '../engine/state/listeners';
import type { JsonMap } from '../records/codecs';
import { maskSecrets } from '../records/maskSecrets';
import type { AppServices } from '../services/appServices';
import { sectionNames } from '../services/configuration/sections';
import { isClosedByBackButton, isPage } from '../services/navigation/navigation';
import { subscribeToDeveloperMessages } from './developerMessages';
import {
  createEventPage,
  createEventsPage,
  createPageShowingConfigurationJson,
  createRequestsPageWithEnvironmentForm,
} from './developerPages';
import type { DeveloperTools } from './developerTools';
import css from './overlay.module.css';

interface OverlayDependencies extends AppServices, DeveloperTools {
  readonly pages: {
    readonly topPage: { readonly scope: NodeScope } | undefined;
    readonly subscribe: (listener: Listener) => () => void;
  };
}

/** Shows the card of the developer tools over every page. */
export function showDeveloperOverlay(dependencies: OverlayDependencies): void {
  // Each call appends another container and card, so one call per document is enough.
  const container = document.body.appendChild(document.createElement('div'));
  createRoot(container).render(<Overlay parts={dependencies} />);
}

/** A card with the latest event of the app, and a menu with the pages of the developer tools. */
function Overlay({ parts }: { parts: OverlayDependencies }): ReactNode {
  const { pages, events, navigation, runOnPage: run, report } = parts;
  // There is no scope until the app has a page, and without one no developer page could be opened.
  const scope = useSyncExternalStore(pages.subscribe, () => pages.topPage?.scope);
  // The log changes its array in place, so the array would look unchanged to React. The last entry
  // is a new object after each addition, and undefined once the log is cleared, which removes the
  // button.
  const event = useSyncExternalStore(
    (listener) => events.changes.add(listener),
    () => events.entries.at(-1),
  );
  // The card is hidden while a tray or dialog is open, because it would cover their buttons.
  const isPageOnTop = useSyncExternalStore(navigation.subscribe, () =>
    navigation.stack.filter(isClosedByBackButton).slice(-1).every(isPage),
  );
  // 0 stands for "no number", so the message "debug/0" hides the number again.
  const [value, showNumber] = useState(0);
  // The returned function closes the channel when the card is unmounted or a handler changes.
  // Without that, old channels would go on running each action once more.
  useEffect(() => subscribeToDeveloperMessages({ run, showNumber, report }), [run, report]);
  // This has to stay below the hooks, because React needs the same hooks in the same order on each
  // render.
  if (!scope) return null;
  // Creators may return a document or a promise, and `await` takes both. As the function is async,
  // an error thrown by a creator also becomes a rejection, which the buttons pass to `report`.
  const show = async (createPage: PageCreator) => openDeveloperPage(await createPage(), scope);
  const surface = cssClass({ background: 'qx-custom-component-surface' });
  return (
    <ThemeScope theme={getBuiltInTheme(undefined, 'light')}>
      <aside className={`${css.overlay} ${surface}`} aria-label="Developer tools" hidden={!isPageOnTop}>
        {event && (
          <UnstyledButton className={css.event} onPress={() => void show(() => createEventPage(event)).catch(report)}>
            <b>{event.name}</b>
            {event.elapsed}
          </UnstyledButton>
        )}
        {value !== 0 && <output>{value}</output>}
        <details>
          <summary>Tools</summary>
          <div className={`${css.menu} ${surface}`}>
            {Object.entries(listPages(parts)).map(([text, createPage]) => (
              <Button
                key={text}
                size="small"
                variant="secondary"
                text={text}
                onTap={() => void show(createPage).catch(report)}
              />
            ))}
          </div>
        </details>
      </aside>
    </ThemeScope>
  );
}

type PageCreator = () => JsonMap | Promise<JsonMap>;

/** Returns the pages that the buttons of the card open. The keys are the texts of the buttons. */
function listPages({ events, requests, sections, configurationUrl }: OverlayDependencies): Record<string, PageCreator> {
  // These are functions so that the logs are read at the tap, not at each render of the card. A
  // page that is already open doesn't follow later entries.
  return {
    Events: () => createEventsPage(events.entries),
    Requests: () => createRequestsPageWithEnvironmentForm(requests.entries, configurationUrl()),
    async Config() {
      // The sections are read at the same time but keep the order of `sectionNames`. If one can't
      // be read, no page opens and the error is reported.
      const sectionEntries = await Promise.all(
        sectionNames.map(async (name) => [name, await sections.readAfterDueRefresh(name)] as const),
      );
      // Masking comes before the page is built, because its copy buttons carry the same text that
      // it shows.
      return createPageShowingConfigurationJson(maskSecrets(Object.fromEntries(sectionEntries)));
    },
  };
}

async function openDeveloperPage(document: JsonMap, scope: NodeScope): Promise<void> {
  // The page opens only after this has succeeded; if it fails, the card stays as it is and the
  // error is reported.
  await loadVisibleThenUnseenComponents(scope, document);
  scope.openPage(document, {
    id: 'developer page',
    view: (page) => (
      <div className={css.page}>
        <PageHost controller={page} />
      </div>
    ),
  });
}
