import { appInfo } from '../../platform/appInfo';
import { installationId } from '../../platform/settings';
import type { JsonMap } from '../../records/codecs';
import type { ConsentDependencies } from './dependencies';
import { isTargetingAllowed } from './eventRules';

/** The app and its phone, as the product analytics describe them. */
async function createContext({ device }: ConsentDependencies): Promise<JsonMap> {
  const { name, version, os, packageName } = appInfo;
  return {
    app: { name, version, build: version },
    // Browsers don't tell who made the phone, nor whose network it is in.
    device: { id: installationId(device.store), manufacturer: '', model: '', type: os },
    os: { name: os, version: await device.systemVersion() },
    library: { name: packageName, version },
    network: { carrier: '' },
  };
}

/** For a header of the shop's backend. It is empty for shoppers who haven't allowed it. */
export async function analyticsContextHeader(parts: ConsentDependencies): Promise<string> {
  return encoded((await isTargetingAllowed(parts)) ? await createContext(parts) : {});
}

/** For the authorization server's pages, which go on where the app's analytics stop. */
export async function signInContext(ajsAid: string, parts: ConsentDependencies): Promise<string> {
  return encoded({ ...(await createContext(parts)), ajsAid });
}

function encoded(context: JsonMap): string {
  return btoa(String.fromCharCode(...new TextEncoder().encode(JSON.stringify(context))));
}
