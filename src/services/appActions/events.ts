import { parameter } from '../../engine/actions/parameters';
import { findRoute } from '../../network/routes';
import { readHomeAndSpecialPagePaths } from '../../network/specialRoutes';
import { required } from '../../records/codecs';
import { appAction, otherParameters } from '../actions/appAction';
import { callBackend } from '../actions/loadPage';
import { encodeAnalyticsContext } from '../outside/context';
import { isTargetingOnWithNeededConsent } from '../outside/eventRules';
import { emptyAnalyticsContext } from '../outside/identifiers';

/** Actions that report to analytics services, as far as the shopper has agreed to that. */
export const actions = {
  /** Reports an event to analytics services, as far as the shopper has agreed to that. */
  'action:track_event': appAction(
    {
      /** The name of the event. With an empty name nothing is reported. */
      name: required(parameter.text()),
      /** The properties of the event, as a JSON string. */
      data: parameter.map(),
      /** If `data` is missing, all other parameters are the properties of the event. */
      '*': otherParameters(),
      /**
       * Reports the event even if the shop has turned product analytics off. Without the shopper's consent, only events
       * that the shop's settings exempt from consent are reported.
       */
      force: parameter.boolean(false),
      /**
       * Ignored. The app adds this parameter itself. It is only declared here so that it doesn't become a property of
       * the event.
       */
      contextId: parameter.text(),
    },
    async ({ name, '*': ownParameters, data = ownParameters, force }, { track }) => {
      if (name) track(name, data, { evenIfTurnedOff: force });
    },
  ),

  /**
   * Sends the phone's analytics data to the `analyticsIdentifyRoute` of the configuration, so that the backend can link
   * this data to the shopper.
   */
  'action:identify': appAction({}, async (_, app) => {
    const { store, documents } = app.device;
    const route = await findRoute(documents.routes, readHomeAndSpecialPagePaths(store).analyticsIdentify ?? '');
    if (!route) return;
    const isAllowed = await isTargetingOnWithNeededConsent(app);
    const context = isAllowed ? await encodeAnalyticsContext(app.device) : emptyAnalyticsContext;
    await callBackend({ url: route.url, type: 'post', parameters: { context } }, app);
  }),

  /** Tells analytics services what the backend knows about the shopper. */
  'action:update_user_properties': appAction(
    {
      /** The shopper's id in the analytics services. */
      uuid: parameter.text(),
      /** The shopper's id in the shop. */
      accountId: parameter.text(),
      email: parameter.text(),
      phone: parameter.text(),
      city: parameter.text(),
      state: parameter.text(),
      country: parameter.text(),
      firstName: parameter.text(),
      lastName: parameter.text(),
      fullName: parameter.text(),
      isNewUser: parameter.exactBoolean(),
    },
    async ({ uuid, accountId, isNewUser, ...traits }, { outsideServices }) => {
      const changes = { ...traits, uniqueUserId: uuid, userId: accountId, newUser: isNewUser };
      await (await outsideServices())?.sendAllTraitsWithChanges(changes);
    },
  ),
};
