// Opens the application without a network, shows what the server pushes, and leads taps on notifications into the
// application. It keeps what every visitor is given and nothing of anybody's account.

/** What came with this worker: the build writes it in front. While developing there is none, and nothing is kept. */
const { version = '', files = [] } = self.built ?? {};

/** How long an answer of the network is waited for while the page is empty. */
const patienceMs = 2_000;

/** Where a build notes which pages were open when it was replaced. */
const openPagesKey = '/open-pages';

/** The pages of the build that is kept: all their files come from there. */
const keptPages = new Set();

self.addEventListener('install', (event) => {
  self.skipWaiting();
  if (version) event.waitUntil(keepFiles());
});

self.addEventListener('activate', (event) => {
  event.waitUntil(self.clients.claim().then(dropOldBuilds));
});

self.addEventListener('fetch', (event) => {
  const { method, mode, url } = event.request;
  const { origin, pathname } = new URL(url);
  if (method !== 'GET' || origin !== location.origin || !version) return;
  if (mode === 'navigate') {
    if (pathname === '/') event.respondWith(openPage(event));
  } else if (isNamedForContent(pathname)) event.respondWith(findOfAnyBuild(event.request));
  else if (files.includes(pathname)) event.respondWith(findFresh(event));
});

function isNamedForContent(path) {
  return path.startsWith('/assets/');
}

async function keepFiles() {
  const cache = await caches.open(version);
  await Promise.all(
    files.map(async (path) => {
      const known = isNamedForContent(path) && (await caches.match(path, { ignoreVary: true }));
      const answer =
        known || (await fetch(path, { cache: isNamedForContent(path) ? 'default' : 'no-cache' }));
      // Some hosts answer with the page where a file is missing.
      const isPage = String(answer.headers.get('content-type')).startsWith('text/html');
      if (!answer.ok || isPage !== (path === '/')) throw new Error(`${path} is not there.`);
      await cache.put(path, answer);
    }),
  );
}

/** A page loads parts of its own build as long as it is open, and the server may not have them any more. */
async function dropOldBuilds() {
  // The next build is on its way already, and will look after all of them.
  if (self.registration.installing) return;
  const windows = await self.clients.matchAll({ type: 'window', includeUncontrolled: true });
  const open = windows.map(({ id }) => id);
  for (const name of await caches.keys()) {
    if (name === version) continue;
    const cache = await caches.open(name);
    const noted = await cache.match(openPagesKey);
    if (!noted) await cache.put(openPagesKey, Response.json(open));
    const users = noted ? await noted.json() : open;
    if (!users.some((id) => open.includes(id))) await caches.delete(name);
  }
}

async function findKept(path) {
  return (await caches.open(version)).match(path, { ignoreVary: true });
}

async function openPage({ request, resultingClientId }) {
  const coming = fetch(request);
  const late = new Promise((resolve) => setTimeout(resolve, patienceMs));
  const answer = await Promise.race([coming, late]).catch(() => undefined);
  const kept = await findKept('/');
  const isAnswered = answer && answer.status < 500;
  if (!kept) return isAnswered ? answer : coming;
  // The same page means the same build, whose files are all here: nothing more has to be asked for.
  const isSame = isAnswered && (await answer.clone().text()) === (await kept.clone().text());
  if (isSame || !isAnswered) keptPages.add(resultingClientId);
  return isAnswered ? answer : kept;
}

async function findOfAnyBuild(request) {
  return (await caches.match(request, { ignoreVary: true })) ?? fetch(request);
}

async function findFresh({ request, clientId }) {
  const kept = () => findKept(new URL(request.url).pathname);
  if (keptPages.has(clientId)) return (await kept()) ?? fetch(request);
  return fetch(request).catch(async (error) => {
    const found = await kept();
    if (found) return found;
    throw error;
  });
}

self.addEventListener('push', (event) => {
  const { title, body, tag, url, actions, icon, badge } = readPush(event.data);
  const shown = self.registration.showNotification(title || 'Assistant', {
    body: body || 'Tap to open the conversation.',
    tag: tag || 'coach',
    data: { url: url || '/#chat' },
    icon: icon || '/android-chrome-192.png',
    badge: badge || '/notification-badge.png',
    renotify: true,
    requireInteraction: false,
    ...(actions && { actions }),
  });
  event.waitUntil(shown);
});

function readPush(data) {
  if (!data) return {};
  try {
    const sent = data.json();
    if (sent && typeof sent === 'object') return sent;
  } catch {
    // Plain words are what the notification says.
  }
  return { body: data.text() };
}

self.addEventListener('notificationclick', (event) => {
  event.notification.close();
  event.waitUntil(lead(new URL(event.notification.data?.url || '/#chat', location.origin)));
});

/** Brings a window of the application to an address, or opens one there. */
async function lead(target) {
  const all = await self.clients.matchAll({ type: 'window', includeUncontrolled: true });
  const windows = all.filter(({ url }) => new URL(url).origin === target.origin);
  const there = windows.find(({ url }) => new URL(url).hash === target.hash);
  if (there) return there.focus();
  for (const one of windows) {
    try {
      const led = await one.navigate(target.href);
      return led?.focus();
    } catch {
      // Of a page that this worker does not look after.
    }
  }
  return self.clients.openWindow(target.href);
}
