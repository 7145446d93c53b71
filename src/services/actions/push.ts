import { type ActionResult, emptyResult, failedResult } from '../../engine/actions/response';
import { pushKey } from '../../platform/settings';
import type { AppServices } from '../appServices';
import { settingForApp } from '../configuration/sections';
import { requestPermissions } from './permissions';

/**
 * Lets messages of the shop reach this phone, if the shopper permits it. It fails when none would come: then nobody is
 * asked for nothing.
 */
export async function registerForPush(app: AppServices): Promise<ActionResult> {
  const { push } = await app.device.loadPhone();
  if (!(await mayIdentifyToEngagement(app)) || !(await readPublicKey(app)) || !(await push.isAvailable()))
    return failedResult;
  const isPermitted = await requestPermissions(['notification'], {}, app);
  app.device.store.write(pushKey, isPermitted ? 'on' : 'refused');
  return isPermitted && (await sendPushToken(app)) ? emptyResult : failedResult;
}

/** Nobody is asked on the first page, nor again after a no. */
export async function registerForPushUnlessRefused(app: AppServices): Promise<void> {
  const { navigation, device } = app;
  if (navigation.previousPath === undefined) return;
  const { isPermitted } = await device.loadPhone();
  if (device.store.read(pushKey) === 'refused' && !(await isPermitted('notification'))) return;
  await registerForPush(app);
}

/** Browsers change a phone's address now and then, shops their key, and shoppers their mind. */
export async function renewPushRegistration(app: AppServices): Promise<void> {
  const { device, session } = app;
  const state = device.store.read(pushKey);
  const isWanted = state === 'on' || (state === 'paused' && (await session.isSignedIn()));
  if (!isWanted) return;
  const { isPermitted } = await device.loadPhone();
  if (!(await mayIdentifyToEngagement(app)) || !(await isPermitted('notification'))) return pausePush(app);
  device.store.write(pushKey, 'on');
  await sendPushToken(app);
}

/** Messages for whoever signs out are not for the next one to read. */
export async function pausePushOnSignOut(app: AppServices): Promise<void> {
  if (app.sections.readNow('notification').wipeToken === false) return;
  await pausePush(app);
  await (await app.device.loadPhone()).push.clear();
}

async function pausePush({ device }: AppServices): Promise<void> {
  if (device.store.read(pushKey) !== 'on') return;
  device.store.write(pushKey, 'paused');
  await (await device.loadPhone()).push.unsubscribe();
}

/** The engagement service sends the messages. False when there is no way for them. */
async function sendPushToken(app: AppServices): Promise<boolean> {
  const { push } = await app.device.loadPhone();
  const address = await push.subscribe(await readPublicKey(app));
  // That may take long, and the shopper has signed out meanwhile.
  if (!address || app.device.store.read(pushKey) !== 'on') return false;
  await (await app.outsideServices())?.registerPushToken(address);
  return true;
}

async function mayIdentifyToEngagement(app: AppServices): Promise<boolean> {
  return (await (await app.outsideServices())?.engagement.mayIdentify()) ?? false;
}

async function readPublicKey({ sections }: AppServices): Promise<string> {
  return String(settingForApp(await sections.readFresh('notification'), 'senderId') ?? '');
}
