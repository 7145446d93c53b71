/** The browser's interface for links that open an installed app while it is running. */
interface LaunchQueue {
  setConsumer(take: (launch: { readonly targetURL?: string }) => void): void;
}

/**
 * Calls `handleLink` for each link to the app that is tapped in another app while this app is running. Few browsers
 * support this.
 */
export function onLinkWhileAppIsOpen(handleLink: (link: string) => void): void {
  const { launchQueue } = window as Window & { launchQueue?: LaunchQueue };
  // The first link may be the URL that the app was started with, which is open already.
  let [start] = performance.getEntriesByType('navigation').map(({ name }) => name);
  launchQueue?.setConsumer(({ targetURL }) => {
    const isStart = targetURL === start;
    start = undefined;
    if (targetURL && !isStart) handleLink(targetURL);
  });
}
