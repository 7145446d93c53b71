import { appInfo } from '../../platform/appInfo';
import type { JsonMap } from '../../records/kinds';
import type { AppParts } from '../actions/handler';
import { settingOfApp } from '../configuration/sections';

/** Tells once that the app has been installed, updated and opened. */
export async function tellOfStart(app: AppParts): Promise<void> {
  const { life, navigation, sections, track } = app;
  if (life.isNew) {
    life.isNew = false;
    const referrer = settingOfApp(await sections.read('marketing_analytics'), 'referrerMediaSource');
    const isReferral = plain(referrer) === plain(navigation.mediaSource ?? organic);
    track('App Installed', { ...eventData(app), is_referral: isReferral });
  }
  if (life.isUpdated) {
    life.isUpdated = false;
    track('App Updated', eventData(app));
  }
  if (life.hasJustOpened && life.isEventDue()) {
    life.hasJustOpened = false;
    track('App Opened', eventData(app));
  }
}

/** Without a network nothing is told, not even later. */
export function tellOfReturn(app: AppParts): void {
  const { life, device, track } = app;
  if (!device.isOnline() || life.isSigningIn || life.isAsking) return;
  if (life.isEventDue()) track('App Opened', eventData(app));
}

export function tellOfLeaving(app: AppParts): void {
  const { life, device, track } = app;
  if (device.isOnline() && !life.isSigningIn && life.isEventDue()) track('App Backgrounded', eventData(app));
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
