import { appInfo } from '../../platform/appInfo';
import type { Device } from '../../platform/device';
import { isRecent } from '../../platform/isRecent';
import { installationId } from '../../platform/settings';
import { type JsonMap, real, text } from '../../records/codecs';
import { record } from '../../records/record';
import { settingForApp } from './sections';
import { signToken } from './signToken';

/** What the section "security" tells about tokens, besides the key. */
const TokenSettings = record('TokenSettings', {
  min_version: text(''),
  expiration_time_in_seconds: real(0),
  /** The name by which the backend knows the key. */
  key_identification: text(''),
});

interface SignedToken {
  readonly token: Promise<string | undefined>;
  /** In milliseconds since 1970. */
  readonly at: number;
  readonly subjectClaim: unknown;
}

/** After so many seconds a token that has expired is no longer sent. */
const graceSeconds = 120;

/** Tells the backend from which phone a request comes, signed with a key that the configuration brings. */
export class DeviceToken {
  private signed: SignedToken | undefined;

  constructor(
    private readonly device: Device,
    private readonly report: (error: unknown) => void,
  ) {}

  /** Undefined when the section asks for none, or none can be made. */
  async getToken(section: JsonMap): Promise<string | undefined> {
    const { min_version, expiration_time_in_seconds, key_identification } = TokenSettings.read(section);
    const isOldApp = isOlderVersion(appInfo.version, min_version);
    if (isOldApp || !section.device_certificate || expiration_time_in_seconds <= 0) return undefined;

    const subjectClaim = settingForApp(section, 'sub_override');
    const isGood = this.signed && isRecent(this.signed.at, (expiration_time_in_seconds + graceSeconds) * 1000);
    if (!this.signed || !isGood || this.signed.subjectClaim !== subjectClaim) {
      const at = Date.now();
      const exp = Math.floor(at / 1000 + expiration_time_in_seconds);
      const token = this.createClaims(subjectClaim)
        .then((claims) => signToken(key_identification, { ...claims, exp }, text.read(section.device_certificate)))
        .catch((error) => void this.report(error));
      this.signed = { at, subjectClaim, token };
    }
    return this.signed.token;
  }

  private async createClaims(subjectClaim: unknown): Promise<Record<string, string>> {
    const claims: Record<string, string> = {
      sub: installationId(this.device.store),
      os: appInfo.os,
      os_version: await this.device.systemVersion(),
      app_version: appInfo.version,
      package_name: appInfo.packageName,
    };
    const subject = claims[String(subjectClaim)];
    return subject === undefined ? claims : { ...claims, sub: subject };
  }
}

/** The browser's own comparison takes a cheap phone longer than the signature. */
function isOlderVersion(version: string, other: string): boolean {
  const numbers = version.split('.').map(Number);
  const others = other.split('.').map(Number);
  const place = others.findIndex((number, index) => number !== (numbers[index] ?? 0));
  return place >= 0 && (numbers[place] ?? 0) < (others[place] ?? 0);
}
