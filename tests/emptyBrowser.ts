export {};

// Test files share a browser, so each one starts by clearing everything that the previous one has stored.
localStorage.clear();
sessionStorage.clear();
await Promise.all((await caches.keys()).map((name) => caches.delete(name)));
await Promise.all(
  (await indexedDB.databases()).map(
    ({ name = '' }) =>
      new Promise((resolve, reject) => {
        const request = indexedDB.deleteDatabase(name);
        request.onsuccess = resolve;
        request.onerror = reject;
      }),
  ),
);
