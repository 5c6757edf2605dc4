export type KeyedQueue = <T>(key: string, task: () => Promise<T>) => Promise<T>;

/** Runs the tasks of one key one after the other; tasks of other keys don't wait for them. */
export function createKeyedQueue(): KeyedQueue {
  const tails = new Map<string, Promise<unknown>>();
  return (key, task) => {
    const previous = tails.get(key) ?? Promise.resolve();
    const run = previous.then(task, task);
    tails.set(key, run);
    const forget = () => {
      if (tails.get(key) === run) tails.delete(key);
    };
    run.then(forget, forget);
    return run;
  };
}
