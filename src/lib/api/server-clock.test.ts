import { afterEach, expect, it, vi } from 'vitest';
import { forgetServerClock, noteServerDate, serverClockOffsetMs } from './server-clock';

afterEach(() => {
  vi.useRealTimers();
  forgetServerClock();
});

it('knows how far the clocks are apart until somebody sets this one', () => {
  vi.useFakeTimers({ now: Date.parse('2026-03-04T14:00:00.500Z') });
  expect(serverClockOffsetMs()).toBeNull();
  noteServerDate('Wed, 04 Mar 2026 12:00:00 GMT', Date.now());
  noteServerDate('soon', Date.now());
  vi.advanceTimersByTime(60_000);
  expect(serverClockOffsetMs()).toBe(2 * 60 * 60_000);
  vi.setSystemTime(Date.parse('2026-03-04T12:01:00.000Z'));
  expect(serverClockOffsetMs()).toBeNull();
});
