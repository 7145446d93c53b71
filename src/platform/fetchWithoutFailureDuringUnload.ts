let isUnloading = false;
addEventListener('pagehide', () => {
  isUnloading = true;
});
addEventListener('pageshow', () => {
  isUnloading = false;
});

/**
 * `fetch` for requests of this browser page. When the page is closed or reloaded, the browser aborts all requests,
 * although the backend may still work on them. An aborted request stays pending, so that the app doesn't treat it as
 * failed. It only fails if the page is shown again from the browser's back/forward cache.
 */
export const fetchWithoutFailureDuringUnload: typeof fetch = (...request) =>
  fetch(...request).catch(async (error) => {
    if (isUnloading) await new Promise((resolve) => addEventListener('pageshow', resolve, { once: true }));
    throw error;
  });
