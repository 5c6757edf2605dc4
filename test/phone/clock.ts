/** The turns of one process. Nothing of it comes after `stop`. */
export function openClock() {
  let ended = false;
  let ids = 0;
  const running = new Map<number, NodeJS.Timeout>();
  // After the end it still gives out an id but starts no timer, so a late caller needs no check of
  // its own.
  const begin = (timer: (id: number) => NodeJS.Timeout) => {
    ids += 1;
    if (!ended) running.set(ids, timer(ids));
    return ids;
  };
  // In Node clearTimeout ends an interval too, and it ignores an id that is no longer known.
  const stop = (id: number) => {
    clearTimeout(running.get(id));
    running.delete(id);
  };
  return {
    clock: {
      // It isn't in the map, so end can't cancel it; the check when its turn comes keeps the work
      // from running.
      soon: (work: () => void) => void setImmediate(() => ended || work()),
      after: (ms: number, work: () => void) =>
        begin((id) =>
          setTimeout(() => {
            running.delete(id);
            work();
          }, ms),
        ),
      every: (ms: number, work: () => void) => begin(() => setInterval(work, ms)),
      stop,
    },
    end() {
      ended = true;
      for (const id of running.keys()) stop(id);
    },
  };
}
