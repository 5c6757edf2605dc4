import { engineMissing, toError, toFailure } from './failures';
import { type Failure, LOBBY, type LobbyMessage, OWNER_LOCK, WORKER_LOCK } from './protocol';

let standing = false;
let ownedWorker: Worker | null = null;

/** The worker, if it is this very page that runs it. */
export function workerOfThisPage(): Worker | null {
  return ownedWorker;
}

/** Aborted while the browser has this page frozen. Another tab's message can make it read even then. */
let awake = new AbortController();

/** One tab of all owns the worker. This one offers itself, and gets its turn when those before it are gone. */
export function standForOwner(): void {
  if (standing) return;
  standing = true;
  void stand(awake.signal);
}

async function stand(signal: AbortSignal): Promise<void> {
  const worked = await navigator.locks
    .request(OWNER_LOCK, { signal }, () => ownWorker(signal))
    .catch((error) => {
      if (!signal.aborted) throw error;
    });
  if (signal.aborted) return;
  standing = false;
  // A worker that can't even start is not tried again before somebody needs it.
  if (worked) standForOwner();
}

/**
 * Chrome on Android freezes a page five minutes after it was left, and its worker with it. A lock that such a page is
 * given, it keeps. So it lets go of both, and stands again once it wakes up.
 */
function standOnlyAwake(): void {
  document.addEventListener('freeze', () => awake.abort());
  document.addEventListener('resume', () => {
    if (!awake.signal.aborted) return;
    awake = new AbortController();
    if (standing) void stand(awake.signal);
  });
}

if (typeof document !== 'undefined') standOnlyAwake();

/** Settles when the worker is gone. False when it never came up. */
async function ownWorker(signal: AbortSignal): Promise<boolean> {
  const lobby = new BroadcastChannel(LOBBY);
  const say = (message: LobbyMessage) => lobby.postMessage(message);
  lobby.onmessage = ({ data }: MessageEvent<LobbyMessage>) => {
    if (data.kind === 'are-you-there') say({ kind: 'here' });
  };
  const worker = new Worker(new URL('./sqlite.worker', window.location.href));
  ownedWorker = worker;
  try {
    await hasStarted(worker, signal);
    await navigator.locks.request(WORKER_LOCK, { signal }, () => {});
    return true;
  } catch (error) {
    if (!signal.aborted) say({ kind: 'no-worker', error: toFailure(error) });
    return false;
  } finally {
    ownedWorker = null;
    worker.terminate();
    lobby.close();
  }
}

type StartReport = { kind: 'started' } | { kind: 'failed'; error: Failure };

function hasStarted(worker: Worker, signal: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason));
    worker.onmessage = ({ data }: MessageEvent<StartReport>) => {
      if (data.kind === 'started') resolve();
      else reject(toError(data.error));
    };
    worker.onerror = (event) => reject(engineMissing(event.message));
  });
}

/** Whether the owner's page answers within the limit. One that its browser has put to sleep doesn't. */
export function ownerIsThere(limitMs: number): Promise<boolean> {
  return new Promise((resolve) => {
    const lobby = new BroadcastChannel(LOBBY);
    const finish = (isThere: boolean) => {
      clearTimeout(timer);
      lobby.close();
      resolve(isThere);
    };
    const timer = setTimeout(() => finish(false), limitMs);
    lobby.onmessage = ({ data }: MessageEvent<LobbyMessage>) => {
      if (data.kind === 'here') finish(true);
    };
    lobby.postMessage({ kind: 'are-you-there' } satisfies LobbyMessage);
  });
}
