/*
 * Passes on what a page knows to the outside services and the backend. One action reports an event
 * through `track`, one posts the phone's encoded context to a configured route, and one forwards
 * traits of the shopper. Each ends without an error if its event name, route or outside service is
 * absent.
 */
import { findRoute } from '../../network/routes';
import { isMap, type JsonMap } from '../../records/kinds';
import { parseJson } from '../../records/values';
import { encodedContext } from '../outside/context';
import { type ActionRequest, type AppParts, isOn } from './handler';
import { callBackend } from './loading';

/** Tells the outside services what the page says has happened. */
export async function trackEvent({ parameters = {} }: ActionRequest, { track }: AppParts): Promise<undefined> {
  const { name, force, data, ...own } = parameters;
  if (!name) return;
  // Other parameters count only if `data` is missing: a name and `offer: 'summer'` give the
  // properties `{ offer: 'summer' }`.
  const properties: unknown = data === undefined ? own : parseJson(data);
  if (!isMap(properties)) throw new TypeError('The data of an event is a map.');
  track(name, properties, isOn(force));
}

/** Lets the backend link the phone to its product analytics. */
export async function identify(_: ActionRequest, app: AppParts): Promise<undefined> {
  const { store, documents } = app.device;
  const route = await findRoute(documents.routes, store.read('analytics_identify_route') ?? '');
  if (!route) return;
  await callBackend({ target: route.url, method: 'post', parameters: { context: await encodedContext(app) } }, app);
}

const known = ['email', 'phone', 'city', 'state', 'country', 'firstName', 'lastName', 'fullName'];

/** The page knows more of the shopper than the sign-in does. */
export async function updateUser({ parameters = {} }: ActionRequest, { outside }: AppParts): Promise<undefined> {
  const { uuid, accountId, isNewUser } = parameters;
  // A missing parameter adds no key, because spreading `false` adds nothing. `newUser` becomes
  // false for any value but the text "true".
  const changes: JsonMap = {
    ...Object.fromEntries(Object.entries(parameters).filter(([key]) => known.includes(key))),
    ...(uuid !== undefined && { uniqueUserId: uuid }),
    ...(accountId !== undefined && { userId: accountId }),
    ...(isNewUser !== undefined && { newUser: isNewUser === 'true' }),
  };
  await (await outside())?.updateUser(changes);
}
