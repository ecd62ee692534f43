// Opens the application without a network, shows push notifications, and opens the application when one is pressed. It
// only caches files that are the same for everybody, and nothing from an account.

/**
 * The version and the files of this build, which the build adds at the top of this file. During development there are
 * none, and nothing is cached.
 */
const { version = '', files = [] } = self.built ?? {};

/** How long to wait for the network before the cached page is used. */
const patienceMs = 2_000;

/** The cache entry in which a build stores the pages that were open when it was replaced. */
const openPagesKey = '/open-pages';

/** The ids of pages that belong to the cached build. All their files come from the cache. */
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
      // Some hosts answer with the start page if a file is missing.
      const isPage = String(answer.headers.get('content-type')).startsWith('text/html');
      if (!answer.ok || isPage !== (path === '/')) throw new Error(`${path} is not there.`);
      await cache.put(path, answer);
    }),
  );
}

/**
 * Deletes the caches of older builds. An open page still loads parts of its own build, which may no longer be on the
 * server, so its cache is kept.
 */
async function dropOldBuilds() {
  // A newer build is already being installed, and will do this for all of them.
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
  // The connection can also break off in the middle of the page, so its text is awaited, too.
  const read = coming.then(async (answer) => ({ answer, text: await answer.clone().text() }));
  const late = new Promise((resolve) => setTimeout(() => resolve({}), patienceMs));
  const { answer, text } = await Promise.race([read, late]).catch(() => ({}));
  const kept = await findKept('/');
  const isAnswered = answer && answer.status < 500;
  if (!kept) return isAnswered ? answer : coming;
  // The same page belongs to the same build. All its files are in the cache, so the network isn't needed for them.
  const isSame = isAnswered && text === (await kept.clone().text());
  if (isSame || !isAnswered) keptPages.add(resultingClientId);
  return isAnswered ? answer : kept;
}

async function findOfAnyBuild(request) {
  return (await caches.match(request, { ignoreVary: true })) ?? fetch(request);
}

/** Safari asks for a sound in parts, and doesn't play it if it gets the whole. */
async function partOf(whole, range) {
  const [, from, to] = /^bytes=(\d+)-(\d*)$/.exec(range) ?? [];
  const file = from && (await whole.clone().blob());
  const part = file?.slice(from, to ? Number(to) + 1 : file.size);
  if (!part?.size) return whole;
  const headers = new Headers(whole.headers);
  headers.set('Content-Range', `bytes ${from}-${Number(from) + part.size - 1}/${file.size}`);
  headers.set('Content-Length', part.size);
  return new Response(part, { status: 206, headers });
}

async function findFresh({ request, clientId }) {
  const kept = async () => {
    const whole = await findKept(new URL(request.url).pathname);
    return whole && partOf(whole, request.headers.get('range'));
  };
  if (keptPages.has(clientId)) return (await kept()) ?? fetch(request);
  return fetch(request).catch(async (error) => {
    const found = await kept();
    if (found) return found;
    throw error;
  });
}

/** The notifications so far. */
let shown = Promise.resolve();

self.addEventListener('push', (event) => {
  // One after the other, because several can arrive at once. An earlier one that takes longer to be shown would
  // otherwise replace the latest one with the same tag.
  const show = () => showPush(readPush(event.data));
  shown = shown.then(show, show);
  event.waitUntil(shown);
});

function showPush({ title, body, tag, url, actions, icon, badge }) {
  return self.registration.showNotification(title || 'Assistant', {
    body: body || 'Tap to open the conversation.',
    tag: tag || 'coach',
    data: { url: url || '/#chat' },
    icon: icon || '/android-chrome-192.png',
    badge: badge || '/notification-badge.png',
    renotify: true,
    requireInteraction: false,
    ...(actions && { actions }),
  });
}

function readPush(data) {
  if (!data) return {};
  try {
    const sent = data.json();
    if (sent && typeof sent === 'object') return sent;
  } catch {
    // The message is plain text, which becomes the text of the notification.
  }
  return { body: data.text() };
}

self.addEventListener('notificationclick', (event) => {
  const { data } = event.notification;
  event.notification.close();
  event.waitUntil(lead(new URL(data?.url || '/#chat', location.origin)));
});

/** Opens an address in an existing window of the application, or in a new one. */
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
      // This window isn't controlled by this service worker.
    }
  }
  return self.clients.openWindow(target.href);
}
