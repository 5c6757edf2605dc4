import { firstScreen } from './first-screen';
import { isWebBrowser } from './runtime';

/**
 * The page's side of `scripts/web/service-worker.ts`, which keeps the application's files in the browser. The desktop
 * shell brings its own, and a development build has no release to keep.
 */

const ADDRESS = '/service-worker.js';

/** The release that this page was opened from. */
const ownRelease = globalThis.document?.documentElement.dataset.release;

const canKeepReleases = () =>
  Boolean(ownRelease) && isWebBrowser() && window.isSecureContext && 'serviceWorker' in navigator;

let begin = () => {};
const mayBegin = new Promise<void>((resolve) => {
  begin = resolve;
});

/**
 * Lets the browser take the application for offline use for the first time. That is as much as an outlet's data, and on a
 * slow line whoever waits for those would wait for both.
 */
export const keepForOffline = (): void => begin();

/** Has the browser keep the application, and tells when a newer release is there: the next load of a page opens it. */
export function followReleases(onNewRelease: () => void): void {
  if (!canKeepReleases()) return;
  // Says for as long as this page lives that it needs this release's files.
  void navigator.locks.request(`vesk-release-${ownRelease}`, { mode: 'shared' }, () => new Promise(() => {}));
  navigator.serviceWorker.addEventListener('message', ({ data }: MessageEvent<{ release?: string } | null>) => {
    if (data?.release && data.release !== ownRelease) onNewRelease();
  });
  // It answers with the release that it has: a newer one may have come before anybody listened here.
  void register().then((registration) => registration?.active?.postMessage('started'));
}

/** Looks for a newer release and takes it. True when the next load of the page opens it. */
export async function fetchNewRelease(): Promise<boolean> {
  const registration = canKeepReleases() ? await register() : null;
  // Where nothing is kept, every load opens what the server has.
  if (!registration) return true;
  await registration.update().catch(() => {});
  const arriving = registration.installing ?? registration.waiting;
  // The first one to come is the release that this page was opened from.
  return arriving && registration.active ? hasArrived(arriving) : false;
}

/** Null when the browser refuses, as in some private windows: the application then needs a network to start. */
async function register(): Promise<ServiceWorkerRegistration | null> {
  // What it fetches would only delay the first screen.
  await firstScreen;
  try {
    if (!(await navigator.serviceWorker.getRegistration(ADDRESS))) await mayBegin;
    return await navigator.serviceWorker.register(ADDRESS);
  } catch (error) {
    console.warn('[ServiceWorker] This browser keeps no application for offline use', error);
    return null;
  }
}

function hasArrived(worker: ServiceWorker): Promise<boolean> {
  return new Promise((resolve) => {
    const look = () => {
      // It asks to take over itself, but then waits for minutes if a page has just woken the one before it.
      if (worker.state === 'installed') worker.postMessage('take over');
      if (worker.state === 'activated' || worker.state === 'redundant') resolve(worker.state === 'activated');
    };
    worker.addEventListener('statechange', look);
    look();
  });
}
