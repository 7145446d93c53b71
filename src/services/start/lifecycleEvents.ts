import { appInfo } from '../../platform/appInfo';
import { isRecent } from '../../platform/isRecent';
import { delay } from '../../platform/timeLimits';
import type { JsonMap } from '../../records/codecs';
import type { AppServices } from '../appServices';
import { readSettingForOsAndApp } from '../configuration/sections';
import { isTrackingOnWithNeededConsent } from '../consent/permissions';

/** The key of the setting that stores the app version that was last reported to the third-party services. */
const versionKey = 'persistent:app_version';

/**
 * Reports a new installation or update, unless this was done before, and then reports that the app was opened. If no
 * third-party service may receive these events yet, they are reported later, possibly on another visit.
 */
export async function reportInstallOrUpdateAndOpening(app: AppServices): Promise<void> {
  const { lifecycle } = app;
  if (!(await mayAnyServiceTrack(app))) return;
  await trackInstallationOrUpdate(app);
  if (lifecycle.hasJustOpened && trackVisit('App Opened', app)) lifecycle.hasJustOpened = false;
}

/** Reports the installation at the first start, and an update at the first start of each new version. */
async function trackInstallationOrUpdate(app: AppServices): Promise<void> {
  const { navigation, sections } = app;
  const { store } = app.device;
  const reportedVersion = store.read(versionKey);
  store.write(versionKey, appInfo.version);
  if (reportedVersion === undefined) {
    // The shop's settings name the media source that counts as a referral.
    const referralSource = readSettingForOsAndApp(
      await sections.readAfterDueRefresh('marketing_analytics'),
      'referrerMediaSource',
    );
    const isReferral = normalizeName(referralSource) === normalizeName(navigation.mediaSource ?? organic);
    trackLifecycleEvent('App Installed', app, { is_referral: isReferral });
  } else if (reportedVersion !== appInfo.version) {
    trackLifecycleEvent('App Updated', app);
  }
}

/**
 * Reports "App Opened" when the shopper comes back to the app, unless the shopper only left it to sign in or to answer
 * a permission dialog.
 */
export function reportAppOpenedOnNewVisit(app: AppServices): void {
  const { lifecycle, device } = app;
  if (!device.isOnline() || lifecycle.isSigningIn || lifecycle.isAskingPermissionOrHasJustAsked) return;
  trackVisit('App Opened', app);
}

/** Reports that the shopper has left the app, unless they only left it to sign in. */
export function reportAppLeftUnlessSigningIn(app: AppServices): void {
  const { lifecycle, device } = app;
  if (!device.isOnline() || lifecycle.isSigningIn) return;
  trackVisit('App Backgrounded', app);
}

/** If the shopper leaves the app and returns within this time, the app only reports that they left. */
const sameVisitMs = 300;

/** Reports that the shopper has opened or left the app. Returns false if such an event was reported just before. */
function trackVisit(name: 'App Opened' | 'App Backgrounded', app: AppServices): boolean {
  const { lifecycle } = app;
  if (isRecent(lifecycle.lastVisitEventAt, sameVisitMs)) return false;
  lifecycle.lastVisitEventAt = Date.now();
  trackLifecycleEvent(name, app);
  return true;
}

/**
 * Sends all queued events before a sign-out or a change of country, while the consent that they depend on is still
 * valid. Waits until the requests are sent, but not for the responses.
 */
export async function startSendingQueuedEvents(
  { outsideServices, report }: AppServices,
  { isSignOut = false } = {},
): Promise<void> {
  const flushing = outsideServices().then(async (services) => {
    if (isSignOut) await services?.clearRiskAccount();
    await services?.sendAllowedMessagesAndDropOthers();
  });
  await Promise.race([flushing.catch(report), delay(0)]);
}

async function mayAnyServiceTrack(app: AppServices): Promise<boolean> {
  const services = ['analytics', 'notification', 'marketing_analytics'] as const;
  const sections = await Promise.all(services.map((name) => app.sections.readAfterDueRefresh(name)));
  return (
    sections.some(({ shouldTrackAllEvents }) => shouldTrackAllEvents === true) ||
    isTrackingOnWithNeededConsent('targeting', app)
  );
}

const organic = 'organic';

/**
 * Reports an event of the app itself, even if the shop's settings turn product analytics off. The rules for the
 * shopper's consent still apply.
 */
function trackLifecycleEvent(name: string, { navigation, track }: AppServices, details: JsonMap = {}): void {
  const properties = {
    os: appInfo.os,
    media_source: navigation.mediaSource ?? organic,
    referrer: navigation.latestReferrerPath ?? '/',
    app_version: appInfo.version,
    ...details,
  };
  track(name, properties, { evenIfTurnedOff: true });
}

function normalizeName(name: unknown): string | undefined {
  return typeof name === 'string' ? name.trim().toLowerCase() : undefined;
}
