/*
 * Checks that reloading the customers' accounts from the server keeps balances and ledger rows
 * right. The tests share one starting point, a customer who owes 9000, and work out expected
 * balances from there: a payment of 500 leaves 8500. They steer the test server with refusals and
 * faults queued for its next matching call, so a fault has to be queued just before the request it
 * is meant for. Payments come from this till through `credit` or from another one through
 * `payAtAnotherTill`.
 */
import { expect, it, vi } from 'vitest';
import { newId } from '@/lib/ids';
import { credit, readBalance, sync, withOwedSale } from '@/services/receivables/testing';
import { readRow } from '@/services/sync/background-sync/pull/testing';
import { importBootstrapPayload } from '@/services/sync/local-store/import-snapshot';
import { syncService } from '@/services/sync/outbox';
import { queueRow } from '@/services/sync/outbox/testing';
import { getBootstrapData } from '@/services/sync/store/envelope';
import { postCredit } from '../../../../server/books/money/credit';
import { TINY } from '../../../../server/testing';
import { refreshCreditFromServer } from './index';

const { storeId, customerId } = TINY;
const server = withOwedSale();

/** Takes 500 here and gives them up in review. */
async function giveUpPayment(beforeChoice = async () => {}) {
  const id = await credit(500);
  server().refusals.next('credit_transactions', { needs_review: true, error: 'Already recorded' });
  await sync();
  // The refused payment still counts here, 9000 less 500, until the choice below drops it.
  expect(await readBalance()).toBe(8500);
  const [refused] = await syncService.listNeedsReview();
  // Runs after the sync and before the choice, so a fault queued here can't be used up by that
  // sync.
  await beforeChoice();
  await syncService.resolveReviewKeepServer(refused?.id ?? '');
  return id;
}

function payAtAnotherTill(cents: number) {
  const { store } = server();
  // A payment lowers the debt, so it's stored negative: 1000 becomes -1000.
  const row = { id: newId(), store_id: storeId, customer_id: customerId, type: 'payment', amount_cents: -cents };
  return store.change({}, (write) => postCredit(write, store, row));
}

/** Lets something happen after the server has made the next snapshot and before the till has it. */
function whileSnapshotTravels(work: () => Promise<unknown>): void {
  const realFetch = globalThis.fetch;
  vi.spyOn(globalThis, 'fetch').mockImplementationOnce(async (...request) => {
    expect(String(request[0])).toContain('/bootstrap');
    const answer = await realFetch(...request);
    await work();
    return answer;
  });
}

/**
 * Polls, because the balance may settle only after the call that caused the change has returned.
 */
const expectBalance = (cents: number) => vi.waitFor(async () => expect(await readBalance()).toBe(cents));

it('fetches the accounts alone, and not each sale of a busy shop', async () => {
  const parse = vi.spyOn(JSON, 'parse');
  await refreshCreditFromServer(storeId);
  const [answer] = parse.mock.results.filter(({ value }) => value?.oplog_watermark);
  // Also proves that a snapshot was found: without one, the check for absent sales below would
  // pass by itself.
  expect(answer?.value.customers).toContainEqual(expect.objectContaining({ id: customerId }));
  expect(answer?.value.sales).toBeUndefined();
});

it('undoes a ledger row that was given up for the server’s version', async () => {
  const id = await giveUpPayment();
  await expectBalance(9000);
  await vi.waitFor(async () => expect(await readRow('credit_transactions', `id = '${id}'`)).toBeNull());
});

it('does so after a later sync when it couldn’t at once, and then no more', async () => {
  const failed = vi.spyOn(console, 'warn').mockImplementation(() => {});
  await giveUpPayment(async () => server().faults.next(/bootstrap/, { kind: 'status', status: 400 }));
  // The warning shows that the first reload has failed, so the sync below is what has to make up
  // for it.
  await vi.waitFor(() => expect(failed.mock.calls.flat()).toContain('reload after a dropped upload failed'));
  await sync();
  await expectBalance(9000);
  // With the mark gone, no further reload is owed.
  await vi.waitFor(async () => expect(await readRow('app_state', "key GLOB 'credit_reload_owed:*'")).toBeNull());
});

it('a download keeps no balance for a share, whose upload moves none', async () => {
  const share = { id: newId(), store_id: storeId, customer_id: customerId, amount_cents: 500 };
  const payload = { ...share, credit_transaction_id: await credit(500) };
  const rowId = await queueRow({
    entity_type: 'payment_balance_allocations',
    entity_id: share.id,
    operation: 'create',
    payload,
    created_by_user_id: TINY.cashier.id,
  });
  server().refusals.next('payment_balance_allocations', { retriable: true });
  await sync();
  payAtAnotherTill(1000);
  await importBootstrapPayload({ id: storeId, name: 'Shop' }, await getBootstrapData(storeId));
  // 9000 less 500 here and 1000 at the other till. A balance kept for the waiting share would
  // still be 8500.
  expect(await readBalance()).toBe(7500);

  await syncService.retryOutboundUpload(rowId);
  await sync();
  await expectBalance(7500);
});

it('keeps customers and what they owe when the server names nobody', async () => {
  const body = { customers: [], credit_transactions: [], payment_allocations: [] };
  server().faults.next(/bootstrap$/, { kind: 'status', status: 200, body });
  await refreshCreditFromServer(storeId);
  expect(await readBalance()).toBe(9000);
  expect(await readRow('credit_transactions', `customer_id = '${customerId}'`)).not.toBeNull();
});

it('leaves unsent money on its account', async () => {
  const id = await credit(500);
  await refreshCreditFromServer(storeId);
  // The server's snapshot still says 9000, as the payment was never uploaded.
  expect(await readBalance()).toBe(8500);
  expect(await readRow('credit_transactions', `id = '${id}'`)).not.toBeNull();
});

it('has the payments again that came or were taken while the snapshot was on its way', async () => {
  whileSnapshotTravels(async () => {
    payAtAnotherTill(1000);
    await credit(500);
    await sync();
  });
  await refreshCreditFromServer(storeId);
  await sync();
  // The snapshot was made at 9000, before both payments: less 1000 and 500 that leaves 7500.
  expect(await readBalance()).toBe(7500);
});
