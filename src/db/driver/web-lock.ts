/** Holds a Web Lock until the result is called, or until this page or worker is gone. */
export function holdWebLock(name: string): Promise<() => void> {
  return new Promise((resolve, reject) => {
    navigator.locks.request(name, () => new Promise<void>((release) => resolve(release))).catch(reject);
  });
}
