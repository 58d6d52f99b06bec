// Shows the sister platform's push notifications. It serves no page, so nothing can be out of date because of it.
self.addEventListener('install', () => self.skipWaiting());

self.addEventListener('push', (event) => {
  let notice = {};
  try {
    notice = event.data.json();
  } catch {
    // Something has happened, even if nobody says what.
  }
  const { title = 'Korvel Room', body = '', url = '/vault' } = notice ?? {};
  event.waitUntil(self.registration.showNotification(title, { body, data: { url }, icon: '/images/korvel-tambo-icon-192.png' }));
});

self.addEventListener('notificationclick', (event) => {
  event.notification.close();
  const address = new URL(event.notification.data.url, self.location.origin);
  if (/^https?:$/.test(address.protocol)) event.waitUntil(self.clients.openWindow(address.href));
});
