import { type ActionResult, emptyResult, failedResult } from '../../engine/actions/response';
import { pushKey } from '../../platform/settings';
import { settingOfApp } from '../configuration/sections';
import type { AppParts } from '../parts';
import { askForPermissions } from './permissions';

/**
 * Lets messages of the shop reach this phone, if the shopper permits it. It fails when none would come: then nobody is
 * asked for nothing.
 */
export async function registerForPush(app: AppParts): Promise<ActionResult> {
  const { push } = await app.device.loadPhone();
  if (!(await mayTell(app)) || !(await publicKey(app)) || !(await push.isAvailable())) return failedResult;
  const isPermitted = await askForPermissions(['notification'], {}, app);
  app.device.store.write(pushKey, isPermitted ? 'on' : 'refused');
  return isPermitted && (await tellAddress(app)) ? emptyResult : failedResult;
}

/** Nobody is asked on the first page, nor again after a no. */
export async function offerPush(app: AppParts): Promise<void> {
  const { navigation, device } = app;
  if (navigation.previousPath === undefined) return;
  const { isPermitted } = await device.loadPhone();
  if (device.store.read(pushKey) === 'refused' && !(await isPermitted('notification'))) return;
  await registerForPush(app);
}

/** Browsers change a phone's address now and then, shops their key, and shoppers their mind. */
export async function renewPush(app: AppParts): Promise<void> {
  const { device, session } = app;
  const state = device.store.read(pushKey);
  const isWanted = state === 'on' || (state === 'paused' && (await session.isSignedIn()));
  if (!isWanted) return;
  const { isPermitted } = await device.loadPhone();
  if (!(await mayTell(app)) || !(await isPermitted('notification'))) return pausePush(app);
  device.store.write(pushKey, 'on');
  await tellAddress(app);
}

/** Messages for whoever signs out are not for the next one to read. */
export async function endPush(app: AppParts): Promise<void> {
  if (app.sections.now('notification').wipeToken === false) return;
  await pausePush(app);
  await (await app.device.loadPhone()).push.clear();
}

async function pausePush({ device }: AppParts): Promise<void> {
  if (device.store.read(pushKey) !== 'on') return;
  device.store.write(pushKey, 'paused');
  await (await device.loadPhone()).push.unsubscribe();
}

/** The engagement service sends the messages. False when there is no way for them. */
async function tellAddress(app: AppParts): Promise<boolean> {
  const { push } = await app.device.loadPhone();
  const address = await push.subscribe(await publicKey(app));
  // That may take long, and the shopper has signed out meanwhile.
  if (!address || app.device.store.read(pushKey) !== 'on') return false;
  await (await app.outside())?.registerPushToken(address);
  return true;
}

async function mayTell(app: AppParts): Promise<boolean> {
  return (await (await app.outside())?.engagement.mayIdentify()) ?? false;
}

async function publicKey({ sections }: AppParts): Promise<string> {
  return String(settingOfApp(await sections.read('notification'), 'senderId') ?? '');
}
