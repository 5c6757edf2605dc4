import { appendFileSync, existsSync, readFileSync } from 'node:fs';

/** A machine that is busy for a moment misses a limit by a little. What is missed by more than this fails the run. */
const TOLERANCE = 1.5;

export type Verdict = 'holds' | 'missed' | 'missed by much';

/** One limit, as `npm run bench` sums it up at the end. */
export interface Judged {
  what: string;
  verdict: Verdict;
}

/** Where a run of all benchmarks collects what they found. */
export const VERDICTS_FILE = 'BENCH_VERDICTS';

let heading = '';

/** Past `console.log`, which the benchmarks silence. */
export function print(line: string): void {
  if (!line.startsWith(' ')) heading = line.split(':')[0] ?? '';
  process.stdout.write(`${line}\n`);
}

/** Prints a figure with its limit, and lets the run fail when it is far above it or was never measured. */
export function judge(what: string, value: number, most: number): void {
  const verdict = value <= most ? 'holds' : value <= most * TOLERANCE ? 'missed' : 'missed by much';
  const line = `${what}: ${value.toFixed(2)} (at most ${most})`;
  const told = what.startsWith(' ') ? `${heading}, ${line.trim()}` : line;
  print(verdict === 'holds' ? line : `${line}, ${verdict}`);
  if (verdict === 'missed by much') process.exitCode = 1;
  const file = process.env[VERDICTS_FILE];
  if (file) appendFileSync(file, `${JSON.stringify({ what: told, verdict } satisfies Judged)}\n`);
}

/** The best round counts: whatever else the machine does only ever adds time. */
export async function bestMs(rounds: number, work: (round: number) => Promise<unknown>): Promise<number> {
  let best = Number.POSITIVE_INFINITY;
  for (let round = 0; round < rounds; round++) {
    const start = performance.now();
    await work(round);
    best = Math.min(best, performance.now() - start);
  }
  return best;
}

type Work = (round: number) => Promise<unknown>;

/** The same for two that are compared: in turns, so that a machine which is busy for a while slows both. */
export async function bestInTurns(rounds: number, first: Work, second: Work): Promise<[first: number, second: number]> {
  let best: [number, number] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
  for (let round = 0; round < rounds; round++) {
    const firstMs = await bestMs(1, () => first(round));
    const secondMs = await bestMs(1, () => second(round));
    best = [Math.min(best[0], firstMs), Math.min(best[1], secondMs)];
  }
  return best;
}

const THREAD_TIMES = '/proc/self/schedstat';

/**
 * How long this thread has worked, to a few milliseconds. Other work on the machine adds nothing to it, as it does to the
 * clock, which has to serve where the system doesn't tell.
 */
export const threadMs: () => number = existsSync(THREAD_TIMES)
  ? () => Number(readFileSync(THREAD_TIMES, 'latin1').split(' ')[0]) / 1e6
  : () => performance.now();
