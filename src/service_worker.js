// Keeps the built app on the device, so that it starts without a network. The build puts `files` before this text:
// path and SHA-256 of everything that belongs to this version.

const hashes = new Map(files);
const stored = (path) => `${path}?sha256=${hashes.get(path)}`;
const openCache = () => caches.open('vuna');

async function store(cache, path) {
  if (await cache.match(stored(path))) return;
  const response = await fetch(path, { cache: 'no-cache' });
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', await response.clone().arrayBuffer()));
  const hash = Array.from(digest, (byte) => byte.toString(16).padStart(2, '0')).join('');
  // The server may have a newer version by now. Then this one never starts, and the newer one installs next.
  if (!response.ok || hash !== hashes.get(path)) throw new Error(`${path} is not of this version.`);
  await cache.put(stored(path), response);
}

async function install() {
  const cache = await openCache();
  await Promise.all(files.map(([path]) => store(cache, path)));
}

async function removeOldFiles() {
  const cache = await openCache();
  const wanted = new Set(files.map(([path]) => new URL(stored(path), location.origin).href));
  for (const request of await cache.keys()) if (!wanted.has(request.url)) await cache.delete(request);
}

async function answer(request, path) {
  return (await (await openCache()).match(stored(path))) ?? fetch(request);
}

addEventListener('install', (event) => event.waitUntil(install()));
addEventListener('activate', (event) => event.waitUntil(removeOldFiles()));

/** Another app shares books with this one. They wait here until the app, which opens now, takes them. */
async function receive(request) {
  const cache = await caches.open('vuna-handed-over');
  for (const [i, file] of (await request.formData()).getAll('book').entries()) {
    const headers = { 'x-file-name': encodeURIComponent(file.name) };
    await cache.put(`/handed-over/${Date.now() + i}-${crypto.randomUUID()}`, new Response(file, { headers }));
  }
  return Response.redirect('/', 303);
}

addEventListener('fetch', (event) => {
  const { request } = event;
  const url = new URL(request.url);
  if (request.method === 'POST' && url.pathname === '/receive-book') {
    event.respondWith(receive(request));
    return;
  }
  // Everything else, the online service and its pages above all, goes its own way.
  if (request.method !== 'GET' || url.origin !== location.origin || !hashes.has(url.pathname)) return;
  event.respondWith(answer(request, url.pathname));
});

addEventListener('message', ({ data }) => {
  // A new version waits until a start asks for it.
  if (data.takeOver) skipWaiting();
  // The first start came from the network; if it is this very version, it may go on from here.
  if (hashes.has(data.entry)) clients.claim();
});
