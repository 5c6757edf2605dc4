import { withLockWhileAwake } from '@/platform/tabs/web-lock';
import { holdWebLock } from './web-lock';

/**
 * What the tabs of one browser tell each other about the database they share. On the device and in Node there is one
 * process and nobody else to tell: messages go nowhere and the file is always free.
 */

export interface TabChannel<T> {
  /** Reaches every other tab, not the sender's own listeners. */
  post(message: T): void;
  subscribe(listener: (message: T) => void): () => void;
}

/** `read` checks what another tab sent, which may run an older or newer release, and gives null for what it can't use. */
export function createTabChannel<T>(name: string, read: (data: unknown) => T | null): TabChannel<T> {
  const listeners = new Set<(message: T) => void>();
  const channel = canShareWithTabs() ? new BroadcastChannel(name) : null;
  channel?.addEventListener('message', (event: MessageEvent<unknown>) => {
    const message = read(event.data);
    if (message === null) return;
    for (const listener of [...listeners]) listener(message);
  });
  return {
    post: (message) => channel?.postMessage(message),
    subscribe(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}

/** Asks the other tabs whether `isSo` holds in one of them. One that runs answers well within `answerMs`. */
export function createTabQuestion(
  name: string,
  { ask, yes, answerMs }: { ask: string; yes: string; answerMs: number },
  isSo: () => boolean,
): () => Promise<boolean> {
  const channel = createTabChannel(name, (data) => (data === ask || data === yes ? data : null));
  channel.subscribe((message) => {
    if (message === ask && isSo()) channel.post(yes);
  });
  return () =>
    new Promise((resolve) => {
      const end = (isSoThere: boolean) => {
        clearTimeout(timer);
        stop();
        resolve(isSoThere);
      };
      const timer = setTimeout(() => end(false), answerMs);
      const stop = channel.subscribe((message) => message === yes && end(true));
      channel.post(ask);
    });
}

const HOLD_LOCK = 'pos-db-exclusive';

let holds: TabChannel<'held'> | null = null;
let heldElsewhere: Promise<void> | null = null;
let heldHere = false;

/**
 * Takes the file from all other tabs, behind those that asked before. Call the result to give it back; a tab that dies
 * gives it back too. It keeps out what asks `fileHeldElsewhere` first. A write of another tab that began in the same
 * millisecond still comes to its end, as a whole, between two calls of the holder.
 */
export async function holdFileAcrossTabs(): Promise<() => void> {
  if (!canShareWithTabs()) return () => {};
  const channel = watchHolds();
  const release = await holdWebLock(HOLD_LOCK);
  heldHere = true;
  channel.post('held');
  return () => {
    heldHere = false;
    release();
  };
}

/** Null while no other tab holds the file, else a promise for the moment when it is free again. */
export function fileHeldElsewhere(): Promise<void> | null {
  if (canShareWithTabs()) watchHolds();
  return heldHere ? null : heldElsewhere;
}

function watchHolds(): TabChannel<'held'> {
  if (holds) return holds;
  holds = createTabChannel(HOLD_LOCK, (data) => (data === 'held' ? data : null));
  holds.subscribe(waitForHolder);
  // A tab opened during a hold has missed its message. Where nobody holds the file, this is over in a millisecond.
  waitForHolder();
  return holds;
}

/** The shared form of the lock is given when the holder, and everybody who waits for a hold, is done. */
function waitForHolder(): void {
  const goOn = () => {
    if (heldElsewhere === free) heldElsewhere = null;
  };
  // A page that is being left can't ask. It must not wait for ever should it come back.
  const free = withLockWhileAwake(HOLD_LOCK, 'shared', () => {}).then(goOn, goOn);
  heldElsewhere = free;
}

function canShareWithTabs(): boolean {
  return (
    typeof document !== 'undefined' &&
    typeof BroadcastChannel === 'function' &&
    typeof navigator !== 'undefined' &&
    'locks' in navigator
  );
}
