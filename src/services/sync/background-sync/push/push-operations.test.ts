import { beforeEach, describe, expect, it, vi } from 'vitest';
import { secureStorage } from '@/lib/access/secure-storage';
import { ApiError } from '@/lib/api/api-error';
import { newId } from '@/lib/ids';
import { notificationHistoryService } from '@/services/messages/notification-history';
import { withSignedInCashier } from '@/services/session/testing';
import { syncService } from '@/services/sync/outbox';
import { queueRow } from '@/services/sync/outbox/testing';
import { signIn } from '../../../../../server/test-client';
import { TINY } from '../../../../../server/testing';
import { isPushQuarantined } from '../device-pause';
import { pushOperations } from './push-operations';

const { storeId, cashier, owner } = TINY;
const server = withSignedInCashier();
beforeEach(() => void vi.spyOn(console, 'log').mockImplementation(() => {}));

function queueCustomer(name: string, fields: object = {}): Promise<string> {
  const id = newId();
  return queueRow({
    entity_id: id,
    operation: 'create',
    payload: { id, name, store_id: storeId, local_outbox_store_id: storeId },
    created_by_user_id: cashier.id,
    ...fields,
  });
}

const takeAll = () => syncService.getPending(100, { storeId });
const savedNames = () =>
  server()
    .store.ofOutlet('customers', storeId)
    .map((customer) => customer.name);

describe('sending queued changes', () => {
  it('gives one answer for each row, and keeps author tokens out of the history', async () => {
    const id = await queueCustomer('Yaw', { outbox_author_token: 'secret.token' });
    const { results } = await pushOperations(await takeAll());
    expect(results).toMatchObject([{ id, success: true, server_timestamp: expect.any(String) }]);
    expect(savedNames()).toContain('Yaw');

    const history = await notificationHistoryService.getAll();
    expect(history.map((item) => item.title).sort()).toEqual(['push:ok', 'push:start']);
    expect(JSON.stringify(history)).not.toContain('secret');
  });

  it('lands all others when the server chokes on a request', async () => {
    await queueCustomer('Yaw');
    await queueCustomer('Abena');
    server().faults.next('/sync/push', { kind: 'status', status: 413 }, 2);
    const { results } = await pushOperations(await takeAll());
    expect(results.map((result) => result.code ?? 'saved')).toEqual(['PUSH_REQUEST_REJECTED', 'saved']);
  });

  it('tells which rows are left when the network goes', async () => {
    for (let n = 0; n < 60; n += 1) await queueCustomer(`Customer ${n}`);
    const rows = await takeAll();
    server().faults.next('/sync/push', { kind: 'slow', ms: 1 });
    server().faults.next('/sync/push', { kind: 'no-answer' });
    const { results, unsent } = await pushOperations(rows);
    expect([results.length, unsent?.ids.length]).toEqual([50, 10]);
    await expect(pushOperations([], AbortSignal.abort())).rejects.toThrow();
  });

  it('renews an expired session once', async () => {
    await queueCustomer('Yaw');
    server().faults.next('/sync/push', { kind: 'status', status: 401, body: { code: 'token_expired' } });
    expect((await pushOperations(await takeAll())).results).toMatchObject([{ success: true }]);

    server().faults.always('/sync/push', { kind: 'status', status: 401, body: { code: 'token_expired' } });
    await queueCustomer('Abena');
    await expect(pushOperations(await takeAll())).rejects.toMatchObject({ statusCode: 401 });
    expect(await secureStorage.getAuthToken()).not.toBeNull();
  });

  it('passes on what the server says of the sender and the device', async () => {
    await queueCustomer('Yaw');
    const answer = {
      results: [{}],
      push_quarantined: true,
      drain_only: true,
      cutoff_at: ' 2026-03-05 ',
      membership_status: ' ',
    };
    server().faults.next('/sync/push', { kind: 'status', status: 200, body: answer });
    expect(await pushOperations(await takeAll())).toEqual({ results: [], drain_only: true, cutoff_at: '2026-03-05' });
    expect(isPushQuarantined()).toBe(true);
    await pushOperations(await takeAll());
    expect(isPushQuarantined()).toBe(false);
  });
});

describe('a sign-in that changed', () => {
  const refusal = new ApiError('Store session changed; waiting for the correct session before uploading.');

  it('keeps the rows of another outlet at home', async () => {
    await queueCustomer('Yaw', { payload: { name: 'Yaw', store_id: 'other' } });
    await expect(pushOperations(await syncService.getPending())).rejects.toEqual(refusal);
  });

  it('stops the upload between two requests', async () => {
    for (let n = 0; n < 51; n += 1) await queueCustomer(`Customer ${n}`);
    const rows = await takeAll();
    const other = await signIn(server(), owner);
    const record = vi.spyOn(syncService, 'batchBelongsToStore').mockImplementation(async () => {
      if (record.mock.calls.length === 2) await secureStorage.setAuthToken(other.session.token);
      return true;
    });
    const { results, unsent } = await pushOperations(rows);
    expect(results).toHaveLength(50);
    expect(unsent).toEqual({ ids: [rows.at(-1)?.id], error: refusal.message });
  });

  it('sends nothing for nobody', async () => {
    await secureStorage.clear();
    await expect(pushOperations([])).rejects.toMatchObject({ statusCode: 401 });
  });
});
