import type { BackendCall, Network } from '../../network/network';
import { findRoute } from '../../network/routes';
import type { Device } from '../../platform/device';
import type { Sections } from '../configuration/sections';

interface Dependencies {
  readonly network: Network;
  readonly device: Pick<Device, 'documents'>;
  readonly sections: Pick<Sections, 'loadSectionsWithinTimeLimit'>;
  readonly report: (error: unknown) => void;
}

/**
 * Requests the first page while the app is still being created. Returns a network that uses this response when the
 * first page opens. If another page opens first, the network sends a request for it as usual.
 */
export function requestFirstPageEarly(path: string, dependencies: Dependencies): Network {
  const { network, report } = dependencies;
  const earlyUrl = findUrl(path, dependencies);
  const earlyResult = earlyUrl.then((url) => (url ? network.request(createCall(url)) : undefined));
  earlyResult.catch(report);
  let isFirstPage = true;
  return {
    ...network,
    async request(call) {
      if (!call.opensPage || !isFirstPage) return network.request(call);
      // Later pages must not use this response again, because it would be outdated.
      isFirstPage = false;
      const isSamePage = call.url === (await earlyUrl.catch(() => '')) && Object.keys(call.parameters).length === 0;
      return (isSamePage && (await earlyResult)) || network.request(call);
    },
  };
}

/** Finds the URL of the first page, and waits for the settings that its request needs, such as those for headers. */
async function findUrl(path: string, { device, sections }: Dependencies): Promise<string> {
  const [route] = await Promise.all([findRoute(device.documents.routes, path), sections.loadSectionsWithinTimeLimit()]);
  return route?.url ?? '';
}

function createCall(url: string): BackendCall {
  return { url, method: 'get', parameters: {}, skipCache: false, preferFresh: true, opensPage: true };
}
