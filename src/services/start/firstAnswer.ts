import { createNetwork, type Network } from '../../network/network';
import type { NetworkParts } from '../../network/parts';
import { findRoute } from '../../network/routes';
import type { Sections } from '../configuration/sections';

interface EarlyNetwork {
  readonly network: Network;
  /** Ends when the first page is asked for, or can't be. */
  readonly hasAsked: Promise<void>;
}

/**
 * The network, which asks for the page of this path before there is an app to show it. The first page that opens gets the
 * answer if it is that one, and asks by itself if it is another.
 */
export function askAhead(path: string, parts: NetworkParts, sections: Pick<Sections, 'known'>): EarlyNetwork {
  let leave = () => {};
  const hasAsked = new Promise<void>((resolve) => {
    leave = resolve;
  });
  const fetch: typeof parts.fetch = (...request) => {
    leave();
    return parts.fetch(...request);
  };
  const ask = async () => {
    const [route] = await Promise.all([findRoute(parts.device.documents.routes, path), sections.known()]);
    const { url = '' } = route ?? {};
    const call = { url, method: 'get', parameters: {}, force: false, preferNew: true, opensPage: true };
    return { url, answer: url ? createNetwork({ ...parts, fetch }).request(call) : undefined };
  };
  let asking: ReturnType<typeof ask> | undefined = ask();
  asking.then(({ answer }) => answer).then(leave, leave);

  const network = createNetwork(parts);
  return {
    hasAsked,
    network: {
      ...network,
      async request(call) {
        const first = call.opensPage ? await asking?.catch(parts.report) : undefined;
        if (call.opensPage) asking = undefined;
        const isSame = call.url === first?.url && Object.keys(call.parameters).length === 0;
        return (isSame && first?.answer) || network.request(call);
      },
    },
  };
}
