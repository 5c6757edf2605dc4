/*
 * Puts payment shares through a sync against the test server, then checks the share, the sale's
 * paid state, the outbox row and the customer's balance on the till. The helper pay stores a
 * payment with its share and queues the share; a test then lets the server judge it or primes a
 * refusal with refusals.next, and calls sync. Later tests settle waiting rows through syncService
 * and check that payments of an older debt are accepted. A positive balance is debt, and the owed
 * sale starts it at 9000.
 */
import { describe, expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { saveOutboxAuthorToken } from '@/lib/access/outbox-author-token-storage';
import { newId } from '@/lib/ids';
import { ALLOCATION_MANUAL_RETRY_REASON } from '@/lib/sync/review/allocation-review';
import { insertRow, readRow } from '@/services/sync/background-sync/pull/testing';
import { syncService } from '@/services/sync/outbox';
import { queueRow, readRow as readQueued } from '@/services/sync/outbox/testing';
import { writePullPosition } from '@/services/sync/sync-apply/pull-position';
import { postCredit } from '../../../server/books/money/credit';
import { recordSale } from '../../../server/books/money/sales';
import { PAYMENTS, takeMoney } from '../../../server/payments/settle';
import { signIn } from '../../../server/test-client';
import { TINY } from '../../../server/testing';
import { gate } from '../../../test/gate';
import { adoptServerPaymentAllocationRow, reconcilePaymentAllocationAfterPushReject } from './refused-allocations';
import { refreshSalePaidStateForAllocations } from './sale-paid-state';
import { credit, nextReload, OWED_SALE, readBalance, readOwedSale, sync, withOwedSale } from './testing';

const { storeId, customerId, cashier, owner } = TINY;
const server = withOwedSale();

const UNPAID = { buyer_payment_status: 'unpaid', amount_paid_cents: 0, store_funds_status: 'not_received' };
const PAID = { buyer_payment_status: 'paid', amount_paid_cents: 9000, store_funds_status: 'received' };

const OVER_ORDER = { reason: 'allocation_rejected', code: 'ALLOCATION_OVER_ORDER' };

interface Payment {
  paid?: number;
  /** Null puts the share on the earlier balance. */
  saleId?: string | null;
  queued?: Parameters<typeof queueRow>[0];
}

/** Takes a payment on this till and puts 9000 of it on a sale. */
async function pay({ paid = 9000, saleId = OWED_SALE.id, queued }: Payment = {}) {
  // A share without a sale lives in a table of its own, and the queued row must name the same
  // table for the refusal to reach the right handler.
  const table = saleId ? 'payment_allocations' : 'payment_balance_allocations';
  // The share stays at 9000 whatever was paid, so paying 5000 makes a share that is larger than
  // its payment.
  const share = {
    id: newId(),
    store_id: storeId,
    customer_id: customerId,
    credit_transaction_id: await credit(paid),
    amount_cents: 9000,
    status: 'applied',
    ...(saleId && { sale_id: saleId }),
  };
  await insertRow(table, share);
  // Comes after the insert, because the sale's paid state is worked out from the shares that are
  // stored.
  await refreshSalePaidStateForAllocations(storeId, saleId ? [saleId] : []);
  const fields = { entity_type: table, entity_id: share.id, created_by_user_id: cashier.id };
  // The test's own fields are spread last, so they can replace the operation or add a retry
  // reason.
  const rowId = await queueRow({ ...fields, operation: 'create', payload: share, ...queued });
  // A function rather than a row, so that each call reads the share as it is at that moment.
  return { share, rowId, stored: () => readRow(table, `id = '${share.id}'`) };
}

describe('a share that the server refuses', () => {
  it('is taken back when it is more than was paid; the money stays on the account', async () => {
    const { share, rowId, stored } = await pay({ paid: 5000 });
    // Before the sync the till takes the share at its word and shows the sale as paid.
    expect(await readOwedSale()).toMatchObject(PAID);
    await sync();
    // The refusal is settled on the spot, so the row is finished and isn't sent again.
    expect(await readQueued(rowId)).toMatchObject({ sync_status: 'synced' });
    expect(await stored()).toMatchObject({ status: 'reversed' });
    expect(await readOwedSale()).toMatchObject(UNPAID);
    expect(await readRow('sale_allocation_paid_marks')).toBeNull();
    // The sale's 9000 less the 5000 paid: reversing the share leaves the payment itself in the
    // ledger.
    expect(await readBalance()).toBe(4000);

    // The second call stands for a repeat after an interrupted first one. Full rows are compared,
    // so even a new updated_at would fail; the reversal skips a share that is already reversed.
    const before = [await stored(), await readOwedSale()];
    await reconcilePaymentAllocationAfterPushReject(share.id, { operation: 'create' });
    expect([await stored(), await readOwedSale()]).toEqual(before);
  });

  it('leaves a sale paid that another share paid first', async () => {
    // The shares are made one after the other, so the first is queued first and takes all the room
    // that the sale has.
    const [first, second] = [await pay(), await pay()];
    await sync();
    expect([await first.stored(), await second.stored()]).toMatchObject([
      { status: 'applied' },
      { status: 'reversed' },
    ]);
    expect(await readOwedSale()).toMatchObject(PAID);
    // Both payments count though only one share stands: 9000 less 18000 is -9000, which is credit
    // for the customer.
    expect(await readBalance()).toBe(-9000);
  });

  it('is taken off the earlier balance', async () => {
    const { rowId, stored } = await pay({ paid: 5000, saleId: null });
    await sync();
    expect(await readQueued(rowId)).toMatchObject({ sync_status: 'synced' });
    expect(await stored()).toMatchObject({ status: 'reversed' });
  });

  // The last value is the version expected on the till. Only the handler for the earlier balance
  // passes the server's version on, so that share goes from 1 to 4; the share on a sale keeps its
  // 1.
  it.each([
    ['payment_allocations', OWED_SALE.id, 1],
    ['payment_balance_allocations', null, 4],
  ])('becomes the copy that the server sent with it: %s', async (table, saleId, version) => {
    const { share, rowId, stored } = await pay({ saleId });
    // The capitals are deliberate input: the status is stored in lower case.
    const server_row = { id: share.id, tenant_id: storeId, status: 'APPLIED', amount_cents: 2000, version: 4 };
    server().refusals.next(table, { reason: 'allocation_rejected', server_row: { ...server_row, server_note: 'Cut' } });
    await sync();
    // The server's copy is taken over even though the outbox row itself goes on waiting for a
    // person.
    expect(await readQueued(rowId)).toMatchObject({ retry_policy_reason: 'needs_review' });
    expect(await stored()).toMatchObject({ status: 'applied', amount_cents: 2000, server_note: 'Cut', version });
    // With 2000 of the 9000 left on it, the sale is partly paid. In the second case the share
    // never touched the sale, which stays unpaid.
    expect(await readOwedSale()).toMatchObject({ buyer_payment_status: saleId ? 'partially_paid' : 'unpaid' });
  });

  it('takes neither another outlet’s copy nor a blank note', async () => {
    const { share, stored } = await pay();
    const before = await stored();
    // The outlet is compared before anything is written, so the reversed status is ignored.
    await adoptServerPaymentAllocationRow({ id: share.id, tenant_id: 'other', status: 'reversed' });
    // With no outlet named, this row passes that check. A blank note keeps the stored one, and as
    // status and amount are absent too, nothing differs and no update runs.
    await adoptServerPaymentAllocationRow({ id: share.id, server_note: ' ' });
    expect(await stored()).toEqual(before);
  });

  it('isn’t taken back for a refused change, but becomes the server’s copy, which no pull would bring', async () => {
    const { share, stored } = await pay({ queued: { operation: 'update' } });
    // The server holds the share at 2000 while the till still has 9000.
    server().store.change({}, (write) => write.put('payment_allocations', { ...share, amount_cents: 2000 }));
    // Moves the till's pull position past that change, so an ordinary pull would not deliver it.
    // Without this the test could pass with no reload at all.
    await withDbTransaction((db) => writePullPosition(db, storeId, { cursor: server().store.cursorAt() }));
    // The refusal carries no server row, so the till has to mark a reload as owed to get the copy.
    server().refusals.next('payment_allocations', OVER_ORDER);
    // Asked for before the sync, since the reload may already happen while it runs.
    const reloaded = nextReload();
    await sync();
    await reloaded;
    expect(await stored()).toMatchObject({ status: 'applied', amount_cents: 2000 });
    expect(await readOwedSale()).toMatchObject({ buyer_payment_status: 'partially_paid', amount_paid_cents: 0 });
  });
});

/** The choice fails at its last write, as when the application ends there: nothing of it may stay. */
async function expectAllOrNothing(rowId: string, choose: () => Promise<unknown>) {
  const db = await getLocalDb();
  const before = await readQueued(rowId);
  // Any update of a sale now aborts. SQLite undoes only the failing statement, so the earlier
  // writes vanish only if they share a transaction that is rolled back. The choice must therefore
  // change a sale, or it would not fail here.
  await db.execAsync("CREATE TRIGGER dies BEFORE UPDATE ON sales BEGIN SELECT RAISE(ABORT, 'died'); END");
  await expect(choose()).rejects.toThrow('died');
  expect(await readQueued(rowId)).toEqual(before);
  await db.execAsync('DROP TRIGGER dies');
  // The same choice is made again with the trigger gone, which shows that the failed attempt left
  // it open.
  await choose();
}

describe('a person decides', () => {
  it('to keep as credit what was paid on a sale that the server never got', async () => {
    const saleId = newId();
    // Stored without being queued, so the server never learns of this sale.
    await insertRow('sales', { id: saleId, store_id: storeId, customer_id: customerId, total_cents: 9000, ...UNPAID });
    const { share, rowId, stored } = await pay({
      saleId,
      queued: { retry_policy_reason: ALLOCATION_MANUAL_RETRY_REASON },
    });
    await sync();
    // The row waits for a person, so the sync leaves the sale looking paid.
    expect(await readRow('sales', `id = '${saleId}'`)).toMatchObject(PAID);

    const office = await signIn(server(), owner);
    // The choice is made as the owner, not as the cashier who queued the share, so the owner's
    // token is stored first.
    await saveOutboxAuthorToken(
      storeId,
      owner.id,
      (await office.get(`/stores/${storeId}/bootstrap`)).outbox_author_token,
    );
    await expectAllOrNothing(rowId, () =>
      syncService.resolveOrphanPayment(rowId, 'keep_as_credit', { role: gate('owner'), userId: owner.id }),
    );
    expect(await stored()).toMatchObject({ status: 'reversed' });
    expect(await readRow('sales', `id = '${saleId}'`)).toMatchObject(UNPAID);
    await sync();
    // The reversal reaches the server as well, so both sides agree that the share pays nothing.
    expect(server().store.get('payment_allocations', share.id)).toMatchObject({ status: 'reversed' });
    // The owed sale's 9000 is met by the 9000 paid, which counts although its share is reversed.
    expect(await readBalance()).toBe(0);
  });

  it('for the server’s version, which then comes down', async () => {
    const { share, rowId, stored } = await pay({ queued: { operation: 'update' } });
    server().refusals.next('payment_allocations', { needs_review: true });
    await sync();
    // No cycle runs after this: only the reload can bring it.
    server().store.change({}, (write) => write.put('payment_allocations', { ...share, amount_cents: 2000 }));
    await expectAllOrNothing(rowId, () => syncService.resolveReviewKeepServer(rowId));
    // The till's own share stops counting at once, before the server's copy has arrived.
    expect(await readOwedSale()).toMatchObject(UNPAID);
    // The choice doesn't wait for the reload, so the share and then the sale are polled until they
    // show the server's 2000.
    await vi.waitFor(async () => expect(await stored()).toMatchObject({ amount_cents: 2000 }));
    await vi.waitFor(async () =>
      expect(await readOwedSale()).toMatchObject({ buyer_payment_status: 'partially_paid' }),
    );
  });

  it('against a share on the earlier balance, which the server never took', async () => {
    const { rowId, stored } = await pay({ saleId: null });
    server().refusals.next('payment_balance_allocations', { needs_review: true });
    await sync();
    await syncService.resolveReviewKeepServer(rowId);
    // There is no server copy to replace it, so the share is simply gone.
    expect(await stored()).toBeNull();
  });
});

describe('a payment of an older debt counts as one', () => {
  it('though a person has yet to say whether that debt is a new one', async () => {
    // The debt is held back for a person, so the server gets the payment's share before it has the
    // debt.
    server().refusals.next('credit_transactions', { needs_review: true, error: 'This was already recorded.' });
    await credit(-9000, { type: 'debit' });
    await sync();
    const { share } = await pay({ saleId: null });
    await sync();
    const [entry] = await syncService.listNeedsReview();
    // Keeping the device's entry confirms the debt as a new one, and the next sync sends it.
    await syncService.resolveReviewKeepDevice(entry?.id ?? '');
    await sync();
    expect(server().store.get('payment_balance_allocations', share.id)).toMatchObject({ status: 'applied' });
    // The sale's 9000 plus the confirmed debt of 9000, less the 9000 paid.
    expect(await readBalance()).toBe(9000);
  });

  it('though an order was paid by phone whose charge has yet to come', async () => {
    const { store } = server();
    const of = { store_id: storeId, customer_id: customerId };
    const order = { id: newId(), ...of, total_cents: 9000, payment_method: 'on_account', payment_status: 'completed' };
    // Made on the server alone: an older debt of 9000, and an order of 9000 on account with mobile
    // money taken for it.
    store.change({}, (write) => {
      postCredit(write, store, { id: newId(), ...of, type: 'debit', amount_cents: 9000, notes: 'Opening balance' });
      recordSale(write, store, { header: order, lines: [], movements: [], idempotencyKey: null });
      const money = { sale_id: order.id, amount_cents: 9000, method: 'mobile_money', store_id: storeId };
      takeMoney(write, store, write.put(PAYMENTS, { id: newId(), ...money }));
    });
    const { share } = await pay({ saleId: null });
    await sync();
    // The share is accepted in full, so the money taken for the order has not used up the older
    // debt.
    expect(store.get('payment_balance_allocations', share.id)).toMatchObject({ status: 'applied', amount_cents: 9000 });
  });
});
