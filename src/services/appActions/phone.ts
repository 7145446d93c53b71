import { parameter } from '../../engine/actions/parameters';
import { emptyResult, failedResult } from '../../engine/actions/response';
import { required } from '../../records/kinds';
import { action } from '../actions/action';
import { askForPermissions, refusal } from '../actions/permissions';

/** What pages ask the phone for. Whatever the phone can't do fails, and nobody is told that it was done. */
export const actions = {
  /** Opens an address outside the app: a web page, "mailto:" or "tel:". */
  'action:launch_url': action(
    {
      /** Without a scheme it is a web address. */
      url: required(parameter.text()),
      /** Takes web addresses only. The browser decides whether they open inside the installed app. */
      forceWeb: parameter.exactTruth(false),
    },
    async ({ url, forceWeb }, { device }) => {
      if (forceWeb && /^\s*(?!https?:)[a-z][a-z\d+.-]*:(?!\d)/i.test(url)) {
        throw new Error('Only web addresses open inside the app.');
      }
      device.openOutside(url);
    },
  ),

  /** Begins a letter in the phone's mail app. */
  'action:send_email': action(
    {
      /** Several have commas between them. */
      email: required(parameter.text()),
      subject: parameter.text(),
      body: parameter.text(),
    },
    async ({ email, subject, body }, { device }) => {
      const fields = Object.entries({ subject, body }).flatMap(([name, text]) =>
        text ? `${name}=${encoded(text)}` : [],
      );
      const address = encoded(email).replaceAll('%40', '@').replaceAll('%2C', ',');
      device.openOutside(`mailto:${address}${fields.length > 0 ? `?${fields.join('&')}` : ''}`);
    },
  ),

  /** Copies a text, to be pasted anywhere. It fails when the phone refuses. */
  'action:send_to_clipboard': action({ text: required(parameter.text()) }, async ({ text }, { device }) => {
    await (await device.phone()).copyText(text);
  }),

  /** Lets the shopper send a text with another app. It fails when the phone has none for it. */
  'action:share_text': action({ text: required(parameter.text()) }, async ({ text }, { device }) => {
    await (await device.phone()).shareText(text);
  }),

  /** Opens the page of an app in the phone's store. */
  'action:open_store': action(
    {
      /** This app when not given. */
      androidAppId: parameter.text(),
    },
    async ({ androidAppId }, { device }) => {
      device.openStore(androidAppId);
    },
  ),

  /** Opens this app's page in the phone's store, where shoppers leave a review. */
  'action:open_store_review': action(
    {
      /** Asks inside the app. A browser has no such question, so nothing happens. */
      isInternal: parameter.truth(false),
    },
    async ({ isInternal }, { device }) => {
      if (!isInternal) device.openStore();
    },
  ),

  /** Fails: a browser opens no settings of the phone. */
  'action:launch_settings': action({}, async () => {
    throw new Error('A browser opens no settings of the phone.');
  }),

  /** Puts an event into the phone's calendar. It fails without a title and both times. */
  'action:add_to_calendar': action(
    {
      title: parameter.text(),
      /** "2027-01-04T18:00", with a time zone or in the shopper's own. */
      start: parameter.text(),
      end: parameter.text(),
      /** Only the days count. */
      allDay: parameter.exactTruth(false),
      description: parameter.text(),
      location: parameter.text(),
      /** Is said when the event is in the calendar. */
      successMessage: parameter.text(),
      /** Is said when it isn't. */
      failMessage: parameter.text(),
      ...refusal,
    },
    async ({ title, start, end, successMessage, failMessage, ...more }, app) => {
      let isAdded = false;
      if (title !== undefined && start !== undefined && end !== undefined) {
        try {
          isAdded = await askForPermissions(['calendar'], more, app);
          if (isAdded) (await app.device.phone()).addToCalendar({ ...more, title, start, end });
        } catch (error) {
          isAdded = false;
          app.report(error);
        }
      }
      const message = isAdded ? successMessage : failMessage;
      if (message) app.messages.show({ message, style: isAdded ? 'info' : 'error' });
      return isAdded ? emptyResult : failedResult;
    },
  ),

  /** Asks the shopper for what a page needs. It fails when one thing is refused. */
  'action:request_permission': action(
    {
      /** "camera", "microphone", "location", "notification", "calendar", "photos" or "storage", with commas between them. */
      permissionList: required(parameter.texts()),
      ...refusal,
    },
    async ({ permissionList, ...texts }, app) =>
      (await askForPermissions(permissionList, texts, app)) ? emptyResult : failedResult,
  ),
};

/** Escapes that are there already stay. */
function encoded(text: string): string {
  return encodeURIComponent(text).replace(/%25([\da-f]{2})/gi, '%$1');
}
