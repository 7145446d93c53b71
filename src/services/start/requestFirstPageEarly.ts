import type { Network } from '../../network/network';
import { findRoute } from '../../network/routes';
import type { Device } from '../../platform/device';
import type { Sections } from '../configuration/sections';

interface Parts {
  readonly network: Network;
  readonly device: Pick<Device, 'documents'>;
  readonly sections: Pick<Sections, 'waitForAny'>;
  readonly report: (error: unknown) => void;
}

/**
 * Requests the first page before the app exists that will show it. Returns a network that passes this response on when
 * the first page opens. If that is another page, the network sends a request for it as usual.
 */
export function requestFirstPageEarly(path: string, { network, device, sections, report }: Parts): Network {
  const ask = async () => {
    const [route] = await Promise.all([findRoute(device.documents.routes, path), sections.waitForAny()]);
    const { url = '' } = route ?? {};
    const call = { url, method: 'get', parameters: {}, skipCache: false, preferFresh: true, opensPage: true };
    return { url, answer: url ? network.request(call) : undefined };
  };
  let asking: ReturnType<typeof ask> | undefined = ask();
  asking.catch(report);
  return {
    ...network,
    async request(call) {
      const first = call.opensPage ? await asking?.catch(() => undefined) : undefined;
      if (call.opensPage) asking = undefined;
      const isSame = call.url === first?.url && Object.keys(call.parameters).length === 0;
      return (isSame && first?.answer) || network.request(call);
    },
  };
}
