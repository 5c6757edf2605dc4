import { refusedWith } from '../api/api-error';
import { serverAnswerCount } from '../network';
import { withinTime } from './time-limit';

/** How long somebody waits for the server where the device has an answer of its own. */
const SERVER_WAIT_MS = 3000;

/** How long a line on which nothing came back counts as silent. */
const SILENCE_MS = 30_000;

/**
 * The server has answered, and the answer is no: whatever the device knows doesn't change that. "Sign in again" or "too
 * many requests" say nothing about what was asked.
 */
export const isRefusal = (failure: unknown): boolean => refusedWith(failure, 403);

const SLOW = 'The server is slow.';

/** Since when somebody waited in vain, and what the server had answered until then. */
let silence: { since: number; answers: number } | null = null;

const isSilent = () =>
  silence !== null && silence.answers === serverAnswerCount() && Math.abs(Date.now() - silence.since) < SILENCE_MS;

/**
 * As `withinTime`, for as long as somebody waits. The call goes on. On a line that swallows requests only the first one is
 * waited for: the next give up at once, until the server answers anything or half a minute has passed.
 */
export async function withinServerWait<T>(call: Promise<T>): Promise<T> {
  if (isSilent()) return withinTime(call, 0, SLOW);
  const answers = serverAnswerCount();
  try {
    return await withinTime(call, SERVER_WAIT_MS, SLOW);
  } catch (failure) {
    // One slow report among calls that are answered is no silence.
    if (isSlowServer(failure) && answers === serverAnswerCount()) silence = { since: Date.now(), answers };
    throw failure;
  }
}

export const isSlowServer = (failure: unknown): boolean => failure instanceof Error && failure.message === SLOW;

/**
 * The server's answer; the device's when that takes more than three seconds or doesn't come. `later` then gets the
 * server's after all. The call isn't broken off: that would count as "no network" everywhere.
 */
export async function serverOrDevice<T>(
  server: Promise<T>,
  /** Null when it has none: then there is nothing but to wait. */
  readDevice: (failure: unknown) => Promise<T | null>,
  later: (answer: T) => void = () => {},
): Promise<T> {
  try {
    return await withinServerWait(server);
  } catch (failure) {
    const own = await readDevice(failure).catch(() => null);
    if (own === null) return server;
    // Not before the caller has the device's.
    setTimeout(() => void server.then(later, () => {}));
    return own;
  }
}
