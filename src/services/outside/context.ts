import { appInfo } from '../../platform/appInfo';
import type { Device } from '../../platform/device';
import { getInstallationId } from '../../platform/settings';
import type { JsonMap } from '../../records/codecs';

/** Returns data about the app and the phone, in the format of the product analytics. */
async function createContext(device: Device): Promise<JsonMap> {
  const { name, version, os, packageName } = appInfo;
  return {
    app: { name, version, build: version },
    // Browsers don't reveal the manufacturer of the phone, nor its network provider.
    device: { id: getInstallationId(device.store), manufacturer: '', model: '', type: os },
    os: { name: os, version: await device.systemVersion() },
    library: { name: packageName, version },
    network: { carrier: '' },
  };
}

/** Returns the analytics context for the shop's backend. Only call this if the shopper allows analytics. */
export async function encodeAnalyticsContext(device: Device): Promise<string> {
  return encode(await createContext(device));
}

/** Returns the analytics context for the sign-in pages, so that their events are recorded for the same visitor. */
export async function encodeSignInContext(anonymousId: string, device: Device): Promise<string> {
  return encode({ ...(await createContext(device)), ajsAid: anonymousId });
}

function encode(context: JsonMap): string {
  return btoa(String.fromCharCode(...new TextEncoder().encode(JSON.stringify(context))));
}
