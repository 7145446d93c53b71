import { appInfo } from '../../platform/appInfo';
import { getOrCreateInstallationId } from '../../platform/settings';
import type { JsonMap } from '../../records/codecs';
import type { ConsentDependencies } from './dependencies';
import { isTargetingAllowedByConsentOrCountry } from './eventRules';

/** Returns data about the app and the phone, in the format of the product analytics. */
async function createContext({ device }: ConsentDependencies): Promise<JsonMap> {
  const { name, version, os, packageName } = appInfo;
  return {
    app: { name, version, build: version },
    // Browsers don't reveal the manufacturer of the phone, nor its network provider.
    device: { id: getOrCreateInstallationId(device.store), manufacturer: '', model: '', type: os },
    os: { name: os, version: await device.systemVersion() },
    library: { name: packageName, version },
    network: { carrier: '' },
  };
}

/** Returns the analytics context for the shop's backend. It is empty if the shopper doesn't allow analytics. */
export async function createAnalyticsContextHeaderEmptyWithoutConsent(
  dependencies: ConsentDependencies,
): Promise<string> {
  return encoded((await isTargetingAllowedByConsentOrCountry(dependencies)) ? await createContext(dependencies) : {});
}

/** Returns the analytics context for the sign-in pages, so that the analytics can continue there. */
export async function createEncodedSignInContext(ajsAid: string, dependencies: ConsentDependencies): Promise<string> {
  return encoded({ ...(await createContext(dependencies)), ajsAid });
}

function encoded(context: JsonMap): string {
  return btoa(String.fromCharCode(...new TextEncoder().encode(JSON.stringify(context))));
}
