import { expect, it } from 'vitest';
import { recordCustomerPaymentWithAllocations } from '@/services/receivables';
import { cocoaFor, readBalance, sell, withOpenTill } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { signIn } from '../../../server/test-client';
import { TINY } from '../../../server/testing';
import { createCover, endCover, transferOwnership } from './book';
import { approveCustomerDeleteRecommendation, listCustomerDeleteRecommendations } from './delete-recommendations';
import { loadCustomerPage } from './page';
import { deleteCustomer } from './update';

const server = withOpenTill();
const { storeId, customerId, cashier, owner, rep } = TINY;
const at = { storeId, customerId };

async function shownTo(userId: string, id: string = customerId, outletId: string = storeId) {
  const page = await loadCustomerPage(outletId, id, userId);
  return typeof page === 'string' ? page : page.mode;
}

async function changeOnServer(fields: object) {
  server().store.change({}, (write) => write.put('customers', { id: customerId, ...fields }));
  await runSyncCycle('manual');
}

it("opens for a rep only what is in their book, or in nobody's", async () => {
  expect(await shownTo(rep.id)).toBe('unclaimed_cleanup');
  expect(await shownTo(rep.id, TINY.walkInId)).toBe('denied');
  expect(await shownTo(cashier.id, customerId, 'another-outlet')).toBe('not-found');

  await changeOnServer({ primary_owner_id: owner.id });
  expect([await shownTo(rep.id), await shownTo(cashier.id)]).toEqual(['denied', 'normal']);
  const cover = await createCover({ ...at, repUserId: rep.id });
  expect(await shownTo(rep.id)).toBe('normal');
  await expect(createCover({ ...at, repUserId: rep.id })).rejects.toThrow('already has an open cover');
  await endCover({ ...at, coverId: String(cover.id) });
  expect(await shownTo(rep.id)).toBe('denied');
  await transferOwnership({ ...at, toOwnerId: rep.id });
  expect(await shownTo(rep.id)).toBe('normal');
});

it('opens a deleted customer for as long as they owe, and takes their money', async () => {
  await sell(cocoaFor(2000, 'on_account'));
  await runSyncCycle('manual');
  await changeOnServer({ is_active: false, deleted_at: new Date().toISOString() });
  expect(await shownTo(cashier.id)).toBe('normal');

  await recordCustomerPaymentWithAllocations({ ...at, amountCents: 2000, type: 'payment' });
  await runSyncCycle('manual');
  expect([await readBalance(), server().store.get('customers', customerId)?.credit_balance_cents]).toEqual([0, 0]);
  expect(await loadCustomerPage(storeId, customerId, cashier.id, { keepsDeleted: true })).toHaveProperty('mode');
  expect(await shownTo(cashier.id)).toBe('not-found');
});

it("deletes on a rep's word only with a manager, and never somebody who has come to owe", async () => {
  const path = `/stores/${storeId}/customer-delete-recommendations`;
  const inField = await signIn(server(), rep, { storeId });
  await inField.post(path, { customer_id: customerId, reason: 'The shop has closed' });
  const recommendationId = String((await listCustomerDeleteRecommendations({ storeId }))[0]?.id);
  await expect(inField.post(`${path}/${recommendationId}/approve`, {})).rejects.toMatchObject({ status: 403 });

  await sell(cocoaFor(2000, 'on_account'));
  await runSyncCycle('manual');
  await expect(approveCustomerDeleteRecommendation({ storeId, recommendationId })).rejects.toThrow('still owes');
  await recordCustomerPaymentWithAllocations({ ...at, amountCents: 2000, type: 'payment' });
  await runSyncCycle('manual');
  await approveCustomerDeleteRecommendation({ storeId, recommendationId });
  await runSyncCycle('manual');
  expect(await shownTo(cashier.id)).toBe('not-found');
});

it('asks nobody to delete a customer who is gone already', async () => {
  const inField = await signIn(server(), rep, { storeId });
  const reason = 'The shop has closed';
  await inField.post(`/stores/${storeId}/customer-delete-recommendations`, { customer_id: customerId, reason });
  await deleteCustomer(customerId);
  await runSyncCycle('manual');
  expect(await listCustomerDeleteRecommendations({ storeId })).toEqual([]);
});
