import { type ActionResult, emptyResult, isUnreached } from '../../engine/actions/response';
import { hasAnyKnownNodeOrEmptyBody } from '../../engine/pages/pageScaffold';
import type { KeyValueStore } from '../../platform/keyValueStore';
import { appText } from '../../platform/texts/appText';
import { type JsonMap, map } from '../../records/codecs';
import { parseJsonOrThrow } from '../../records/values';

/** Pages that the app can show without the backend. They have the same format as the pages of the backend. */

export const loadingPage: JsonMap = {
  physics: 'never',
  body: [node('sizedBox', { child: node('center', { child: node('loadingSpinner', {}) }) })],
};

/**
 * The page for a failed request. If the backend has sent a message, the page shows this message. Otherwise the page
 * says whether the network or the shop has failed.
 */
export function createErrorPageWithReloadButton(result: ActionResult): JsonMap {
  return {
    extendBody: true,
    type: 'page',
    appBar: node('appBar', { title: ' ' }),
    body: [
      emptyState({
        headerText: result.message || appText(isUnreached(result) ? 'offlineMessageDescription' : 'refusedMessage'),
        primaryButtonText: appText('offlineRetryButton'),
        primaryButtonOnPressed: { url: 'action:reload_page', parameters: { skeleton: 'spinner' } },
      }),
    ],
    physics: 'never',
    loadMore: false,
  };
}

/**
 * The page for an unknown path, such as in an old or mistyped link. If the backend has sent a message, the page shows
 * this message.
 */
export function createNotFoundPage({ message }: ActionResult, home: string): JsonMap {
  return {
    appBar: node('appBar', { title: ' ' }),
    body: [
      emptyState({
        headerText: message || appText('missingPageTitle'),
        primaryButtonText: appText('missingPageButton'),
        primaryButtonOnPressed: { type: 'navigation', url: home },
      }),
    ],
    physics: 'never',
  };
}

/**
 * Returns the page to show without a network: the offline page that the backend has sent earlier, or else the app's
 * own.
 */
export function readStoredOrCreateOfflinePage(store: KeyValueStore): ActionResult {
  const storedPage = map.read(parseJsonOrThrow(store.read('no_network_page') ?? '{}'));
  // Treat all components as known. If this version of the app lacks one of them, that is reported when the page is
  // drawn.
  const allComponents = { has: () => true };
  if (!hasAnyKnownNodeOrEmptyBody(storedPage, allComponents)) return createOfflinePage();
  return {
    ...emptyResult,
    offline: true,
    render: storedPage,
    themeMode: store.read('no_network_theme_mode'),
    themeName: store.read('no_network_theme_type'),
  };
}

/** Creates the app's own offline page, with a button to try again. */
function createOfflinePage(): ActionResult {
  const picture = 'assets/empty_states/empty_state_connection.svg';
  const render = {
    backgroundColor: 'qxColorNeutral10',
    body: [
      emptyState({
        headerText: appText('offlineMessageTitle'),
        text: appText('offlineMessageDescription'),
        primaryButtonText: appText('offlineRetryButton'),
        // The button reloads the page instead of restarting the app, because a restart deletes the stored data. If the
        // shop's routes were lost, the reload restarts the app anyway.
        primaryButtonOnPressed: { url: 'action:reload_page', parameters: { skeleton: 'spinner' } },
        styleOverrides: { imagePath: picture, imagePackage: 'trelliq_zuvo', packageName: 'trelliq_zuvo' },
      }),
    ],
  };
  return { ...emptyResult, offline: true, render };
}

function emptyState(parameters: JsonMap): JsonMap {
  const child = node('padding', { padding: 'qx-space-4', child: node('pageEmptyState', parameters) });
  return node('sizedBox', { subtractBottomBar: true, child: node('center', { child }) });
}

function node(type: string, parameters: JsonMap): JsonMap {
  return { type, parameters };
}
