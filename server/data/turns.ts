/**
 * The server answers one call at a time. A long report stops after so many milliseconds and lets the calls that wait
 * have their turn; a till's push needs a few of them.
 */
const LONGEST_TURN_MS = 10;

let nextTurn: Promise<void> = Promise.resolve();
/** Of the turn that all share: five reports that are asked for at once would otherwise begin with five in a row. */
let since = 0;

/** To be awaited every few hundred rows. It waits only when the turn is over. */
export function takeTurns(): () => Promise<void> {
  return async () => {
    if (performance.now() - since < LONGEST_TURN_MS) return;
    // Of several reports one has its turn, then the calls, then the next.
    nextTurn = nextTurn.then(() => new Promise<void>((resolve) => setImmediate(resolve)));
    await nextTurn;
    since = performance.now();
  };
}

/**
 * Several people ask the same after each sale. Whoever asks while it is being answered waits for the next answer, which is
 * one for all of them and knows what has happened until then.
 */
export function sharedAnswers<T>(): (question: string, read: () => Promise<T>) => Promise<T> {
  const underWay = new Map<string, Promise<T>>();
  const next = new Map<string, Promise<T>>();
  const begin = (question: string, read: () => Promise<T>) => {
    const answer = read().finally(() => underWay.delete(question));
    underWay.set(question, answer);
    return answer;
  };
  return (question, read) => {
    const before = underWay.get(question);
    if (!before) return begin(question, read);
    const known = next.get(question);
    if (known) return known;
    const after = () => {
      next.delete(question);
      return begin(question, read);
    };
    const answer = before.then(after, after);
    next.set(question, answer);
    return answer;
  };
}

const PORTION = 200;

/** Of many rows, a portion at a time. */
export async function inPortions<T>(
  rows: readonly T[],
  pause: () => Promise<void>,
  work: (portion: readonly T[]) => void,
): Promise<void> {
  for (let start = 0; start < rows.length; start += PORTION) {
    work(rows.slice(start, start + PORTION));
    await pause();
  }
}

type Order<T> = (a: T, b: T) => number;

/** As `toSorted`, equals keeping their order: portions first, which are then merged two by two. */
export async function sortInTurns<T>(rows: readonly T[], order: Order<T>, pause: () => Promise<void>): Promise<T[]> {
  let runs: T[][] = [];
  await inPortions(rows, pause, (portion) => runs.push(portion.toSorted(order)));
  while (runs.length > 1) {
    const merged: T[][] = [];
    for (let at = 0; at < runs.length; at += 2)
      merged.push(await merge(runs[at] ?? [], runs[at + 1] ?? [], order, pause));
    runs = merged;
  }
  return runs[0] ?? [];
}

async function merge<T>(left: T[], right: T[], order: Order<T>, pause: () => Promise<void>): Promise<T[]> {
  const merged: T[] = [];
  let [a, b] = [0, 0];
  while (a < left.length || b < right.length) {
    const takesLeft = b >= right.length || (a < left.length && order(left[a] as T, right[b] as T) <= 0);
    merged.push((takesLeft ? left[a++] : right[b++]) as T);
    if (merged.length % PORTION === 0) await pause();
  }
  return merged;
}
