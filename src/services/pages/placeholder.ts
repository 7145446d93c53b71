/*
 * Chooses what to show while a call runs: the stored skeleton named by the call or its route, or
 * else the built-in loading page, completed by `addTabBar`.
 */
import type { ActionCall } from '../../engine/actions/actionCall';
import { findRoute } from '../../network/routes';
import type { DocumentStores } from '../../platform/documentStores';
import { type JsonMap, map, text } from '../../records/codecs';
import { parseJsonOrThrow } from '../../records/values';
import type { AppServices } from '../appServices';
import { loadingPage } from './builtInPages';
import { addTabBar } from './tabBar';

/** Returns the placeholder page to show while a call runs, or undefined if the current page stays visible. */
export async function findPlaceholder(
  call: ActionCall,
  path: string,
  { device: { documents }, navigation }: Pick<AppServices, 'device' | 'navigation'>,
): Promise<JsonMap | undefined> {
  // The call's own skeleton takes precedence over the route's. Without one, only
  // `action:load_page` looks further.
  const name = call.skeleton || (call.url === 'action:load_page' ? await findSkeletonNameOfRoute(call, documents) : '');
  if (name === '') return undefined;
  const stored = await documents.skeletons.get(name);
  const page = stored ? map.read(parseJsonOrThrow(text.read(stored.content))) : loadingPage;
  return addTabBar(page, path, navigation);
}

async function findSkeletonNameOfRoute({ parameters }: ActionCall, { routes }: DocumentStores): Promise<string> {
  const route = await findRoute(routes, parameters.path ?? '');
  // A missing route or skeleton gives 'spinner', but an empty skeleton stays empty, so the current
  // page stays visible.
  return route?.skeleton ?? 'spinner';
}
