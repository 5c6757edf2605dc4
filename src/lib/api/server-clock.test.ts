/*
 * Checks the measured clock offset on fake timers, where the device's time can be set at will. The
 * measurement is kept in the module, so it is dropped after each test.
 */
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
  // Setting the time moves Date but not performance.now, so the computed clock start jumps by
  // about two hours, far over the one second allowed.
  vi.setSystemTime(Date.parse('2026-03-04T12:01:00.000Z'));
  expect(serverClockOffsetMs()).toBeNull();
});

it('calls no clock wrong when the device has slept in the middle of a call', () => {
  vi.useFakeTimers({ now: Date.parse('2026-03-04T12:00:00.500Z') });
  const sentAt = Date.now();
  vi.setSystemTime(Date.parse('2026-03-04T12:40:00.500Z'));
  // Forty minutes exceed the two-minute limit; taken at face value, they would give an offset of
  // twenty minutes.
  noteServerDate('Wed, 04 Mar 2026 12:00:00 GMT', sentAt);
  expect(serverClockOffsetMs()).toBeNull();
});
