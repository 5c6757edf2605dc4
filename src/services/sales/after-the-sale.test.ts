import { describe, expect, it } from 'vitest';
import { getLocalDb } from '@/db';
import { newId } from '@/lib/ids';
import { assignTransaction } from '@/services/orders/assign-sale';
import { listCustomerDebtLines, recordCustomerPaymentWithAllocations } from '@/services/receivables';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRows } from '@/services/sync/background-sync/pull/testing';
import { recordSale } from '../../../server/books/money/sales';
import { moveStock } from '../../../server/books/stock/stock';
import { TINY } from '../../../server/testing';
import { confirmPosCodPaymentLocally, getOutstandingSalePaymentCents } from './collect';
import { captureDeliverySaleStock, findDeliverySaleStockShortfalls } from './delivery-stock';
import { requeueTransaction } from './recording/requeue-sale';
import {
  CHEQUE,
  cocoaFor,
  expectServerToAgree,
  readBalance,
  readCocoaStock,
  readSale,
  sell,
  withOpenTill,
} from './testing';
import { voidTransaction } from './void-sale';

const { storeId, products, rep } = TINY;
const server = withOpenTill();
const run = async (sql: string) => (await getLocalDb()).execAsync(sql);

it('stays taken off the stock when the figure of another till comes before it was sent', async () => {
  await sell(cocoaFor(9000, 'cash'));
  server().store.change({}, (write) =>
    moveStock(write, server().store, {
      id: newId(),
      storeId,
      productId: products[0].id,
      locationId: TINY.floorId,
      change: -3,
      type: 'sale',
    }),
  );
  server().refusals.next('transactions', { retriable: true, error: 'Not now.' }, 1);
  await runSyncCycle('manual');
  expect(await readRows("SELECT entity_type FROM sync_queue WHERE sync_status <> 'synced'")).toHaveLength(1);
  expect(await readCocoaStock()).toBe(19);
});

describe('a void', () => {
  it.each([true, false])('undoes stock, debt and what went to older sales, once (sent before: %s)', async (wasSent) => {
    const olderId = await sell(cocoaFor(3000, 'on_account'));
    const olderAllocationLines = [{ saleId: olderId, amountCents: 3000 }];
    const id = await sell(
      cocoaFor(10_000, 'cash', 9000, { isPartial: true, salePaidCents: 6000, debtCleared: 3000, olderAllocationLines }),
    );
    if (wasSent) await expectServerToAgree(server());

    const voids = await Promise.allSettled([voidTransaction(id), voidTransaction(id)]);
    expect(voids).toMatchObject([
      { status: 'fulfilled', value: { toGiveBackCents: 9000, olderDebtCents: 3000 } },
      { status: 'rejected' },
    ]);
    await expect(voidTransaction(id)).rejects.toThrow('already been voided');
    expect([await readCocoaStock(), await readBalance(), await getOutstandingSalePaymentCents(olderId)]).toEqual([
      22, 3000, 3000,
    ]);
    await expectServerToAgree(server());
  });

  it('hands back the cheque that was to pay it, which can then pay the right sale', async () => {
    const byCheque = () => sell(cocoaFor(9000, 'cheque', 9000, { chequeDetails: CHEQUE }));
    const id = await byCheque();
    expect(await voidTransaction(id)).toMatchObject({ toGiveBackCents: 0, chequeBackCents: 9000 });
    await byCheque();
    expect(await readBalance()).toBe(9000);
    await expectServerToAgree(server());
  });

  it('also hands back the cheque that a colleague took', async () => {
    const id = await sell(cocoaFor(9000, 'cheque', 9000, { chequeDetails: CHEQUE }));
    await expectServerToAgree(server());
    const { store } = server();
    const cheque = store.ofOutlet('credit_transactions', storeId).find(({ type }) => type === 'cheque');
    store.change({}, (write) => {
      write.put('credit_transactions', { id: cheque?.id, recorded_by: rep.id });
      write.put('store_members', {
        id: TINY.cashier.memberId,
        role: 'cashier',
        pack_rights: ['orders:refund', 'sales:void'],
      });
    });
    await voidTransaction(id);
    await expectServerToAgree(server());
    expect(store.get('credit_transactions', String(cheque?.id))).toMatchObject({
      cheque_details: { status: 'cancelled' },
    });
  });

  it('lets what was paid on the sale cover the customer’s other debts', async () => {
    const { customerId } = TINY;
    const [paid, other] = [await sell(cocoaFor(9000, 'on_account')), await sell(cocoaFor(9000, 'on_account'))];
    const allocationLines = [{ saleId: paid, amountCents: 6000 }];
    await recordCustomerPaymentWithAllocations({
      storeId,
      customerId,
      type: 'payment',
      amountCents: 6000,
      allocationLines,
    });
    await voidTransaction(paid);
    expect(await listCustomerDebtLines(storeId, customerId)).toMatchObject({
      dueCents: 3000,
      lines: [{ saleId: other, remainingCents: 3000 }],
    });
  });

  it('puts back nothing of an order that wasn’t packed, and of a short pick what was supplied', async () => {
    const [unpacked, short] = [await sell(cocoaFor(9000, 'cod')), await sell(cocoaFor(9000, 'cod'))];
    await run(`UPDATE sale_items SET fulfilled_selected_quantity = 1 WHERE sale_id = '${short}'`);
    await captureDeliverySaleStock({ saleId: short, storeId });
    await voidTransaction(unpacked);
    expect(await readCocoaStock()).toBe(23);
    await voidTransaction(short);
    expect([await readCocoaStock(), await readBalance()]).toEqual([24, 0]);
    await expectServerToAgree(server());
  });

  it('moves neither stock nor debt at the server when another till has taken goods of the sale back', async () => {
    const id = await sell(cocoaFor(9000, 'on_account'));
    await runSyncCycle('manual');
    const { store } = server();
    const header = { id: newId(), store_id: storeId, total_cents: -4500, payment_ref: id, payment_status: 'completed' };
    const lines = [{ id: newId(), product_id: products[0].id, quantity: -1 }];
    store.change({}, (write) => recordSale(write, store, { header, lines, movements: [], idempotencyKey: null }));
    await voidTransaction(id);
    await runSyncCycle('manual');
    expect(store.get('sales', id)?.lifecycle_status).toBe('completed');
    expect(store.get('customers', TINY.customerId)?.credit_balance_cents).toBe(9000);
  });
});

it('packs an order only when its goods are there, and takes them once', async () => {
  const soap = (quantity: number) => ({ product_id: products[2].id, quantity, unit_price_cents: 1200 });
  const order = { saleId: await sell(cocoaFor(8400, 'cod', 8400, { cartItems: [soap(3), soap(4)] })), storeId };
  await expect(captureDeliverySaleStock(order)).rejects.toThrow('on the floor: Bar soap (need 7, have 5). Receive');

  const [line] = await readRows('SELECT id FROM sale_items WHERE quantity = 4');
  const supplyLines = [{ itemId: String(line?.id), fulfilledSelectedQuantity: 2 }];
  expect(await findDeliverySaleStockShortfalls({ ...order, supplyLines })).toEqual({
    shortfalls: [],
    sourceType: 'floor',
  });
  await run('UPDATE sale_items SET fulfilled_selected_quantity = 2 WHERE quantity = 4');
  const captures = await Promise.all([captureDeliverySaleStock(order), captureDeliverySaleStock(order)]);
  expect(captures.map(({ adjustments }) => adjustments.length)).toEqual([2, 0]);
  await expectServerToAgree(server());
  expect(await captureDeliverySaleStock(order)).toEqual({ captured: false, adjustments: [] });
});

it('sends lost sales again with their own stock movements, and with what became of them', async () => {
  const ids = [
    await sell(cocoaFor(9000, 'cash')),
    await sell(cocoaFor(9000, 'cash')),
    await sell(cocoaFor(9000, 'cod')),
  ];
  const [, voided = '', delivered = ''] = ids;
  await voidTransaction(voided);
  await captureDeliverySaleStock({ saleId: delivered, storeId });
  await confirmPosCodPaymentLocally(delivered);
  await run("DELETE FROM sync_queue WHERE entity_type = 'transactions'");
  for (const id of ids) await requeueTransaction(id);
  expect(await readCocoaStock()).toBe(20);
  await expectServerToAgree(server());
});

it.each([true, false])(
  'gives an order to somebody, and leaves its money with its seller (sent before: %s)',
  async (wasSent) => {
    const id = await sell(cocoaFor(9000, 'cod'));
    if (wasSent) await expectServerToAgree(server());
    await assignTransaction(id, rep.id);
    await expectServerToAgree(server());
    expect(await readSale(id)).toMatchObject({
      cashier_id: TINY.cashier.id,
      fulfillment_status: 'processing',
      buyer_payment_status: 'unpaid',
    });
  },
);
