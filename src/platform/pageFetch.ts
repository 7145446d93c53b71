let isUnloading = false;
addEventListener('pagehide', () => {
  isUnloading = true;
});
addEventListener('pageshow', () => {
  isUnloading = false;
});

/**
 * `fetch` for requests of this browser page. When the page is closed or reloaded, the browser aborts all requests,
 * although the backend may still work on them. Such a request stays pending, so that the app doesn't take it for
 * failed. It fails when the page is shown again from the browser's back/forward cache.
 */
export const pageFetch: typeof fetch = (...request) =>
  fetch(...request).catch(async (error) => {
    if (isUnloading) await new Promise((resolve) => addEventListener('pageshow', resolve, { once: true }));
    throw error;
  });
