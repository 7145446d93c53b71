import type { Network } from '../../network/network';
import { findRoute } from '../../network/routes';
import type { Device } from '../../platform/device';
import type { SettingsSections } from '../configuration/sections';

interface Dependencies {
  readonly network: Network;
  readonly device: Pick<Device, 'documents'>;
  readonly sections: Pick<SettingsSections, 'loadAnySectionsOrTimeOut'>;
  readonly report: (error: unknown) => void;
}

/**
 * Requests the page at `path` while the app is still being created. The returned network uses this response if that
 * page is the first to open. It sends all other requests as usual.
 */
export function requestFirstPageEarly(path: string, dependencies: Dependencies): Network {
  const { network, report } = dependencies;
  const sending = requestPageOfPath(path, dependencies).catch((error) => void report(error));
  let isFirstPage = true;
  return {
    ...network,
    async request(call) {
      if (!call.opensPage || !isFirstPage) return network.request(call);
      // Later pages must not use the early response, because it would be outdated.
      isFirstPage = false;
      const earlyRequest = await sending;
      const isSamePage = call.url === earlyRequest?.url && Object.keys(call.parameters).length === 0;
      return isSamePage ? earlyRequest.result : network.request(call);
    },
  };
}

/** Requests the page for a path of the app. Returns undefined if no route gives a URL for the path. */
async function requestPageOfPath(path: string, { network, device, sections }: Dependencies) {
  // The headers of the request depend on the settings in the sections.
  const [route] = await Promise.all([findRoute(device.documents.routes, path), sections.loadAnySectionsOrTimeOut()]);
  if (!route?.url) return undefined;
  const call = { url: route.url, method: 'get', parameters: {}, skipCache: false, preferFresh: true, opensPage: true };
  return { url: route.url, result: network.request(call) };
}
