import { retryUntilLoaded } from '../../platform/loadChunk';
import { isTrue, pushKey, sessionKey } from '../../platform/settings';
import { sendUnsentChoices } from '../consent/unsent';
import type { AppParts } from '../parts';
import { tellOfStart } from './lifeEvents';

/**
 * What begins once the first page is there: outside services, and all else that can wait. They begin in this order, and
 * none waits for another. After a sign-out they begin again.
 */
const services: readonly ((app: AppParts) => Promise<unknown>)[] = [
  keepSections,
  renewTokens,
  tellOutside,
  sendUnsentChoices,
];

export function beginServices(app: AppParts): void {
  app.life.calmDown();
  for (const begin of services) retryUntilLoaded(() => begin(app)).catch(app.report);
}

/** However soon the shopper leaves, the next start has them. */
async function keepSections({ sections }: AppParts): Promise<void> {
  await sections.keep();
}

/**
 * Whoever opens the app now and then stays signed in. Not at each start: refresh tokens work once, and whoever closes
 * the app before the answer has come loses it.
 */
async function renewTokens({ session, device }: AppParts): Promise<void> {
  const tokens = await session.tokens();
  if (!tokens || session.isRenewed(tokens)) return;
  const { isAging } = await import('../session/tokens');
  if (isAging(tokens, device) || isTrue(device.store.read(sessionKey))) await session.renew(tokens.token);
}

/** Also whenever the shopper has allowed or forbidden something. */
export async function tellOutside(app: AppParts): Promise<void> {
  const services = await app.outside();
  await services?.begin();
  if (await app.session.isSignedIn()) app.device.store.write('is_identified', 'true');
  if (services) await tellOfStart(app);
  // Most shoppers have never been asked, and load nothing for it.
  if (app.device.store.read(pushKey)) await (await import('../actions/push')).renewPush(app);
}
