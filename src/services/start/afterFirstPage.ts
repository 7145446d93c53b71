import { retryWhileCodeFailsToLoad } from '../../platform/loadChunk';
import { isTrueIgnoringCase, pushKey, sessionKey } from '../../platform/settings';
import type { AppServices } from '../appServices';
import { sendUnsentContactChoices } from '../consent/sendUnsentContactChoices';
import { reportInstallOrUpdateAndOpening } from './lifecycleEvents';

/**
 * Functions that run after the first page has appeared, such as starting the third-party services. They are called in
 * this order, and don't wait for each other. After a sign-out, they are called again.
 */
const services: readonly ((app: AppServices) => Promise<unknown>)[] = [
  startStoringSections,
  renewAgingTokens,
  applyConsent,
  sendUnsentContactChoices,
];

/** Starts everything that waits until the first page has appeared. */
export function startBackgroundTasks(app: AppServices): void {
  for (const begin of services) retryWhileCodeFailsToLoad(() => begin(app)).catch(app.report);
}

/**
 * Stores the settings for the next start. This runs before the other services start, because the shopper may close the
 * app soon.
 */
async function startStoringSections({ sections }: AppServices): Promise<void> {
  await sections.storeNowAndAfterChanges();
}

/**
 * Renews the tokens when half of their lifetime is over, so that even shoppers who rarely open the app stay signed in.
 * The tokens aren't renewed at every start, because a refresh token works only once: if the shopper closes the app
 * before the response arrives, the new refresh token is lost.
 */
async function renewAgingTokens({ session, device }: AppServices): Promise<void> {
  const tokens = await session.readStoredTokens();
  if (!tokens || session.wasRenewalTriedRecently(tokens)) return;
  const { isPastHalfOfLifetime } = await import('../session/tokens');
  const wasPostponed = isTrueIgnoringCase(device.store.read(sessionKey));
  if (isPastHalfOfLifetime(tokens, device) || wasPostponed) await session.renewTokens(tokens.token);
}

/**
 * Starts the third-party services and push messages that the shopper allows, and stops the others. Also called when the
 * shopper changes their consent.
 */
export async function applyConsent(app: AppServices): Promise<void> {
  const outsideServices = await app.outsideServices();
  await outsideServices?.startOrStopServicesByConsent();
  await outsideServices?.identifyOrForgetUser();
  // The services know the shopper now, so the next page doesn't have to identify them again.
  if (await app.session.isSignedIn()) app.device.store.write('is_identified', 'true');
  if (outsideServices) await reportInstallOrUpdateAndOpening(app);
  // Load the code for push messages only if the shopper was ever asked about them. Most shoppers never were.
  if (app.device.store.read(pushKey)) await (await import('../actions/push')).resumeOrPausePush(app);
}
