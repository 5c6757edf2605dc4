/** Strangers make these entries, as many as they like. */
const MOST_ENTRIES = 100_000;

/** Forgets what is over, and the oldest of what is too much. The entries stand in the order in which they were made. */
export function dropOldest<T>(entries: Map<string, T>, isOver: (entry: T) => boolean): void {
  for (const [key, entry] of entries) {
    if (entries.size <= MOST_ENTRIES && !isOver(entry)) return;
    entries.delete(key);
  }
}
