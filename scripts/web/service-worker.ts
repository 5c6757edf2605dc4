/**
 * Keeps the installed application's files, so that it starts and works without a network. A release is a list of files
 * whose names say what is in them: it is taken whole before the first page is opened from it, and a page that began with
 * an older one goes on finding that one's files until it is loaded anew.
 */

import {
  CDN_CACHE_NAME,
  cdnKeysToEvict,
  isImageKitHost,
  shouldCacheCdnResponse,
} from '../../src/lib/catalog/cdn-cache';

interface Release {
  id: string;
  /** Each path with the hash by which the browser checks what arrives. The page itself is not among them. */
  files: Record<string, string>;
}

interface ExtendableEvent extends Event {
  waitUntil(work: Promise<unknown>): void;
}

interface FetchEvent extends ExtendableEvent {
  request: Request;
  respondWith(answer: Promise<Response>): void;
}

interface Page {
  postMessage(message: unknown): void;
}

interface MessageFromPage extends ExtendableEvent {
  data: 'started' | 'take over';
  source: Page | null;
}

interface ServiceWorkerScope {
  clients: {
    claim(): Promise<void>;
    matchAll(options: { type: 'window'; includeUncontrolled: true }): Promise<Page[]>;
  };
  skipWaiting(): Promise<void>;
  addEventListener(type: 'install' | 'activate', listener: (event: ExtendableEvent) => void): void;
  addEventListener(type: 'fetch', listener: (event: FetchEvent) => void): void;
  addEventListener(type: 'message', listener: (event: MessageFromPage) => void): void;
}

/** The build puts it here. */
declare const RELEASE: Release;

const worker = globalThis as unknown as ServiceWorkerScope;

/** Other caches of this origin are not ours. A page holds a Web Lock of the same name as its release's cache. */
const RELEASE_PREFIX = 'vesk-release-';
const CURRENT = RELEASE_PREFIX + RELEASE.id;
const PAGE = '/';

/** Leaves the person's own requests room: a browser opens six connections to a server. */
const DOWNLOADS_AT_ONCE = 3;

worker.addEventListener('install', (event) => event.waitUntil(takeRelease()));
worker.addEventListener('activate', (event) => event.waitUntil(worker.clients.claim().then(announce)));

worker.addEventListener('message', (event) => {
  if (event.data === 'take over') return event.waitUntil(worker.skipWaiting());
  event.source?.postMessage({ release: RELEASE.id });
  event.waitUntil(deleteUnusedReleases().then(takeLostRelease));
});

worker.addEventListener('fetch', (event) => {
  const { request } = event;
  const { origin, hostname, pathname } = new URL(request.url);
  // The local server is its own image host.
  const isOfImageHost = isImageKitHost(hostname) || pathname.startsWith('/media/');
  if (request.destination === 'image' && isOfImageHost) return event.respondWith(answerWithPicture(event));
  if (request.method !== 'GET' || origin !== location.origin) return;
  if (pathname === '/healthz') return;
  // As the server does: an address without an ending is a screen of the application.
  if (request.mode === 'navigate' && !/\.[^/]*$/.test(pathname)) event.respondWith(answer(request, PAGE));
  else if (pathname in RELEASE.files || pathname.startsWith('/_expo/') || pathname.startsWith('/assets/')) {
    event.respondWith(answer(request, pathname));
  }
});

async function answer(request: Request, path: string): Promise<Response> {
  const kept = (await caches.match(path, { cacheName: CURRENT })) ?? (await caches.match(path));
  return kept ?? fetch(request);
}

/** A picture that was shown once is there without a network. Its address changes with its content. */
async function answerWithPicture(event: FetchEvent): Promise<Response> {
  const { request } = event;
  const kept = await caches.match(request.url, { cacheName: CDN_CACHE_NAME });
  if (kept) return kept;
  // As the page asks for it, the answer could not be looked into.
  const response = await fetch(request.url, { mode: 'cors', credentials: 'omit' }).catch(() => fetch(request));
  if (shouldCacheCdnResponse(response)) event.waitUntil(keepPicture(request.url, response.clone()));
  return response;
}

/** A power cut can cost the browser a cache's index. Such a cache refuses every call until it is deleted. */
async function openCache(name: string): Promise<Cache> {
  const cache = await caches.open(name);
  try {
    await cache.match(PAGE);
    return cache;
  } catch {
    await caches.delete(name);
    return caches.open(name);
  }
}

async function keepPicture(address: string, response: Response): Promise<void> {
  const cache = await openCache(CDN_CACHE_NAME);
  await cache.put(address, response);
  await Promise.all(cdnKeysToEvict(await cache.keys()).map((key) => cache.delete(key)));
}

async function takeRelease(): Promise<void> {
  const cache = await openCache(CURRENT);
  // Several take from one list.
  const paths = Object.keys(RELEASE.files).values();
  const takeSome = async () => {
    // What arrived before an earlier attempt broke off needn't come again.
    for (const path of paths) if (!(await cache.match(path))) await cache.put(path, await take(path));
  };
  await Promise.all(Array.from({ length: DOWNLOADS_AT_ONCE }, takeSome));
  // Last, for with it the release counts as whole.
  await cache.put(PAGE, await takePage());
  await worker.skipWaiting();
}

/** What a power cut took after the release had arrived: nothing else would fetch it before the next one. */
async function takeLostRelease(): Promise<void> {
  if (!(await caches.match(PAGE, { cacheName: CURRENT }))) await takeRelease();
}

async function take(path: string): Promise<Response> {
  const integrity = RELEASE.files[path];
  const isNamedByContent = /[.-][0-9a-f]{20,}\./.test(path);
  const kept = isNamedByContent ? await caches.match(path) : undefined;
  if (kept) return kept;
  const options: RequestInit = { integrity, priority: 'low', cache: isNamedByContent ? 'default' : 'no-cache' };
  const response = await fetch(path, options);
  if (!response.ok) throw new Error(`${path} answered ${response.status}.`);
  return response;
}

/** The server may have gone on to a later release meanwhile, or a network's own sign-in page may have answered. */
async function takePage(): Promise<Response> {
  const response = await fetch(PAGE, { cache: 'no-cache' });
  const text = await response.text();
  if (!response.ok || !text.includes(`data-release="${RELEASE.id}"`))
    throw new Error('This release has been replaced.');
  // A page that was reached by a redirect is refused when it is opened from here.
  return new Response(text, { headers: response.headers });
}

async function announce(): Promise<void> {
  for (const page of await openPages()) page.postMessage({ release: RELEASE.id });
}

async function deleteUnusedReleases(): Promise<void> {
  const { held = [] } = await navigator.locks.query();
  const inUse = held.flatMap(({ name = '' }) => (name.startsWith(RELEASE_PREFIX) ? name : []));
  // One that is still starting doesn't say yet what it uses.
  if (inUse.length < (await openPages()).length) return;
  const releases = (await caches.keys()).filter((name) => name.startsWith(RELEASE_PREFIX));
  // The list is in the order of their making: what comes after the current one is just arriving.
  const older = releases.slice(0, releases.indexOf(CURRENT));
  await Promise.all(older.filter((name) => !inUse.includes(name)).map((name) => caches.delete(name)));
}

const openPages = () => worker.clients.matchAll({ type: 'window', includeUncontrolled: true });
