/*
 * Checks what is shown when the server is quick, slow, silent or refusing, and what the device is
 * told in each case. Fake timers make the waits exact: the device's own answer is expected after
 * 3000 ms, and the server's late one goes to the callback. A line found silent is remembered
 * between calls, so the tests also cover what ends that.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ApiError } from '../api/api-error';
import { reportApiResponseReached } from '../network';
import { isRefusal, isSlowServer, serverOrDevice, withinServerWait } from './server-or-device';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  // An answered call ends the memory of a silent line, which would otherwise shorten the waits of
  // the next test.
  reportApiResponseReached(200);
  vi.useRealTimers();
});

const after = <T>(ms: number, answer: T): Promise<T> => new Promise((done) => setTimeout(() => done(answer), ms));

it.each([
  ['a quick server', 1000, ['own'], [1000, ['server'], []]],
  ['a slow one', 20_000, ['own'], [3000, ['own'], [['server']]]],
  ['a slow one, where the device has nothing', 20_000, null, [20_000, ['server'], []]],
] as const)('gives the answer of %s', async (_, ms, own, [shownAfter, shown, laterAnswers]) => {
  const later: (readonly string[])[] = [];
  const begun = Date.now();
  const answer = serverOrDevice<readonly string[]>(
    after(ms, ['server']),
    async () => own,
    (news) => later.push(news),
  );
  // The time is taken when the answer settles, not after the 30 seconds that follow; those let the
  // server's answer at 20,000 ms still arrive.
  const timed = answer.then((data) => [Date.now() - begun, data]);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(await timed).toEqual([shownAfter, shown]);
  expect(later).toEqual(laterAnswers);
});

it('tells the device why it is asked', async () => {
  const refused = new ApiError('No', 403, undefined, {});
  const asked: unknown[] = [];
  const readDevice = async (failure: unknown) => {
    asked.push(failure);
    return isRefusal(failure) ? null : 'own';
  };
  // The device gives null for a refusal, so the server's own error must come through, the same
  // object.
  await expect(serverOrDevice(Promise.reject(refused), readDevice)).rejects.toBe(refused);
  expect(await serverOrDevice(Promise.reject(new ApiError('Broken', 503)), readDevice)).toBe('own');
  const slow = serverOrDevice(after(9000, 'server'), readDevice);
  await vi.advanceTimersByTimeAsync(3000);
  expect(await slow).toBe('own');
  expect(asked.map(isSlowServer)).toEqual([false, false, true]);
});

it('waits for a silent line once, until something is answered or half a minute has passed', async () => {
  const begun = Date.now();
  const waited = async (meanwhile?: () => void) => {
    const from = Date.now();
    // Gives the time until the wait was given up; 0 means that it failed without waiting.
    const ended = withinServerWait(after(60_000, 'server')).catch(() => Date.now() - from);
    meanwhile?.();
    await vi.advanceTimersByTimeAsync(3000);
    return ended;
  };
  // Others are answered while one report takes long.
  expect(await waited(() => reportApiResponseReached(200))).toBe(3000);
  expect([await waited(), await waited()]).toEqual([3000, 0]);
  reportApiResponseReached(200);
  expect([await waited(), await waited()]).toEqual([3000, 0]);
  // Five calls have used 15,000 ms, so this moves on by 45,000, to a minute after the start. The
  // last full wait ended at 12,000, more than half a minute earlier.
  await vi.advanceTimersByTimeAsync(30_000 - (Date.now() - begun) + 30_000);
  expect(await waited()).toBe(3000);
  // An answer that is there already needs no waiting.
  await expect(withinServerWait(Promise.resolve('kept'))).resolves.toBe('kept');
});
