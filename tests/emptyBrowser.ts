export {};

// Files of tests follow each other in one browser; each is to find it as new.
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
