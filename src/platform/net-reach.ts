/*
 * Sends one request and reduces the outcome to yes or no: isReached judges the status, while a
 * failure or timeout is a no.
 */
import type { ReachabilitySettings } from './net-info';

/** Asks the address once. */
export async function isAnswered({ url, isReached, timeoutMs }: ReachabilitySettings): Promise<boolean> {
  try {
    const answer = await fetch(url ?? '', {
      cache: 'no-store',
      credentials: 'omit',
      signal: AbortSignal.timeout(timeoutMs),
    });
    return isReached(answer.status);
  } catch {
    return false;
  }
}
