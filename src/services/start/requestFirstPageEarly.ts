import type { Network } from '../../network/network';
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
export function requestFirstPageEarly(path: string, { network, device, sections, report }: Dependencies): Network {
  const requestPage = async () => {
    const [route] = await Promise.all([
      findRoute(device.documents.routes, path),
      sections.loadSectionsWithinTimeLimit(),
    ]);
    const { url = '' } = route ?? {};
    const call = { url, method: 'get', parameters: {}, skipCache: false, preferFresh: true, opensPage: true };
    return { url, result: url ? network.request(call) : undefined };
  };
  let earlyRequest: ReturnType<typeof requestPage> | undefined = requestPage();
  earlyRequest.catch(report);
  return {
    ...network,
    async request(call) {
      if (!call.opensPage) return network.request(call);
      const early = await earlyRequest?.catch(() => undefined);
      // Only the first page that opens can use this response.
      earlyRequest = undefined;
      const isSamePage = call.url === early?.url && Object.keys(call.parameters).length === 0;
      return (isSamePage && early?.result) || network.request(call);
    },
  };
}
