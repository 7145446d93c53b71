import { parameter } from '../../engine/actions/parameters';
import { findRoute } from '../../network/routes';
import { specialRoutes } from '../../network/specialRoutes';
import { required } from '../../records/kinds';
import { action, others } from '../actions/action';
import { callBackend } from '../actions/loading';
import { encodedContext } from '../outside/context';

/** What the outside services hear, as far as the shopper lets them. */
export const actions = {
  /** Tells the outside services what has happened. */
  'action:track_event': action(
    {
      name: required(parameter.text()),
      /** The properties of the event, as a JSON text. */
      data: parameter.map(),
      /** Without "data" these are its properties. */
      '*': others(),
      /** The event needs no consent where the shop has said so. */
      force: parameter.truth(false),
      /** Is no property. */
      contextId: parameter.text(),
    },
    async ({ name, '*': own, data = own, force }, { track }) => {
      if (name) track(name, data, force);
    },
  ),

  /** Lets the backend link the phone to its product analytics, at "analyticsIdentifyRoute" of the configuration. */
  'action:identify': action({}, async (_, app) => {
    const { store, documents } = app.device;
    const route = await findRoute(documents.routes, specialRoutes(store).analyticsIdentify ?? '');
    if (!route) return;
    const parameters = { context: await encodedContext(app) };
    await callBackend({ url: route.url, type: 'post', parameters }, app);
  }),

  /** Tells the outside services what the page knows of the shopper, who knows more than the sign-in. */
  'action:update_user_properties': action(
    {
      /** By which the services know the shopper. */
      uuid: parameter.text(),
      /** By which the shop does. */
      accountId: parameter.text(),
      email: parameter.text(),
      phone: parameter.text(),
      city: parameter.text(),
      state: parameter.text(),
      country: parameter.text(),
      firstName: parameter.text(),
      lastName: parameter.text(),
      fullName: parameter.text(),
      isNewUser: parameter.exactTruth(),
    },
    async ({ uuid, accountId, isNewUser, ...known }, { outside }) => {
      const changes = { ...known, uniqueUserId: uuid, userId: accountId, newUser: isNewUser };
      await (await outside())?.updateUser(changes);
    },
  ),
};
