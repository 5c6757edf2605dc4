/*
 * Counts wrong answers per subject in memory and refuses more tries for a while; callers run
 * `check` before they compare a secret, then report the outcome with `failed` or `succeeded`.
 */
import { tooManyRequests } from '../http/errors';
import { dropOldest } from './drop-oldest';

const FREE_ATTEMPTS = 5;
const WINDOW_MS = 15 * 60_000;
const WAIT_MS = 60_000;

/** Holds back whoever guesses: after five wrong answers for one subject, one try a minute. */
export class AttemptLimit {
  /** The longest untouched one first. */
  private readonly wrong = new Map<string, { count: number; lastAt: number }>();

  constructor(private readonly now: () => Date) {}

  check(subject: string): void {
    const entry = this.wrong.get(subject);
    if (!entry || entry.count < FREE_ATTEMPTS) return;
    const wait = entry.lastAt + WAIT_MS - this.now().getTime();
    if (wait > 0)
      throw tooManyRequests('Too many wrong attempts. Wait a minute, then try again.', Math.ceil(wait / 1000));
  }

  failed(subject: string): void {
    const at = this.now().getTime();
    const entry = this.wrong.get(subject);
    // Four wrong answers and a fifth 15 minutes after the last give 1, not 5.
    const count = entry && at - entry.lastAt < WINDOW_MS ? entry.count + 1 : 1;
    // Setting a key that exists keeps its old place in a Map; deleting it first moves it to the
    // end, the order `dropOldest` relies on.
    this.wrong.delete(subject);
    this.wrong.set(subject, { count, lastAt: at });
    dropOldest(this.wrong, ({ lastAt }) => at - lastAt >= WINDOW_MS);
  }

  succeeded(subject: string): void {
    this.wrong.delete(subject);
  }
}
