import { withWebLock } from '../tabs/web-lock';

/** Browsers keep a copy of local storage for each tab, and a write reaches the others a moment after the lock would. */
const SPREAD_MS = 100;

/** Lets the work read and write keys of the key-value store while no other tab changes them. */
export function withSharedKeys<T>(lockName: string, work: () => Promise<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    withWebLock(lockName, async () => {
      await work().then(resolve, reject);
      if (globalThis.navigator?.locks) await untilSpread();
    }).catch(reject);
  });
}

/** A page that is frozen meanwhile would keep the lock: it spends the rest of that time before it stands still. */
function untilSpread(): Promise<void> {
  const end = performance.now() + SPREAD_MS;
  return new Promise((resolve) => {
    const finish = () => {
      clearTimeout(timer);
      globalThis.document?.removeEventListener('freeze', spendTheRest);
      resolve();
    };
    const spendTheRest = () => {
      while (performance.now() < end);
      finish();
    };
    const timer = setTimeout(finish, SPREAD_MS);
    globalThis.document?.addEventListener('freeze', spendTheRest);
  });
}

/** Tells when another tab has written one of these keys. */
export function onKeysChangedElsewhere(keys: readonly string[], listener: () => void): void {
  globalThis.addEventListener?.('storage', ({ key }) => {
    if (key === null || keys.includes(key)) listener();
  });
}
