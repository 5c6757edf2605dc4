/*
 * Checks when a failed request is sent again and after how long, with chance and time fixed so
 * that the numbers are exact. The table's rows override parts of one default question and name the
 * delay, or null for no retry. The tests after it cover the token budget, which gets its times as
 * arguments, and the wait itself, which runs on fake timers.
 */
import { describe, expect, it, vi } from 'vitest';
import { API_ERROR_REASON, ApiError } from './api-error';
import { ApiRetryBudget, apiRetryDelayMs, type RetryQuestion, waitForRetry } from './api-retry-policy';

/**
 * No status code, as no answer arrived; the policy decides by the reason.
 */
const failed = (reason: string, retryAfterMs?: number) =>
  new ApiError('No answer', undefined, undefined, undefined, reason, retryAfterMs);
const unreachable = failed(API_ERROR_REASON.SERVER_UNREACHABLE);

const ask = (question: Partial<RetryQuestion>) =>
  apiRetryDelayMs({
    endpointPath: '/products',
    attempt: 1,
    error: unreachable,
    callerAborted: false,
    // Zero picks the lower end of the jitter: a base of 600 gives 300, and the second try's 1800
    // gives 900. The question is spread last, so a row can replace this.
    random: () => 0,
    ...question,
  });

describe('apiRetryDelayMs', () => {
  it.each<[string, Partial<RetryQuestion>, number | null]>([
    ['a read that got no answer', {}, 300],
    ['its second retry', { attempt: 2 }, 900],
    ['the longest first wait', { random: () => 1 }, 600],
    ['no fourth try', { attempt: 3 }, null],
    ['a time-out', { error: failed(API_ERROR_REASON.NETWORK_TIMEOUT) }, null],
    ['an answer', { error: new ApiError('Broken', 500) }, null],
    ['a read that may not repeat', { retry: false }, null],
    ['a caller who left', { callerAborted: true }, null],
    ['a write', { method: 'POST' }, null],
    ['a write that does no harm twice', { method: 'post', retry: 'idempotent' }, 300],
    ['a payment, whatever its caller says', { method: 'POST', endpointPath: '/payments', retry: 'idempotent' }, null],
    [
      'a route that only begins like payments',
      { method: 'PUT', endpointPath: '/payments-x', retry: 'idempotent' },
      300,
    ],
    ['sync, which repeats itself', { endpointPath: '/sync/counts' }, null],
    ['sync, when asked for', { endpointPath: '/sync/counts', retry: 'idempotent' }, 300],
    ['the store download', { endpointPath: '/stores/s1/bootstrap?device_id=d' }, null],
    ['the server naming its wait', { error: failed(API_ERROR_REASON.SERVER_UNREACHABLE, 1200) }, 1200],
    ['the server naming a long wait', { error: failed(API_ERROR_REASON.SERVER_UNREACHABLE, 12_000) }, 5000],
  ])('%s', (_case, question, expected) => {
    expect(ask(question)).toBe(expected);
  });
});

it('lets ten retries through at once and one more every six seconds', () => {
  // The clock starts at 0, so 900 is still in the first period and the eleventh take finds no
  // token.
  const budget = new ApiRetryBudget(10, 6000, 0);
  const taken = Array.from({ length: 11 }, () => budget.tryTake(900));
  expect(taken).toEqual([...Array(10).fill(true), false]);
  // At 6000 one period is complete and adds one token, which is taken at once; 6001 belongs to the
  // next period.
  expect([budget.tryTake(5999), budget.tryTake(6000), budget.tryTake(6001)]).toEqual([false, true, false]);
});

it('stops waiting when the caller leaves', async () => {
  vi.useFakeTimers();
  try {
    const abort = new AbortController();
    const wait = waitForRetry(60_000, abort.signal);
    abort.abort();
    expect(await wait).toBe(false);
    // The abort must also clear the timer, or it would stay pending for the full minute.
    expect(vi.getTimerCount()).toBe(0);
    expect(await waitForRetry(1, abort.signal)).toBe(false);
  } finally {
    vi.useRealTimers();
  }
});
