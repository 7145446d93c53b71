import type { Texts } from '../../network/dependencies';
import { isRecent } from '../../platform/isRecent';
import { sessionKey } from '../../platform/settings';
import { timeLimits, withTimeout } from '../../platform/timeLimits';
import type { JourneyServer } from './authorizationServer';
import type { SessionDependencies } from './dependencies';
import type { TokenRecord } from './tokens';

/** The minimum time between two attempts to renew the tokens, even if the first one has failed. */
const renewalIntervalMs = 600_000;

/** The session of the signed-in shopper. While nobody is signed in, it loads no code and sends no requests. */
export class Session {
  /** The access token after the latest attempt to renew it, and the time of this attempt. */
  private latestRenewal: { readonly token: string; readonly at: number } | undefined;
  /**
   * Returns the latest tokens from memory, if they can still be used. `cacheTokensForSyncReads` replaces this function when tokens
   * have been read. Until then, it returns undefined.
   */
  private readCachedTokens = (): TokenRecord | undefined => undefined;

  constructor(private readonly dependencies: SessionDependencies) {
    // Open the storage of the tokens early, because opening it takes a moment and the first request needs the tokens.
    if (!this.hasNoStoredSession()) dependencies.device.secrets.read([]).catch(() => {});
  }

  /** Returns undefined if nobody is signed in. */
  async readStoredTokens(): Promise<TokenRecord | undefined> {
    if (this.hasNoStoredSession()) return undefined;
    const { migrateAndReadTokens } = await import('./tokens');
    return migrateAndReadTokens(this.dependencies.device);
  }

  async isSignedIn(): Promise<boolean> {
    return (await this.readStoredTokens()) !== undefined;
  }

  /** Returns the headers that tell the shop's backend who is signed in. An expired token is renewed first. */
  async createTokenHeadersAfterDueRenewal(): Promise<Texts> {
    const tokens = this.hasNoStoredSession() ? undefined : await this.getTokensWithoutWaitingWhenHidden();
    return tokens ? { 'x-token': tokens.token, 'x-token-type': tokens.tokenType } : {};
  }

  /**
   * Replaces the tokens with new ones. If `refusedToken` is given and was already replaced, keeps the newer tokens.
   * Simultaneous calls share one renewal, even in several tabs. Resolves to false if the authorization server refuses,
   * and rejects if it doesn't respond in time. Tokens that arrive later are still used for the next requests.
   */
  async renewTokens(refusedToken?: string): Promise<boolean> {
    if (this.hasNoStoredSession()) return false;
    const isRenewed = await withTimeout(this.requestNewTokens(refusedToken), timeLimits.renewal);
    if (isRenewed === undefined) throw new Error('The authorization server did not respond in time.');
    return isRenewed;
  }

  private async requestNewTokens(refusedToken: string | undefined): Promise<boolean> {
    const { renewTokensUnlessReplaced } = await import('./renewal');
    const tokens = await renewTokensUnlessReplaced(this.dependencies, refusedToken);
    await this.cacheTokensForSyncReads(tokens);
    return tokens !== undefined;
  }

  /**
   * Whether there was a recent attempt to renew these tokens. If the authorization server is down, requests don't wait
   * for another attempt.
   */
  wasRenewalTriedRecently({ token }: TokenRecord): boolean {
    return this.latestRenewal?.token === token && isRecent(this.latestRenewal.at, renewalIntervalMs);
  }

  /**
   * Deletes the tokens, and starts to revoke them at the authorization server. Doesn't wait for the server, so that
   * shoppers can sign out while offline. Resolves to false if there were no tokens, or if they can't be read.
   */
  async deleteTokensIfAnyAndStartRevoking(): Promise<boolean> {
    if (this.hasNoStoredSession()) return false;
    const { device, report } = this.dependencies;
    const { migrateAndReadTokens, deleteTokens } = await import('./tokens');
    const tokens = await migrateAndReadTokens(device).catch(report);
    await deleteTokens(device);
    if (!tokens) return false;
    this.revokeTokens(tokens).catch(report);
    return true;
  }

  private async revokeTokens(tokens: TokenRecord): Promise<void> {
    const { revokeTokens } = await import('./authorizationServer');
    await revokeTokens(await this.buildAuthorizationServerForJourney(tokens.tokenJourney), tokens);
  }

  /** Returns the URLs of the authorization server for a journey. */
  async buildAuthorizationServerForJourney(journey: string): Promise<JourneyServer> {
    const { getServerUrlsAndClientId } = await import('./authorizationServer');
    return getServerUrlsAndClientId(journey, this.dependencies);
  }

  /**
   * Returns the stored tokens, and renews them first if they have expired. If the app is hidden in the meantime,
   * returns the cached tokens at once. The phone may soon close a hidden app, and a request that still waits for tokens
   * would never be sent.
   */
  private getTokensWithoutWaitingWhenHidden(): Promise<TokenRecord | undefined> {
    return new Promise((resolve, reject) => {
      const unsubscribe = this.dependencies.device.onHidden(() => {
        const tokens = this.readCachedTokens();
        if (tokens) resolve(tokens);
      });
      this.readTokensAndTryRenewalIfExpired().finally(unsubscribe).then(resolve, reject);
    });
  }

  /**
   * Returns the stored tokens. If they have expired, tries to renew them first, and returns the old ones if that fails.
   */
  private async readTokensAndTryRenewalIfExpired(): Promise<TokenRecord | undefined> {
    const { needsRenewalBeforeUse } = await import('./tokens');
    const tokens = await this.loadAndCacheTokens();
    const isRenewalDue =
      tokens && needsRenewalBeforeUse(tokens, this.dependencies.device) && !this.wasRenewalTriedRecently(tokens);
    if (!isRenewalDue) return tokens;
    await this.renewTokens(tokens.token).catch(this.dependencies.report);
    // The stored tokens are the new ones, or still the old ones if the renewal has failed.
    const latestTokens = await this.loadAndCacheTokens();
    // In both cases, the next requests use these tokens without another renewal, until `renewalIntervalMs` has passed.
    // Otherwise each request would first wait for an authorization server that is down.
    this.latestRenewal = latestTokens && { token: latestTokens.token, at: Date.now() };
    return latestTokens;
  }

  private async loadAndCacheTokens(): Promise<TokenRecord | undefined> {
    const { migrateAndReadTokens } = await import('./tokens');
    const tokens = await migrateAndReadTokens(this.dependencies.device);
    await this.cacheTokensForSyncReads(tokens);
    return tokens;
  }

  /**
   * Caches the latest tokens for requests that can't wait for the storage. Cached tokens are checked before each use.
   */
  private async cacheTokensForSyncReads(tokens: TokenRecord | undefined): Promise<void> {
    const { device } = this.dependencies;
    // Both functions are loaded in advance, because `readCachedTokens` must be synchronous.
    const { belongToCurrentShopper, needsRenewalBeforeUse } = await import('./tokens');
    this.readCachedTokens = () => {
      if (!tokens || !belongToCurrentShopper(tokens, device)) return undefined;
      return !needsRenewalBeforeUse(tokens, device) || this.wasRenewalTriedRecently(tokens) ? tokens : undefined;
    };
  }

  private hasNoStoredSession(): boolean {
    const { store } = this.dependencies.device;
    // Earlier versions of the app stored the token among the settings.
    return store.read(sessionKey) === undefined && store.read('token') === undefined;
  }
}
