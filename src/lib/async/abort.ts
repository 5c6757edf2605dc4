import { API_ERROR_REASON, ApiError } from '@/lib/api/api-error';

/** Named like the platform's own abort errors; some of our platforms lack the class for them. */
function createAbortError(): Error {
  const error = new Error('Aborted.');
  error.name = 'AbortError';
  return error;
}

export function isAbortError(error: unknown): boolean {
  if (error instanceof ApiError && error.reason === API_ERROR_REASON.REQUEST_ABORTED) return true;
  return typeof error === 'object' && error !== null && 'name' in error && error.name === 'AbortError';
}

export function throwIfAborted(signal?: AbortSignal | null): void {
  if (signal?.aborted) throw createAbortError();
}

/** The work's result, or null as soon as the signal fires. The work itself goes on. */
export function unlessAborted<T>(work: Promise<T>, signal: AbortSignal): Promise<T | null> {
  const isAborted = new Promise<null>((stop) => {
    if (signal.aborted) stop(null);
    signal.addEventListener('abort', () => stop(null), { once: true });
  });
  return Promise.race([isAborted, work]);
}

/** A signal that fires with either of the two. Call `cleanup` when it is no longer needed. */
export function combineAbortSignals(
  first?: AbortSignal | null,
  second?: AbortSignal | null,
): { signal: AbortSignal | undefined; cleanup: () => void } {
  if (!first || !second) return { signal: first ?? second ?? undefined, cleanup: () => {} };
  const either = new AbortController();
  const abort = () => either.abort();
  const cleanup = () => {
    first.removeEventListener('abort', abort);
    second.removeEventListener('abort', abort);
  };
  first.addEventListener('abort', abort);
  second.addEventListener('abort', abort);
  if (first.aborted || second.aborted) abort();
  return { signal: either.signal, cleanup };
}

export function delayWithAbort(ms: number, signal?: AbortSignal | null): Promise<void> {
  return new Promise((resolve, reject) => {
    if (signal?.aborted) {
      reject(createAbortError());
      return;
    }
    const stop = () => {
      clearTimeout(timer);
      reject(createAbortError());
    };
    const timer = setTimeout(() => {
      signal?.removeEventListener('abort', stop);
      resolve();
    }, ms);
    signal?.addEventListener('abort', stop, { once: true });
  });
}

/**
 * Runs an exchange with the server for so long at most, reading its answer included. An answer that takes long but is
 * coming says so with each piece, and has the time anew.
 */
export async function runFetchWithAbortTimeout<T>(
  timeoutMs: number,
  callerSignal: AbortSignal | null | undefined,
  timeoutMessage: string,
  work: (signal: AbortSignal, onPiece: () => void) => Promise<T>,
): Promise<T> {
  throwIfAborted(callerSignal);
  const own = new AbortController();
  let hasTimedOut = false;
  const giveUp = () => {
    if (callerSignal?.aborted) return;
    hasTimedOut = true;
    own.abort();
  };
  let timer = setTimeout(giveUp, timeoutMs);
  const onPiece = () => {
    clearTimeout(timer);
    timer = setTimeout(giveUp, timeoutMs);
  };
  const { signal = own.signal, cleanup } = combineAbortSignals(callerSignal, own.signal);
  try {
    return await work(signal, onPiece);
  } catch (error) {
    if (!hasTimedOut) throw error;
    throw new ApiError(timeoutMessage, undefined, undefined, undefined, API_ERROR_REASON.NETWORK_TIMEOUT);
  } finally {
    clearTimeout(timer);
    cleanup();
  }
}
