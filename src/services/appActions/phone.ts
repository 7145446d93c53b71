import { parameter } from '../../engine/actions/parameters';
import { emptyResult, failedResult } from '../../engine/actions/response';
import { required } from '../../records/codecs';
import { appAction } from '../actions/appAction';
import { refusalParameters, requestPermissions } from '../actions/permissions';

/** Actions that use functions of the phone. An action fails if the phone doesn't have the function. */
export const actions = {
  /** Opens a URL outside the app: a web page, or the phone's app for "mailto:" or "tel:". */
  'action:launch_url': appAction(
    {
      /** The URL. Without a scheme such as "tel:" it is a web address. */
      url: required(parameter.text()),
      /**
       * If true, the action fails for URLs that aren't web addresses, such as "tel:" links. The parameter doesn't
       * decide whether the page opens inside the installed app: the browser does.
       */
      forceWeb: parameter.exactBoolean(false),
    },
    async ({ url, forceWeb }, { device }) => {
      // In "shop.example:8080", a port follows the colon, so "shop.example" is no scheme.
      const hasOtherScheme = /^\s*(?!https?:)[a-z][a-z\d+.-]*:(?!\d)/i.test(url);
      if (forceWeb && hasOtherScheme)
        throw new Error('Only URLs that begin with http:// or https:// open inside the app.');
      device.openExternally(url);
    },
  ),

  /** Opens a new email in the phone's mail app. */
  'action:send_email': appAction(
    {
      /** The email address of the recipient. Separate several addresses with commas. */
      email: required(parameter.text()),
      subject: parameter.text(),
      body: parameter.text(),
    },
    async ({ email, subject, body }, { device }) => {
      const fields = Object.entries({ subject, body }).flatMap(([name, text]) =>
        text ? `${name}=${encodeUnlessEscaped(text)}` : [],
      );
      const address = encodeUnlessEscaped(email).replaceAll('%40', '@').replaceAll('%2C', ',');
      device.openExternally(`mailto:${address}${fields.length > 0 ? `?${fields.join('&')}` : ''}`);
    },
  ),

  /** Copies a text to the clipboard. The action fails if the phone doesn't allow it. */
  'action:send_to_clipboard': appAction({ text: required(parameter.text()) }, async ({ text }, { device }) => {
    await (await device.loadPhone()).copyText(text);
  }),

  /** Opens the phone's share menu with a text. The action fails if the phone has no such menu. */
  'action:share_text': appAction({ text: required(parameter.text()) }, async ({ text }, { device }) => {
    await (await device.loadPhone()).shareTextOrThrow(text);
  }),

  /** Opens the page of an app in the phone's app store. */
  'action:open_store': appAction(
    {
      /** The package name of the app, such as "example.shop.courier". Default: this app. */
      androidAppId: parameter.text(),
    },
    async ({ androidAppId }, { device }) => {
      device.openAppStore(androidAppId);
    },
  ),

  /** Opens the page of this app in the phone's app store, where shoppers can write a review. */
  'action:open_store_review': appAction(
    {
      /** If true, nothing happens: browsers can't ask for a review inside the app. */
      isInternal: parameter.boolean(false),
    },
    async ({ isInternal }, { device }) => {
      if (!isInternal) device.openAppStore();
    },
  ),

  /**
   * Always fails, because a browser can't open the settings of the phone. Use `openPageFail` to explain to shoppers
   * what to do.
   */
  'action:launch_settings': appAction({}, async () => {
    throw new Error("A browser can't open the phone's settings.");
  }),

  /** Creates a calendar event. The action fails if the title, the start or the end is missing. */
  'action:add_to_calendar': appAction(
    {
      title: parameter.text(),
      /** When the event starts, such as "2027-01-04T18:00". Without a time zone, the shopper's own is used. */
      start: parameter.text(),
      /** When the event ends, in the same format as `start`. */
      end: parameter.text(),
      /** Creates an event for whole days. The times in `start` and `end` are ignored. */
      allDay: parameter.exactBoolean(false),
      description: parameter.text(),
      location: parameter.text(),
      /** The message to show when the event was created. */
      successMessage: parameter.text(),
      /** The message to show if the action fails. */
      failMessage: parameter.text(),
      ...refusalParameters,
    },
    async ({ title, start, end, successMessage, failMessage, ...options }, app) => {
      const addEvent = async () => {
        if (title === undefined || start === undefined || end === undefined) return false;
        if (!(await requestPermissions(['calendar'], options, app))) return false;
        (await app.device.loadPhone()).downloadCalendarFile({ ...options, title, start, end });
        return true;
      };
      const isAdded = await addEvent().catch(app.report);
      const message = isAdded ? successMessage : failMessage;
      if (message) app.messages.showOrPostpone({ message, style: isAdded ? 'info' : 'error' });
      return isAdded ? emptyResult : failedResult;
    },
  ),

  /** Asks the shopper for permissions that a page needs. The action fails if one of them is denied. */
  'action:request_permission': appAction(
    {
      /**
       * The permissions, separated by commas: "camera", "microphone", "location", "notification", "calendar", "photos"
       * or "storage".
       */
      permissionList: required(parameter.texts()),
      ...refusalParameters,
    },
    async ({ permissionList, ...texts }, app) =>
      (await requestPermissions(permissionList, texts, app)) ? emptyResult : failedResult,
  ),
};

/** Escapes a text for a URL. Parts that are already escaped, such as "%20", stay as they are. */
function encodeUnlessEscaped(text: string): string {
  return encodeURIComponent(text).replace(/%25([\da-f]{2})/gi, '%$1');
}
