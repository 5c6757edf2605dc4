import { engineMissing, toError, toFailure } from './failures';
import { type Failure, LOBBY, type LobbyMessage, OWNER_LOCK, WORKER_LOCK } from './protocol';

let standing = false;
let ownedWorker: Worker | null = null;

/** The worker, if it is this very page that runs it. */
export function workerOfThisPage(): Worker | null {
  return ownedWorker;
}

/** One tab of all owns the worker. This one offers itself, and gets its turn when those before it are gone. */
export function standForOwner(): void {
  if (standing) return;
  standing = true;
  void navigator.locks.request(OWNER_LOCK, ownWorker).then((worked) => {
    standing = false;
    // A worker that can't even start is not tried again before somebody needs it.
    if (worked) standForOwner();
  });
}

/** Settles when the worker is gone. False when it never came up. */
async function ownWorker(): Promise<boolean> {
  const lobby = new BroadcastChannel(LOBBY);
  const say = (message: LobbyMessage) => lobby.postMessage(message);
  lobby.onmessage = ({ data }: MessageEvent<LobbyMessage>) => {
    if (data.kind === 'are-you-there') say({ kind: 'here' });
  };
  const worker = new Worker(new URL('./sqlite.worker', window.location.href));
  ownedWorker = worker;
  try {
    await hasStarted(worker);
    await navigator.locks.request(WORKER_LOCK, () => {});
    return true;
  } catch (error) {
    say({ kind: 'no-worker', error: toFailure(error) });
    return false;
  } finally {
    ownedWorker = null;
    worker.terminate();
    lobby.close();
  }
}

type StartReport = { kind: 'started' } | { kind: 'failed'; error: Failure };

function hasStarted(worker: Worker): Promise<void> {
  return new Promise((resolve, reject) => {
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
