import { retryUntilLoaded } from '../../platform/loadChunk';
import { isTrue, pushKey, sessionKey } from '../../platform/settings';
import type { AppServices } from '../appServices';
import { sendUnsentChoices } from '../consent/sendUnsentChoices';
import { trackStart } from './lifecycleEvents';

/**
 * What begins once the first page is there: outside services, and all else that can wait. They begin in this order, and
 * none waits for another. After a sign-out they begin again.
 */
const services: readonly ((app: AppServices) => Promise<unknown>)[] = [
  keepSections,
  renewTokens,
  startOutsideServices,
  sendUnsentChoices,
];

export function startServicesAfterFirstPage(app: AppServices): void {
  app.lifecycle.markFirstPageShown();
  for (const begin of services) retryUntilLoaded(() => begin(app)).catch(app.report);
}

/** However soon the shopper leaves, the next start has them. */
async function keepSections({ sections }: AppServices): Promise<void> {
  await sections.startStoring();
}

/**
 * Whoever opens the app now and then stays signed in. Not at each start: refresh tokens work once, and whoever closes
 * the app before the answer has come loses it.
 */
async function renewTokens({ session, device }: AppServices): Promise<void> {
  const tokens = await session.readTokens();
  if (!tokens || session.wasRenewedRecently(tokens)) return;
  const { isAging } = await import('../session/tokens');
  if (isAging(tokens, device) || isTrue(device.store.read(sessionKey))) await session.renewTokens(tokens.token);
}

/** Also whenever the shopper has allowed or forbidden something. */
export async function startOutsideServices(app: AppServices): Promise<void> {
  const services = await app.outsideServices();
  await services?.startAllowedServices();
  if (await app.session.isSignedIn()) app.device.store.write('is_identified', 'true');
  if (services) await trackStart(app);
  // Most shoppers have never been asked, and load nothing for it.
  if (app.device.store.read(pushKey)) await (await import('../actions/push')).renewPushRegistration(app);
}
