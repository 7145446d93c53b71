import { type ActionResult, emptyResult, failedResult } from '../../engine/actions/response';
import { pushKey } from '../../platform/settings';
import type { AppServices } from '../appServices';
import { readSettingForOsAndApp } from '../configuration/sections';
import { requestPermissions } from './permissions';

/**
 * Registers the phone for push messages, if the shopper permits it. If the phone or the shop can't use push messages,
 * the action fails without asking.
 */
export async function registerForPush(app: AppServices): Promise<ActionResult> {
  const { push } = await app.device.loadPhone();
  const isPossible =
    (await mayIdentifyToEngagement(app)) && (await readPublicKey(app)) && (await push.isPushAvailable());
  if (!isPossible) return failedResult;
  const isPermitted = await requestPermissions(['notification'], {}, app);
  app.device.store.write(pushKey, isPermitted ? 'on' : 'refused');
  return isPermitted && (await subscribeToPush(app)) ? emptyResult : failedResult;
}

/**
 * Asks whether the shop may send push messages, and registers for them. Does nothing on the first page of a visit, and
 * after the shopper has refused.
 */
export async function offerPushUnlessFirstPageOrRefused(app: AppServices): Promise<void> {
  const { navigation, device } = app;
  if (navigation.latestReferrerPath === undefined) return;
  const { hasPermission } = await device.loadPhone();
  if (device.store.read(pushKey) === 'refused' && !(await hasPermission('notification'))) return;
  await registerForPush(app);
}

/**
 * Updates the registration for push messages. Since the last start, the phone's push address, the shop's key or the
 * shopper's permission may have changed.
 */
export async function resumeOrPausePush(app: AppServices): Promise<void> {
  const { device, session } = app;
  const state = device.store.read(pushKey);
  // A sign-out pauses push messages. They continue when a shopper has signed in again.
  const isWanted = state === 'on' || (state === 'paused' && (await session.isSignedIn()));
  if (!isWanted) return;
  const { hasPermission } = await device.loadPhone();
  if (!(await mayIdentifyToEngagement(app)) || !(await hasPermission('notification'))) return pausePush(app);
  device.store.write(pushKey, 'on');
  await subscribeToPush(app);
}

/**
 * Stops push messages when the shopper signs out. Otherwise the next person who uses the phone could read them. With
 * the shop's setting `wipeToken: false`, push messages continue after the sign-out.
 */
export async function pausePushAndCloseNotifications(app: AppServices): Promise<void> {
  if (app.sections.readNowAndRefreshIfOutdated('notification').wipeToken === false) return;
  await pausePush(app);
  await (await app.device.loadPhone()).push.closeNotifications();
}

async function pausePush({ device }: AppServices): Promise<void> {
  if (device.store.read(pushKey) !== 'on') return;
  device.store.write(pushKey, 'paused');
  await (await device.loadPhone()).push.unsubscribeFromPush();
}

/**
 * Sends the phone's push address to the engagement service, which sends the messages. Returns false if the phone can't
 * receive messages.
 */
async function subscribeToPush(app: AppServices): Promise<boolean> {
  const { push } = await app.device.loadPhone();
  const address = await push.subscribeToPush(await readPublicKey(app));
  // The subscription may take long. If the shopper has signed out in the meantime, the address is not sent.
  if (!address || app.device.store.read(pushKey) !== 'on') return false;
  await (await app.outsideServices())?.registerPushTokenWhereAllowed(address);
  return true;
}

async function mayIdentifyToEngagement(app: AppServices): Promise<boolean> {
  return (await (await app.outsideServices())?.engagement.mayIdentifyBySettingsOrConsent()) ?? false;
}

async function readPublicKey({ sections }: AppServices): Promise<string> {
  return String(readSettingForOsAndApp(await sections.readAfterDueRefresh('notification'), 'senderId') ?? '');
}
