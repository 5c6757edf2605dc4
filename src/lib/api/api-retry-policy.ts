import { delayWithAbort } from '@/lib/async/abort';
import { jitteredBackoffMs } from '@/lib/async/jittered-backoff';
import { API_ERROR_REASON, type ApiError } from './api-error';

export const API_RETRY_MAX_ATTEMPTS = 3;
export const API_RETRY_BASE_DELAY_MS = 600;
export const API_RETRY_MAX_DELAY_MS = 5000;

/** `false` forbids retries; "idempotent" says that repeating the call does no harm, whatever its method. */
export type RetryOption = false | 'idempotent';

export interface RetryQuestion {
  method?: string;
  retry?: RetryOption;
  /** The path without its query. */
  endpointPath: string;
  /** The number of the try that just failed, from 1. */
  attempt: number;
  error: ApiError | null;
  callerAborted: boolean;
  random?: () => number;
}

/**
 * How long to wait before a failed request is sent again, or null to let it fail. Only a request that never reached
 * the server is repeated, and never one that could take money twice.
 */
export function apiRetryDelayMs(question: RetryQuestion): number | null {
  const { method, retry, endpointPath, attempt, error, callerAborted, random } = question;
  if (callerAborted || retry === false || attempt >= API_RETRY_MAX_ATTEMPTS) return null;
  if (error?.reason !== API_ERROR_REASON.SERVER_UNREACHABLE) return null;
  if (isPaymentWrite(method, endpointPath)) return null;
  if (retry !== 'idempotent' && (!isSafeMethod(method) || routeOwnsItsRetries(endpointPath))) return null;

  const { retryAfterMs } = error;
  if (retryAfterMs !== undefined && Number.isFinite(retryAfterMs) && retryAfterMs > 0) {
    return Math.min(retryAfterMs, API_RETRY_MAX_DELAY_MS);
  }
  return jitteredBackoffMs(Math.min(API_RETRY_BASE_DELAY_MS * 3 ** (attempt - 1), API_RETRY_MAX_DELAY_MS), random);
}

const isSafeMethod = (method = 'GET') => ['GET', 'HEAD'].includes(method.toUpperCase());

const withoutSlashAndQuery = (path: string) => path.replace(/^\//, '').replace(/\?.*$/s, '');

/** The sync engine and the store download repeat their own requests. */
export function routeOwnsItsRetries(path: string): boolean {
  return /^(sync|stores\/[^/]+\/bootstrap)(\/|$)/.test(withoutSlashAndQuery(path));
}

export function isPaymentWrite(method: string | undefined, path: string): boolean {
  return !isSafeMethod(method) && /^payments(\/|$)/.test(withoutSlashAndQuery(path));
}

/** Keeps a burst of failing calls from becoming a burst of retries: one token a retry, slowly refilled. */
export class ApiRetryBudget {
  private tokens: number;

  constructor(
    private readonly capacity = 10,
    private readonly refillEveryMs = 6000,
    private refilledAt = Date.now(),
  ) {
    this.tokens = capacity;
  }

  tryTake(now = Date.now()): boolean {
    const periods = Math.floor((now - this.refilledAt) / this.refillEveryMs);
    if (periods > 0) {
      this.tokens = Math.min(this.capacity, this.tokens + periods);
      this.refilledAt += periods * this.refillEveryMs;
    }
    if (this.tokens <= 0) return false;
    this.tokens -= 1;
    return true;
  }
}

/** True after the wait, false as soon as the signal ends it. */
export function waitForRetry(ms: number, signal?: AbortSignal): Promise<boolean> {
  return delayWithAbort(ms, signal).then(
    () => true,
    () => false,
  );
}
