// Phones that once installed a caching worker still ask for this one. It removes itself and every cache,
// so that no page is ever served from an old copy.
self.addEventListener('install', () => self.skipWaiting());

self.addEventListener('activate', (event) => {
  event.waitUntil(
    (async () => {
      const names = await caches.keys();
      await Promise.all(names.map((name) => caches.delete(name)));
      await self.clients.claim();
      await self.registration.unregister();
    })(),
  );
});

self.addEventListener('fetch', (event) => event.respondWith(fetch(event.request)));
