import { withWebLock } from '../tabs/web-lock';

/** Browsers keep a copy of local storage for each tab, and a write reaches the others a moment after the lock would. */
const SPREAD_MS = 100;

/** Lets the work read and write keys of the key-value store while no other tab changes them. */
export function withSharedKeys<T>(lockName: string, work: () => Promise<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    withWebLock(lockName, async () => {
      await work().then(resolve, reject);
      if (globalThis.navigator?.locks) await new Promise((spread) => setTimeout(spread, SPREAD_MS));
    }).catch(reject);
  });
}

/** Tells when another tab has written one of these keys. */
export function onKeysChangedElsewhere(keys: readonly string[], listener: () => void): void {
  globalThis.addEventListener?.('storage', ({ key }) => {
    if (key === null || keys.includes(key)) listener();
  });
}
