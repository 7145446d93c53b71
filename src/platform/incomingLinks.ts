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
  const [startUrl] = performance.getEntriesByType('navigation').map(({ name }) => name);
  let isFirstLink = true;
  launchQueue?.setConsumer(({ targetURL }) => {
    // The first link may be the URL with which the app was started. That page is already open.
    const isAlreadyOpen = isFirstLink && targetURL === startUrl;
    isFirstLink = false;
    if (targetURL && !isAlreadyOpen) handleLink(targetURL);
  });
}
