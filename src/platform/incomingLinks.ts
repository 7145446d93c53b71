/** What a browser tells an installed app that runs already. */
interface LaunchQueue {
  setConsumer(take: (launch: { readonly targetURL?: string }) => void): void;
}

/** Tells of each link to the app that the shopper follows elsewhere while the app runs. Few browsers can do that. */
export function onIncomingLink(handleLink: (link: string) => void): void {
  const { launchQueue } = window as Window & { launchQueue?: LaunchQueue };
  // The first one may be the address that the app was started with.
  let [start] = performance.getEntriesByType('navigation').map(({ name }) => name);
  launchQueue?.setConsumer(({ targetURL }) => {
    const isStart = targetURL === start;
    start = undefined;
    if (targetURL && !isStart) handleLink(targetURL);
  });
}
