/*
 * Runs planRetry on fake time with a mock as the installed engine, to see when a planned retry
 * becomes a cycle and when it comes to nothing.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { resultWithoutWork } from '@/lib/sync/cycle/cycle-results';
import { installSyncEngine } from '@/services/local-write/sync-calls';
import { useAuthStore } from '@/stores/auth-store';
import { recordRateLimitBackoff, recordSyncSuccess } from './circuit';
import { planRetry } from './retry';

const runCycle = vi.fn(async () => resultWithoutWork('background', { status: 'success' }));

beforeEach(() => {
  for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  vi.useFakeTimers();
  installSyncEngine(runCycle);
});
afterEach(() => {
  installSyncEngine(null);
  recordSyncSuccess();
  useAuthStore.setState({ authMode: null });
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it('tries a failed sync again when the breaker allows it, however often that moved', () => {
  recordRateLimitBackoff(60_000);
  planRetry();
  vi.advanceTimersByTime(30_000);
  recordRateLimitBackoff(60_000);
  // That makes 89 s. The first timer, due soon after 60 s, finds the breaker open until 90 s and
  // plans anew; the next 13 s leave room for the added wake delay.
  vi.advanceTimersByTime(59_000);
  expect(runCycle).not.toHaveBeenCalled();
  vi.advanceTimersByTime(13_000);
  expect(runCycle).toHaveBeenCalledOnce();

  useAuthStore.setState({ authMode: 'reauth_required' });
  planRetry();
  // The timer still goes off, but its callback returns before it asks for a cycle.
  vi.advanceTimersByTime(60_000);
  expect(runCycle).toHaveBeenCalledOnce();
});
