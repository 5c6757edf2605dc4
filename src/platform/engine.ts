/** What the engine of phones lacks of the language. The first import of the application: others call it while they load. */
if (!Array.prototype.toSorted)
  Object.defineProperty(Array.prototype, 'toSorted', {
    value: function toSorted<T>(this: readonly T[], compare?: (a: T, b: T) => number): T[] {
      return Array.from(this).sort(compare);
    },
    configurable: true,
    writable: true,
  });
