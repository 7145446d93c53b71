import { type ActionResult, emptyResult } from '../../engine/actions/response';
import type { ActionRequest, AppParts } from './handler';
import { isOn } from './handler';
import { askForPermissions } from './permissions';

/** What pages ask the phone for. Whatever the phone can't do fails, and nobody is told that it was done. */

export async function launchUrl({ parameters = {} }: ActionRequest, { device }: AppParts): Promise<undefined> {
  const { url, forceWeb } = parameters;
  if (url === undefined) return;
  // The browser decides whether a web address opens inside the installed app. Nothing else can.
  if (forceWeb === 'true' && /^\s*(?!https?:)[a-z][a-z\d+.-]*:(?!\d)/i.test(url)) {
    throw new Error('Only web addresses open inside the app.');
  }
  device.openOutside(url);
}

export async function sendEmail({ parameters = {} }: ActionRequest, { device }: AppParts): Promise<undefined> {
  const { email, subject, body } = parameters;
  if (email === undefined) return;
  const fields = Object.entries({ subject, body }).flatMap(([name, text]) => (text ? `${name}=${encoded(text)}` : []));
  const address = encoded(email).replaceAll('%40', '@').replaceAll('%2C', ',');
  device.openOutside(`mailto:${address}${fields.length > 0 ? `?${fields.join('&')}` : ''}`);
}

/** Escapes that are there already stay. */
function encoded(text: string): string {
  return encodeURIComponent(text).replace(/%25([\da-f]{2})/gi, '%$1');
}

export async function copyText({ parameters = {} }: ActionRequest, { device }: AppParts): Promise<undefined> {
  if (parameters.text !== undefined) await (await device.phone()).copyText(parameters.text);
}

export async function shareText({ parameters = {} }: ActionRequest, { device }: AppParts): Promise<undefined> {
  if (parameters.text !== undefined) await (await device.phone()).shareText(parameters.text);
}

export async function openStore({ parameters = {} }: ActionRequest, { device }: AppParts): Promise<undefined> {
  device.openStore(parameters.androidAppId);
}

/** A browser has no question for a review of its own, so only the store's page is left. */
export async function openStoreReview({ parameters = {} }: ActionRequest, { device }: AppParts): Promise<undefined> {
  if (!isOn(parameters.isInternal)) device.openStore();
}

export async function launchSettings(): Promise<undefined> {
  throw new Error('A browser opens no settings of the phone.');
}

/** Puts an event into the phone's calendar, and says whether that went well. */
export async function addToCalendar({ parameters = {} }: ActionRequest, app: AppParts): Promise<ActionResult> {
  const { title, start, end, allDay, description, location, failMessage, successMessage } = parameters;
  let isAdded = false;
  if (title !== undefined && start !== undefined && end !== undefined) {
    try {
      const event = { title, start, end, allDay: allDay === 'true', description, location };
      isAdded = await askForPermissions(['calendar'], parameters, app);
      if (isAdded) (await app.device.phone()).addToCalendar(event);
    } catch (error) {
      isAdded = false;
      app.report(error);
    }
  }
  const message = isAdded ? successMessage : failMessage;
  if (message) app.messages.show({ message, style: isAdded ? 'info' : 'error' });
  return { ...emptyResult, failed: !isAdded };
}
