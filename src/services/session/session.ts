import type { Texts } from '../../network/dependencies';
import { isRecent } from '../../platform/isRecent';
import { sessionKey } from '../../platform/settings';
import { timeLimits, withTimeout } from '../../platform/timeLimits';
import type { JourneyServer } from './authorizationServer';
import type { SessionDependencies } from './dependencies';
import type { TokenRecord } from './tokens';

/** Once new tokens were asked for, those that are there have to do for so many milliseconds, whatever has come of it. */
const renewalIntervalMs = 600_000;

/** Who is signed in. For strangers it loads nothing and asks nobody. */
export class Session {
  /** The access token that the latest attempt to renew one has left. */
  private latestRenewal: { readonly token: string; readonly at: number } | undefined;
  /** The latest tokens, as long as they will do. A request that leaves with the app has no time to read them. */
  private usableTokens = (): TokenRecord | undefined => undefined;

  constructor(private readonly parts: SessionDependencies) {
    // The first request needs the tokens, and their store takes a moment to open.
    if (!this.hasNeverSignedIn()) parts.device.secrets.read([]).catch(() => {});
  }

  /** Undefined while nobody is signed in. */
  async readTokens(): Promise<TokenRecord | undefined> {
    if (this.hasNeverSignedIn()) return undefined;
    const { readTokens } = await import('./tokens');
    return readTokens(this.parts.device);
  }

  async isSignedIn(): Promise<boolean> {
    return (await this.readTokens()) !== undefined;
  }

  /** What tells the shop's backend who asks. A token that has expired is renewed first. */
  async tokenHeaders(): Promise<Texts> {
    const tokens = this.hasNeverSignedIn() ? undefined : await this.freshTokens();
    return tokens ? { 'x-token': tokens.token, 'x-token-type': tokens.tokenType } : {};
  }

  /**
   * Gets new tokens in the place of `refusedToken`, or else of those that are there. However many ask, in however many tabs,
   * it happens once. False when the authorization server refuses; it fails when there is no answer.
   */
  async renewTokens(refusedToken?: string): Promise<boolean> {
    if (this.hasNeverSignedIn()) return false;
    const { renewTokensOnce } = await import('./renewal');
    const renewal = renewTokensOnce(this.parts, refusedToken).then(async (tokens) => {
      await this.keepUsableTokens(tokens);
      return { tokens };
    });
    const renewed = await withTimeout(renewal, timeLimits.renewal);
    if (!renewed) throw new Error('The authorization server did not respond in time.');
    this.rememberRenewal(renewed.tokens);
    return renewed.tokens !== undefined;
  }

  /** Whether they were to be renewed a moment ago. A server that is down must not hold up each request. */
  wasRenewedRecently({ token }: TokenRecord): boolean {
    return this.latestRenewal?.token === token && isRecent(this.latestRenewal.at, renewalIntervalMs);
  }

  /**
   * Deletes the tokens, and tells the authorization server that they are worth nothing any more. Nobody waits for that:
   * who signs out is signed out, also without a network. False when nobody was signed in.
   */
  async deleteAndRevokeTokens(): Promise<boolean> {
    if (this.hasNeverSignedIn()) return false;
    const { device, report } = this.parts;
    const { readTokens, deleteTokens } = await import('./tokens');
    const tokens = await readTokens(device).catch(report);
    await deleteTokens(device);
    if (!tokens) return false;
    const revoking = import('./authorizationServer').then(async ({ serverForJourney, revokeTokens }) =>
      revokeTokens(await serverForJourney(tokens.tokenJourney, this.parts), tokens),
    );
    revoking.catch(report);
    return true;
  }

  /** The authorization server, as a journey has it. */
  async serverForJourney(journey: string): Promise<JourneyServer> {
    const { serverForJourney } = await import('./authorizationServer');
    return serverForJourney(journey, this.parts);
  }

  /** The tokens to send now. Without an answer of the authorization server the old ones have to do. */
  private async freshTokens(): Promise<TokenRecord | undefined> {
    const { device, report } = this.parts;
    const atHand = device.isAppHidden() ? this.usableTokens() : undefined;
    if (atHand) return atHand;
    const { readTokens, isExpired } = await import('./tokens');
    const tokens = await readTokens(device);
    await this.keepUsableTokens(tokens);
    if (!tokens || !isExpired(tokens, device) || this.wasRenewedRecently(tokens)) return tokens;
    await this.renewTokens(tokens.token).catch(report);
    const fresh = await readTokens(device);
    this.rememberRenewal(fresh);
    return fresh;
  }

  private async keepUsableTokens(tokens: TokenRecord | undefined): Promise<void> {
    const { device } = this.parts;
    const { belongToShopper, isExpired } = await import('./tokens');
    const willDo = () =>
      tokens && belongToShopper(tokens, device) && (!isExpired(tokens, device) || this.wasRenewedRecently(tokens));
    this.usableTokens = () => (willDo() ? tokens : undefined);
  }

  private rememberRenewal(tokens: TokenRecord | undefined): void {
    this.latestRenewal = tokens && { token: tokens.token, at: Date.now() };
  }

  private hasNeverSignedIn(): boolean {
    const { store } = this.parts.device;
    // Earlier versions of the app kept the token itself among the settings.
    return store.read(sessionKey) === undefined && store.read('token') === undefined;
  }
}
