import type { ActionCall } from '../../engine/actions/call';
import { findRoute } from '../../network/routes';
import type { DocumentStores } from '../../platform/documentStores';
import { type JsonMap, map, text } from '../../records/kinds';
import { loadingPage } from './builtInPages';

/** The page that is shown while a call takes its time. A call that names none goes on behind the page that is there. */
export async function placeholderFor(call: ActionCall, documents: DocumentStores): Promise<JsonMap | undefined> {
  const name = call.skeleton || (call.url === 'action:load_page' ? await skeletonOf(call, documents) : '');
  if (name === '') return undefined;
  const stored = await documents.skeletons.get(name);
  return stored ? map.read(JSON.parse(text.read(stored.content))) : loadingPage;
}

async function skeletonOf({ parameters }: ActionCall, { routes }: DocumentStores): Promise<string> {
  const route = await findRoute(routes, parameters.path ?? '');
  return route?.skeleton ?? 'spinner';
}
