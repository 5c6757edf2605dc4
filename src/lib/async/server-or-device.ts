import { ApiError } from '../api/api-error';
import { withinTime } from './time-limit';

/** How long somebody waits for the server where the device has an answer of its own. */
const SERVER_WAIT_MS = 3000;

/** The server has answered, and the answer is no: whatever the device knows doesn't change that. */
export const isRefusal = (failure: unknown): boolean =>
  failure instanceof ApiError && failure.statusCode !== undefined && failure.statusCode < 500;

const SLOW = 'The server is slow.';

/** As `withinTime`, for as long as somebody waits. The call goes on. */
export const withinServerWait = <T>(call: Promise<T>): Promise<T> => withinTime(call, SERVER_WAIT_MS, SLOW);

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
