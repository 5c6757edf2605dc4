/*
 * Runs the waiting rules against a test database, through the same syncService that the app calls.
 * Rows are queued directly, put on hold or hit by a loss of access, and then judged twice: by
 * their stored columns and by whether getPending offers them. Time is moved by passing an earlier
 * clock value or creation date, so no test has to wait.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { useTestDb } from '@/db/testing';
import { extractGateBWaitingMeta } from '@/lib/sync/push/gate-b';
import { syncService } from '../index';
import { queueRow, readRow, secondsAgo, syncAs } from '../testing';

useTestDb();
vi.spyOn(console, 'log').mockImplementation(() => {});
beforeEach(() => syncAs('store-a'));

/**
 * The capital in U2 is deliberate input: ids are normalised on the way into the note, where the
 * second test expects u2.
 */
const hold = { releasedBy: 'author_sign_in', errorMessage: 'Waiting for the author', deniedUserId: 'U2' };
const sendable = async () => (await syncService.getPending(50, { storeId: 'store-a' })).map((row) => row.id);

describe('a row that the server lets wait', () => {
  it('is passed over until its hold has run out, and is never counted as refused', async () => {
    const id = await queueRow({ payload: { store_id: 'store-a', name: 'Ama' }, created_by_user_id: 'u1' });
    await syncService.markProcessing(id);
    await syncService.markGateBWaiting(id, hold);
    expect(await readRow(id)).toMatchObject({
      sync_status: 'pending',
      retry_policy_reason: 'gate_b_waiting',
      push_attempts: 0,
      last_error: 'Waiting for the author',
    });
    expect(await sendable()).toEqual([]);

    // The third argument sets the time of the refusal. At 31 seconds back the first hold is over,
    // while the refusal made just now still held the row.
    await syncService.markGateBWaiting(id, hold, Date.now() - 31_000);
    expect(await sendable()).toEqual([id]);
  });

  it('remembers the first answer where the next one says less', async () => {
    const id = await queueRow({ payload: { store_id: 'store-a' }, created_by_user_id: 'u1' });
    await syncService.markGateBWaiting(id, { ...hold, code: 'AUTHOR_UNVERIFIED', deniedTokenIat: 5 }, 1000);
    // A blank user id counts as not given, so u2 stays, and so do the code and the token time 5.
    // Only released_by is taken from the newest answer without looking back. The start of the wait
    // stays at 1000 ms, the time of the first call.
    await syncService.markGateBWaiting(id, { errorMessage: 'Again', releasedBy: 'parent_sync', deniedUserId: ' ' });
    expect(extractGateBWaitingMeta((await readRow(id))?.payload)).toMatchObject({
      released_by: 'parent_sync',
      code: 'AUTHOR_UNVERIFIED',
      waiting_since: '1970-01-01T00:00:01.000Z',
      author_user_id: 'u1',
      denied_user_id: 'u2',
      denied_token_iat: 5,
    });
  });

  it('keeps a payload that can’t take the note', async () => {
    // Valid JSON, but not an object that a note could be added to. The update then gets null for
    // the payload, and COALESCE keeps the stored text.
    const id = await queueRow({ payload: '[1]' });
    await syncService.markGateBWaiting(id, hold);
    expect(await readRow(id)).toMatchObject({ payload: '[1]', retry_policy_reason: 'gate_b_waiting' });
  });

  it('goes as soon as its author signs in', async () => {
    const payload = { store_id: 'store-a', name: 'Ama' };
    const [own, other] = [
      await queueRow({ payload, created_by_user_id: 'u1' }),
      await queueRow({ payload, created_by_user_id: 'u3' }),
    ];
    // Both holds start now, so neither row could go by the passing of time: only the release can
    // make one sendable.
    for (const id of [own, other]) await syncService.markGateBWaiting(id, hold);
    expect(await syncService.releaseGateBWaitingRows({ kind: 'author_sign_in', userId: 'u1' })).toBe(1);
    expect(await sendable()).toEqual([own]);
    const released = await readRow(own);
    expect(released).toMatchObject({ retry_policy_reason: null, last_error: null, retry_count: 0 });
    // The note about the wait must be gone again, so that the payload is sent just as it was
    // queued.
    expect(JSON.parse(released?.payload ?? '')).toEqual(payload);
  });
});

describe('the end of somebody’s access', () => {
  it('stops what they did since and keeps the rest for the next sign-in', async () => {
    // The fields are spread last, so a case can override the default age of 10 seconds, which lies
    // after the cutoff of 50 seconds ago.
    const by = (user: string, fields = {}) =>
      queueRow({ payload: { store_id: 'store-a', user_id: user }, created_at: secondsAgo(10), ...fields });
    const late = await by('u1');
    const fault = { sync_status: 'failed', retry_policy_reason: 'server_fault', push_attempts: 6 };
    // Made 100 seconds ago, before the cutoff, so it is kept. Its six used tries are set back to
    // 0, which is why it can be sent at the end.
    const early = await by('u1', { created_at: secondsAgo(100), ...fault });
    const held = await by('u2', { retry_policy_reason: 'store_session_mismatch', last_conflict_at: 'then' });
    // Made after the cutoff by the same user, yet untouched: rows under review aren't selected at
    // all.
    const decided = await by('u1', { sync_status: 'failed', retry_policy_reason: 'needs_review' });
    const elsewhere = await queueRow({ payload: { store_id: 'store-b', user_id: 'u1' } });

    // Written with capitals to show that outlet ids are compared in normalised form. The two kept
    // rows are early and held.
    const loss = { storeId: 'Store-A', affectedUserId: 'u1', cutoffAt: secondsAgo(50) };
    expect(await syncService.applyScopedMembershipLossFreeze(loss)).toEqual({
      frozenCount: 1,
      keptRecoverableCount: 2,
    });

    const reasons = await Promise.all([late, early, held, decided, elsewhere].map(readRow));
    expect(reasons.map((row) => row?.retry_policy_reason)).toEqual([
      'non_retriable',
      'auth_required',
      'store_session_mismatch',
      'needs_review',
      null,
    ]);
    expect(reasons[0]).toMatchObject({
      sync_status: 'failed',
      last_error: 'Access ended — could not sync this change',
    });
    // A row that already waited for something else keeps its reason and also the time from which
    // its hold is counted.
    expect(reasons[2]?.last_conflict_at).toBe('then');
    expect(await sendable()).toContain(early);
  });
});
