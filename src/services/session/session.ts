import type { Texts } from '../../network/parts';
import { sessionMark } from '../../platform/settings';
import type { JourneyServer } from './authorizationServer';
import type { SessionParts } from './parts';
import type { TokenRecord } from './tokens';

/** Who is signed in. For strangers it loads nothing and asks nobody. */
export class Session {
  readonly #parts: SessionParts;

  constructor(parts: SessionParts) {
    this.#parts = parts;
  }

  /** Undefined while nobody is signed in. */
  async tokens(): Promise<TokenRecord | undefined> {
    if (this.#isStranger()) return undefined;
    const { readTokens } = await import('./tokens');
    return readTokens(this.#parts.device);
  }

  async isSignedIn(): Promise<boolean> {
    return (await this.tokens()) !== undefined;
  }

  /** What tells the shop's backend who asks. A token that has expired is renewed first. */
  async headers(): Promise<Texts> {
    const tokens = this.#isStranger() ? undefined : await this.#freshTokens();
    return tokens ? { 'x-token': tokens.token, 'x-token-type': tokens.tokenType } : {};
  }

  /**
   * Gets new tokens in the place of `refused`, or else of those that are there. However many ask, in however many tabs,
   * it happens once. False when the authorization server refuses; it fails when there is no answer.
   */
  async renew(refused?: string): Promise<boolean> {
    if (this.#isStranger()) return false;
    const { renewTokens } = await import('./renewal');
    return (await renewTokens(this.#parts, refused)) !== undefined;
  }

  /** Forgets who is signed in; false when nobody was. */
  async end(): Promise<boolean> {
    if (this.#isStranger()) return false;
    const { endSession } = await import('./ending');
    return endSession(this.#parts);
  }

  /** The authorization server, as a journey has it. */
  async server(journey: string): Promise<JourneyServer> {
    const { authorizationServer } = await import('./authorizationServer');
    return authorizationServer(journey, this.#parts);
  }

  async #freshTokens(): Promise<TokenRecord | undefined> {
    const { freshTokens } = await import('./renewal');
    return freshTokens(this.#parts);
  }

  #isStranger(): boolean {
    const { store } = this.#parts.device;
    // Earlier versions of the app kept the token itself among the settings.
    return store.read(sessionMark) === undefined && store.read('token') === undefined;
  }
}
