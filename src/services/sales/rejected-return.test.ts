/*
 * Covers what is left on a device after the server refuses a return. `takeReturn` writes by hand
 * the rows and figures that a return leaves behind, and the cases then either sync, so that the
 * refusal comes from the server, or call `compensateRejectedReturn` directly. Stock, balance,
 * ledger and the original sale are read back to see that the return's effects are gone, while the
 * return itself stays as a cancelled record.
 */
import { expect, it } from 'vitest';
import { getLocalDb } from '@/db';
import { newId } from '@/lib/ids';
import { returnDebtReductionIdForReturn } from '@/lib/ids/stable-ids';
import { notificationHistoryService } from '@/services/messages/notification-history';
import { credit, OWED_SALE, readBalance, readOwedSale, sync, withOwedSale } from '@/services/receivables/testing';
import { insertRow, readRow, readRows } from '@/services/sync/background-sync/pull/testing';
import { queueRow, readRow as readQueued } from '@/services/sync/outbox/testing';
import { useNoticeStore } from '@/stores/notices';
import { TINY } from '../../../server/testing';
import { updateLocalOriginalRefundStatus } from './refund-status';
import { compensateRejectedReturn } from './rejected-return';

const { storeId, customerId, cashier, floorId } = TINY;
const { product } = OWED_SALE;
const server = withOwedSale();

/** Takes both tins back: 6000 come off the sale's debt, 3000 become store credit. */
async function takeReturn(operation: 'create' | 'update' = 'create') {
  const id = newId();
  const db = await getLocalDb();
  // There is no metadata that names the original sale, so `restoreSale` has to find it through
  // `payment_ref`.
  const header = { id, store_id: storeId, customer_id: customerId, total_cents: -9000, payment_ref: OWED_SALE.id };
  await insertRow('transactions', { ...header, notes: 'Return: damp', synced: 0, upload_intent: 1 });
  // The goods go to the floor location. Only there does `dropMovements` correct all three stock
  // figures; elsewhere it would touch `inventory_balances` alone.
  const movement = { store_id: storeId, product_id: product.id, location_id: floorId, quantity_change: 2 };
  await insertRow('inventory_adjustments', { id: newId(), ...movement, reference_type: 'return', reference_id: id });
  // Inserting the movement moves no figure, so the two tins are added to each of the three by
  // hand.
  await db.execAsync(`
    UPDATE inventory_balances SET quantity_base = quantity_base + 2 WHERE product_id = '${product.id}';
    UPDATE inventory SET quantity = quantity + 2 WHERE product_id = '${product.id}';
    UPDATE products SET stock_quantity = ${product.stock + 2} WHERE id = '${product.id}'`);
  await updateLocalOriginalRefundStatus(db, OWED_SALE.id);
  const rowId = await queueRow({
    entity_type: 'transactions',
    entity_id: `${storeId}:${id}`,
    operation,
    payload: { transaction: header, items: [{ product_id: product.id, quantity: -2 }], adjustments: [] },
    created_by_user_id: cashier.id,
  });
  // This row hangs on the sale, not on the return. `takeBackCredit` can find it only by the id
  // that is computed from the return's id.
  await credit(6000, { id: returnDebtReductionIdForReturn(id), transaction_id: OWED_SALE.id, type: 'adjustment' });
  // This one carries the return's own id as its `transaction_id` and is found by that.
  await credit(3000, { transaction_id: id, type: 'adjustment' });
  return { id, rowId, stored: () => readRow('transactions', `id = '${id}'`) };
}

const readStock = async () => {
  const [stock] = await readRows(
    `SELECT b.quantity_base, i.quantity, p.stock_quantity FROM products p
     JOIN inventory i ON i.product_id = p.id JOIN inventory_balances b ON b.product_id = p.id WHERE p.id = '${product.id}'`,
  );
  // The values keep the order of the SELECT: location balance, inventory, product.
  return Object.values(stock ?? {});
};

it('takes back the goods and the money of a return that a cashier may not make, here and at the server', async () => {
  const { id, rowId, stored } = await takeReturn();
  expect(await readOwedSale()).toMatchObject({ buyer_payment_status: 'refunded', lifecycle_status: 'returned' });
  await sync();
  await sync();
  // The refusal has been dealt with, so nothing of the return is left to send.
  expect(await readQueued(rowId)).toMatchObject({ sync_status: 'synced' });
  expect(useNoticeStore.getState().notices).toMatchObject([
    { title: 'Return not accepted', message: expect.stringMatching(/Sale #\w{6} of .+, GH₵\d+\.00\.$/) },
  ]);
  // A phone may have synced without a screen.
  expect(await notificationHistoryService.getAll()).toContainEqual(
    expect.objectContaining({ type: 'sync_news', title: 'Return not accepted' }),
  );
  // The old note stays in front, and the marker with the reason follows it. The marker is also
  // what tells a second run that the work is done.
  expect(await stored()).toMatchObject({
    payment_status: 'cancelled',
    notes: 'Return: damp [rejected: Your role does not allow this change.]',
    upload_intent: 0,
  });
  // 26 with the two returned tins, less the 2 of the dropped movement.
  expect(await readStock()).toEqual([24, 24, 24]);
  // The return had taken off 6000 and 3000; their opposites put the 9000 back.
  expect(await readBalance()).toBe(9000);
  expect(server().store.get('customers', customerId)).toMatchObject({ credit_balance_cents: 9000 });
  expect(server().store.get('transactions', id)).toBeUndefined();
});

it('does so once, without the server, and lets the sale be owed again', async () => {
  const { id } = await takeReturn();
  // No request is answered from here on, so what follows has to work from local rows alone.
  server().faults.always(/./, { kind: 'no-answer' });
  await compensateRejectedReturn(id, 'No');
  // The second call finds the marker in the notes and stops. Otherwise the tins and the money
  // would be taken back twice.
  await compensateRejectedReturn(id, 'No');
  expect(await readStock()).toEqual([24, 24, 24]);
  expect(await readRow('inventory_adjustments', `reference_id = '${id}'`)).toBeNull();
  expect(await readBalance()).toBe(9000);
  expect(await readOwedSale()).toMatchObject({ buyer_payment_status: 'unpaid', lifecycle_status: 'completed' });
  expect(await readRow('transactions', `id = '${OWED_SALE.id}'`)).toMatchObject({ payment_status: 'pending' });
  // The 6000 are owed on the sale again. The 3000 belonged to the return, which the server doesn't
  // know, so their opposite names no transaction.
  expect(
    await readRows(`SELECT amount_cents, transaction_id FROM credit_transactions
      WHERE notes LIKE 'compensate rejected return%' ORDER BY amount_cents`),
  ).toEqual([
    { amount_cents: 3000, transaction_id: null },
    { amount_cents: 6000, transaction_id: OWED_SALE.id },
  ]);
});

it('leaves a sale partly paid that a payment was put on', async () => {
  const { id } = await takeReturn();
  const of = { store_id: storeId, customer_id: customerId, sale_id: OWED_SALE.id };
  // With a share of 3000 applied, the sale must not fall back to unpaid when its refund is undone.
  await insertRow('payment_allocations', { id: newId(), ...of, amount_cents: 3000, status: 'applied' });
  await compensateRejectedReturn(id, 'No');
  expect(await readOwedSale()).toMatchObject({ buyer_payment_status: 'partially_paid' });
});

it('doesn’t bring a voided sale back to life', async () => {
  const { id } = await takeReturn();
  // The sale was voided after the return. Undoing the return works out the sale's state anew, and
  // that must not overwrite the void.
  await (await getLocalDb()).runAsync("UPDATE transactions SET payment_status = 'voided' WHERE id = ?", [OWED_SALE.id]);
  await compensateRejectedReturn(id, 'This sale was voided.');
  expect(await readRow('transactions', `id = '${OWED_SALE.id}'`)).toMatchObject({ payment_status: 'voided' });
});

// An update is about a return that exists already, so its refusal says nothing against the return
// itself, and nothing may be taken back.
it('leaves a return standing when only a change of it is refused', async () => {
  const { rowId, stored } = await takeReturn('update');
  await sync();
  expect(await readQueued(rowId)).toMatchObject({ retry_policy_reason: 'non_retriable' });
  expect(await stored()).toMatchObject({ payment_status: 'completed' });
});
