/** Phones lack the first of these, and Chrome 109 all: it is the last one for Windows 7 and 8.1. */
const COPYING = {
  toSorted<T>(this: readonly T[], compare?: (a: T, b: T) => number): T[] {
    return Array.from(this).sort(compare);
  },
  toReversed<T>(this: readonly T[]): T[] {
    return Array.from(this).reverse();
  },
  toSpliced<T>(this: readonly T[], ...change: [start: number, deleteCount: number, ...items: T[]]): T[] {
    const copy = Array.from(this);
    copy.splice(...change);
    return copy;
  },
  with<T>(this: readonly T[], index: number, value: T): T[] {
    const copy = Array.from(this);
    copy.splice(index, 1, value);
    return copy;
  },
};

/** What the engine lacks of the language. The first import of the application: others call it while they load. */
for (const [name, value] of Object.entries(COPYING)) {
  if (!(name in Array.prototype))
    Object.defineProperty(Array.prototype, name, { value, configurable: true, writable: true });
}

export {};
