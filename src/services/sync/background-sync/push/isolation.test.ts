/*
 * Checks how refused push requests are halved, which rows get the blame and when the whole push is
 * given up. `push` makes a batch of each string with one row per letter, and notes every request
 * as the letters it carried. `landed` spells the results in order, with `!` before each refused
 * row.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { ApiError } from '@/lib/api/api-error';
import type { OutboxEntry } from '@/lib/sync/outbox/outbox-row';
import { pushBatchesIsolatingFailures } from './isolation';

const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
// The spy lasts for the whole file, so its calls are cleared; otherwise the check that nothing was
// logged would count splits of earlier tests.
beforeEach(() => warn.mockClear());

const refused = (status: number, reason?: string) => new ApiError('no', status, undefined, undefined, reason);

/** Sends batches of rows named by letters; `refuse` says how the server takes a request. */
async function push(batches: string[], refuse: (rows: string) => unknown) {
  const requests: string[] = [];
  const outcome = await pushBatchesIsolatingFailures(
    batches.map((batch) => [...batch].map((id) => ({ id }) as OutboxEntry)),
    async (rows) => {
      const names = rows.map((row) => row.id).join('');
      requests.push(names);
      const error = refuse(names);
      // Any falsy answer lets the request through, which is why the tests can write `condition &&
      // error`.
      if (error) throw error;
      return rows.map(({ id }) => ({ id, success: true }));
    },
  );
  const landed = outcome.results.map(({ id, success }) => (success ? id : `!${id}`)).join('');
  return { ...outcome, requests, landed };
}

it('finds the one bad row by halves and lands all others in order', async () => {
  const { requests, landed, results } = await push(['abcde'], (rows) => rows.includes('d') && refused(400));
  // The larger half goes first: five rows split into three and two. `abc` lands at once, `de` is
  // refused and split again, and `d` is refused alone.
  expect(requests).toEqual(['abcde', 'abc', 'de', 'd', 'e']);
  expect(landed).toBe('abc!de');
  expect(results[3]).toMatchObject({
    error: 'Server refused this change (HTTP 400): no',
    code: 'PUSH_REQUEST_REJECTED',
    request_status: 400,
  });
});

it('blames the server where it refuses every row, and a row that is refused beside others', async () => {
  const codes = async (batch: string, bad: string) =>
    (await push([batch], (rows) => [...rows].some((row) => bad.includes(row)) && refused(500))).results.map(
      ({ code }) => code,
    );
  // No row landed and each was refused with a 500, so the code of each is replaced. In the next
  // case `c` lands, and `a` and `b` keep the blame.
  expect(await codes('abc', 'abc')).toEqual(['PUSH_ABORTED', 'PUSH_ABORTED', 'PUSH_ABORTED']);
  expect(await codes('abc', 'ab')).toEqual(['PUSH_REQUEST_REJECTED', 'PUSH_REQUEST_REJECTED', undefined]);
  // The second request fails whole.
  const { results } = await push(['abc', 'de'], () => refused(500));
  // Three results and not five: the first batch used up the one search for a bad row, so `de`
  // isn't split and stays unsent.
  expect(results.map(({ code }) => code)).toEqual(['PUSH_ABORTED', 'PUSH_ABORTED', 'PUSH_ABORTED']);
});

it('halves what is too large in every batch, but looks for a bad row only once', async () => {
  const { landed, unsent } = await push(['a', 'bc', 'de', 'fg', 'hi'], (rows) => {
    if (rows === 'a' || rows === 'de') return refused(413);
    if (rows === 'c' || rows === 'bc' || rows === 'fg') return refused(500);
  });
  // `a` is refused alone, without a split. `bc` uses up the search for a bad row and leaves `c`
  // refused, yet `de` is still halved because it was too large.
  expect(landed).toBe('!ab!cde');
  // `fg` fails with a 500 after the search is used up, so it stays whole, and `hi` behind it is
  // never requested.
  expect(unsent).toEqual({ ids: ['f', 'g', 'h', 'i'], error: 'no' });
});

it('gives up on the whole push when nothing has landed yet', async () => {
  // This error has no status, so it blames no row and causes no split. With no results yet, the
  // same error object is thrown on.
  const offline = new ApiError('offline');
  await expect(push(['ab', 'c'], () => offline)).rejects.toBe(offline);
  expect(await push(['ab', 'c'], (rows) => rows === 'c' && offline)).toMatchObject({
    landed: 'ab',
    unsent: { ids: ['c'], error: 'offline' },
  });
});

it('never splits for a refused device', async () => {
  // A 403 is not among the statuses that blame a row, 400 and 500, so the error comes out as it
  // went in.
  const blocked = refused(403, 'device_blocked');
  await expect(push(['abcd'], () => blocked)).rejects.toBe(blocked);
  expect(warn).not.toHaveBeenCalled();
});

it('takes a plain error for what it says', async () => {
  // Without an `ApiError` there is no status to read, so the 413 is found in the message. The pair
  // is halved, and both rows land alone.
  expect((await push(['ab'], (rows) => rows === 'ab' && new Error('HTTP 413'))).landed).toBe('ab');
});
