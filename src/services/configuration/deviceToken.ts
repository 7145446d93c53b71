import { appInfo } from '../../platform/appInfo';
import type { Device } from '../../platform/device';
import { isRecent } from '../../platform/isRecent';
import { getInstallationId } from '../../platform/settings';
import { type JsonMap, real, text } from '../../records/codecs';
import { record } from '../../records/record';
import { readSettingForOsAndApp } from './sections';
import { signToken } from './signToken';

/** The settings for device tokens in the section "security". */
const TokenSettings = record('TokenSettings', {
  min_version: text(''),
  expiration_time_in_seconds: real(0),
  /** The id by which the backend finds the key. */
  key_identification: text(''),
});

interface SignedToken {
  /** Resolves to undefined if the token can't be signed. */
  readonly token: Promise<string | undefined>;
  /** When the token was signed, in milliseconds since 1970. */
  readonly signedAt: number;
  readonly subjectClaim: unknown;
}

/**
 * How long the app still sends a token that has expired. Backends accept these tokens for two minutes after they
 * expire, as they also do with access tokens.
 */
const graceSeconds = 120;

/**
 * Creates signed tokens that tell the backend which phone has sent a request. The private key comes with the
 * configuration.
 */
export class DeviceToken {
  private latest: SignedToken | undefined;

  constructor(
    private readonly device: Device,
    private readonly report: (error: unknown) => void,
  ) {}

  /**
   * Returns the latest token as long as backends accept it, or else a new one. Returns undefined if the settings (the
   * section "security") require no token from this version of the app, or if no token can be created.
   */
  async signOrReuseTokenIfRequired(settings: JsonMap): Promise<string | undefined> {
    if (!isTokenRequired(settings)) return undefined;
    const subjectClaim = readSettingForOsAndApp(settings, 'sub_override');
    const { latest } = this;
    const canReuse = latest && latest.subjectClaim === subjectClaim && !isOutdated(latest, settings);
    if (canReuse) return latest.token;
    // Stores the promise, so that requests that are sent before the token is signed wait for the same token. A failure
    // is stored, too, because signing with the same key would fail again for every request.
    const token = this.signNewToken(settings, subjectClaim).catch((error) => void this.report(error));
    this.latest = { signedAt: Date.now(), subjectClaim, token };
    return token;
  }

  /**
   * Signs a token with the key in the settings. The subject ("sub") of the token is the installation's id,
   * unless `claimToUseAsSubject` names another claim whose value the backend wants as the subject.
   */
  private async signNewToken(settings: JsonMap, claimToUseAsSubject: unknown): Promise<string> {
    const { expiration_time_in_seconds: lifetimeSeconds, key_identification } = TokenSettings.read(settings);
    const exp = Math.floor(Date.now() / 1000 + lifetimeSeconds);
    const claims: Record<string, string> = {
      sub: getInstallationId(this.device.store),
      os: appInfo.os,
      os_version: await this.device.systemVersion(),
      app_version: appInfo.version,
      package_name: appInfo.packageName,
    };
    const sub = claims[String(claimToUseAsSubject)] ?? claims.sub;
    return signToken(key_identification, { ...claims, sub, exp }, text.read(settings.device_certificate));
  }
}

/** Whether the shop's settings ask this version of the app for a token, and contain a key to sign it. */
function isTokenRequired(settings: JsonMap): boolean {
  if (settings.enable !== true || !settings.device_certificate) return false;
  const { min_version, expiration_time_in_seconds: lifetimeSeconds } = TokenSettings.read(settings);
  return lifetimeSeconds > 0 && !isOlderVersion(appInfo.version, min_version);
}

/** Whether backends no longer accept a token. */
function isOutdated({ signedAt }: SignedToken, settings: JsonMap): boolean {
  const { expiration_time_in_seconds: lifetimeSeconds } = TokenSettings.read(settings);
  return !isRecent(signedAt, (lifetimeSeconds + graceSeconds) * 1000);
}

/**
 * Whether a version number is older than another one. `localeCompare` with the option `numeric` would be too slow on
 * cheap phones.
 */
function isOlderVersion(version: string, other: string): boolean {
  const numbers = version.split('.').map(Number);
  const others = other.split('.').map(Number);
  const firstDifference = others.findIndex((number, index) => number !== (numbers[index] ?? 0));
  return firstDifference >= 0 && (numbers[firstDifference] ?? 0) < (others[firstDifference] ?? 0);
}
