import { appInfo } from '../../platform/appInfo';
import type { Device } from '../../platform/device';
import { isRecent } from '../../platform/isRecent';
import { getOrCreateInstallationId } from '../../platform/settings';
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
  readonly token: Promise<string | undefined>;
  /** When the token was signed, in milliseconds since 1970. */
  readonly signedAt: number;
  readonly subjectClaim: unknown;
}

/** How long a token is still sent after it has expired. Backends must accept it for this long, like access tokens. */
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
   * Returns the latest token as long as it can be used, or else a new one. Returns undefined if the section requires no
   * token, or if no token can be created.
   */
  async signOrReuseToken(section: JsonMap): Promise<string | undefined> {
    const {
      min_version,
      expiration_time_in_seconds: lifetimeSeconds,
      key_identification,
    } = TokenSettings.read(section);
    const isOldApp = isOlderVersion(appInfo.version, min_version);
    if (isOldApp || !section.device_certificate || lifetimeSeconds <= 0) return undefined;

    const subjectClaim = readSettingForOsAndApp(section, 'sub_override');
    const { latest } = this;
    const isUsable = latest && isRecent(latest.signedAt, (lifetimeSeconds + graceSeconds) * 1000);
    if (isUsable && latest.subjectClaim === subjectClaim) return latest.token;

    const signedAt = Date.now();
    const expiresAtSeconds = Math.floor(signedAt / 1000 + lifetimeSeconds);
    const token = this.createClaims(subjectClaim, expiresAtSeconds)
      .then((claims) => signToken(key_identification, claims, text.read(section.device_certificate)))
      .catch((error) => void this.report(error));
    // Requests that follow during the signing wait for the same token.
    this.latest = { signedAt, subjectClaim, token };
    return token;
  }

  /**
   * Returns the claims of the token. `subjectClaim` can name another claim whose value the backend wants as the subject
   * ("sub"), instead of the installation's id.
   */
  private async createClaims(subjectClaim: unknown, exp: number): Promise<object> {
    const claims: Record<string, string> = {
      sub: getOrCreateInstallationId(this.device.store),
      os: appInfo.os,
      os_version: await this.device.systemVersion(),
      app_version: appInfo.version,
      package_name: appInfo.packageName,
    };
    const subject = claims[String(subjectClaim)] ?? claims.sub;
    return { ...claims, sub: subject, exp };
  }
}

/**
 * Compares two version numbers. This doesn't use `localeCompare` with the option `numeric`, because on a cheap phone
 * that takes longer than signing the token.
 */
function isOlderVersion(version: string, other: string): boolean {
  const numbers = version.split('.').map(Number);
  const others = other.split('.').map(Number);
  const firstDifference = others.findIndex((number, index) => number !== (numbers[index] ?? 0));
  return firstDifference >= 0 && (numbers[firstDifference] ?? 0) < (others[firstDifference] ?? 0);
}
