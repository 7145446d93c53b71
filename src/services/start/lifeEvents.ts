import { appInfo } from '../../platform/appInfo';
import { delay } from '../../platform/timeLimits';
import type { JsonMap } from '../../records/codecs';
import { settingOfApp } from '../configuration/sections';
import { isGranted } from '../consent/gate';
import type { AppParts } from '../parts';

/** The version of which the outside services know. */
const versionKey = 'persistent:app_version';

/** Tells once that the app has been installed, updated and opened: as soon as somebody may know, in whichever visit. */
export async function tellOfStart(app: AppParts): Promise<void> {
  const { life, navigation, sections, track } = app;
  const { store } = app.device;
  if (!(await isAnyoneListening(app))) return;
  const known = store.read(versionKey);
  store.write(versionKey, appInfo.version);
  if (known === undefined) {
    const referrer = settingOfApp(await sections.read('marketing_analytics'), 'referrerMediaSource');
    const isReferral = plain(referrer) === plain(navigation.mediaSource ?? organic);
    track('App Installed', { ...eventData(app), is_referral: isReferral }, true);
  } else if (known !== appInfo.version) {
    track('App Updated', eventData(app), true);
  }
  if (life.hasJustOpened && life.isEventDue()) {
    life.hasJustOpened = false;
    track('App Opened', eventData(app), true);
  }
}

/** Without a network nothing is told, not even later. */
export function tellOfReturn(app: AppParts): void {
  const { life, device, track } = app;
  if (!device.isOnline() || life.isSigningIn || life.isAsking) return;
  if (life.isEventDue()) track('App Opened', eventData(app), true);
}

export function tellOfLeaving(app: AppParts): void {
  const { life, device, track } = app;
  if (device.isOnline() && !life.isSigningIn && life.isEventDue()) track('App Backgrounded', eventData(app), true);
}

/**
 * Before a sign-out or a change of country: what has happened so far goes out by the rules of now. Afterwards it would
 * have to wait for another consent. It takes a turn until all of it is on its way; nobody waits for the answers.
 */
export async function finishTelling({ outside, report }: AppParts, isSignOut = false): Promise<void> {
  const telling = outside().then((services) => (isSignOut ? services?.forgetUser() : services?.flush()));
  await Promise.race([telling.catch(report), delay(0)]);
}

async function isAnyoneListening(app: AppParts): Promise<boolean> {
  const services = ['analytics', 'notification', 'marketing_analytics'] as const;
  const sections = await Promise.all(services.map((name) => app.sections.read(name)));
  return sections.some(({ shouldTrackAllEvents }) => shouldTrackAllEvents === true) || isGranted('targeting', app);
}

const organic = 'organic';

function eventData({ navigation }: AppParts): JsonMap {
  return {
    os: appInfo.os,
    media_source: navigation.mediaSource ?? organic,
    referrer: navigation.previousPath ?? '/',
    app_version: appInfo.version,
  };
}

function plain(name: unknown): string | undefined {
  return typeof name === 'string' ? name.trim().toLowerCase() : undefined;
}
