import { expect, it } from 'vitest';
import { clearLocalDatabaseStorage, reinitializeLocalDbAfterWipe } from '@/db';
import { newId } from '@/lib/ids';
import type { UndoOptionId } from '@/lib/sales/undo/sale';
import { setOutletBasePrice } from '@/services/catalog/outlet-price';
import { productService } from '@/services/catalog/product-service';
import { createCategory } from '@/services/catalog/shelf-labels';
import { createCustomer } from '@/services/customers/create';
import { updateCustomer } from '@/services/customers/update';
import { runQuickFixAction } from '@/services/device/quick-fix';
import { beginVisit, startDutySession } from '@/services/field';
import { collectCodPayment } from '@/services/orders/payment';
import { commitShortPick } from '@/services/orders/short-pick';
import { markOrderDelivered } from '@/services/orders/stages';
import { updateChequeStatus } from '@/services/receivables/cheques/status';
import { createCashCounter } from '@/services/reports/cash-up/save';
import { settleOutstandingSalePayment } from '@/services/sales/collect';
import { CHEQUE, cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { loadUndoSaleScreenInput, postUndoSale } from '@/services/sales/undo';
import { voidTransaction } from '@/services/sales/void-sale';
import '@/services/session';
import { recordInventoryAdjustment } from '@/services/stock';
import { createProduct } from '@/services/stock/new-product';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRow, readRows } from '@/services/sync/background-sync/pull/testing';
import { storeService } from '@/services/sync/store';
import { TINY } from '../server/testing';
import { goOnline } from './offline';
import { takeOver } from './take-over';
import { touched } from './touched';

const { storeId, customerId, cashier, owner, products } = TINY;
const [{ id: productId }] = products;
const server = withOpenTill();

const DELIVER_LATER = { fulfillmentMode: 'deliver_later', fulfillment_mode: 'deliver_later' };
const saleBy = (method: string) => () => sell(cocoaFor(1000, method, 1000, { chequeDetails: CHEQUE }));
const orderBy = (method: string) => () => sell(cocoaFor(1000, method, 1000, DELIVER_LATER));

async function undo(saleId: string, option: UndoOptionId) {
  const actor = { role: 'manager', userId: cashier.id, name: 'Kofi' };
  const sale = await loadUndoSaleScreenInput({ storeId, saleId, actor });
  if (!sale) throw new Error('no sale');
  const isReturn = option === 'return_some';
  const pick = { quantity: 1, condition: 'sellable', staffPlaceId: null } as const;
  const picks = isReturn ? sale.lines.map(({ id }) => ({ ...pick, lineId: id })) : [];
  const answers = { option, picks, refundMethod: 'cash', reasonCode: 'wrong_item' } as const;
  const approval = { userId: cashier.id, role: 'manager', label: 'Manager' } as const;
  await postUndoSale(storeId, { undoId: newId(), sale, answers, approval });
}

async function bringToDoor(saleId: string) {
  const order = { storeId, saleId, actorId: cashier.id, isPos: true };
  await collectCodPayment({ ...order, tender: 'cash' });
  await markOrderDelivered(order);
}

async function supplyOne(saleId: string) {
  const itemId = String((await readRow('sale_items', `sale_id = '${saleId}'`))?.id);
  const lines = [{ itemId, fulfilledSelectedQuantity: 1 }];
  await commitShortPick({ storeId, saleId, lines, marketplace: false, online: false });
}

async function depositCheque(saleId: string) {
  const cheque = await readRow('credit_transactions', `transaction_id = '${saleId}' AND cheque_details IS NOT NULL`);
  await updateChequeStatus(String(cheque?.id), 'deposited');
}

async function visit() {
  const rep = { storeId, agentUserId: cashier.id, coords: { latitude: 5.6, longitude: -0.2 } };
  await startDutySession(rep);
  await beginVisit({ ...rep, customerId });
}

const COUNT = { adjustmentType: 'correction', adjustedBy: cashier.id, reason: 'Counted' };

/** What a cashier does whose work then waits for them, each to a sale of its own where it is about one. */
const WORK: Record<string, readonly [act: (saleId: string) => Promise<unknown>, sale?: () => Promise<string>][]> = {
  'sales and their money': [
    [saleBy('cash')],
    [saleBy('on_account')],
    [(saleId) => settleOutstandingSalePayment({ storeId, saleId, recordedBy: cashier.id }), saleBy('on_account')],
    [(saleId) => undo(saleId, 'return_some'), saleBy('cash')],
    [voidTransaction, saleBy('cash')],
    [depositCheque, saleBy('cheque')],
    [() => createCashCounter()({ storeId, countedCents: 500, includesOlderCash: false })],
  ],
  orders: [
    [orderBy('cod')],
    [bringToDoor, orderBy('cod')],
    [supplyOne, orderBy('cash')],
    [(saleId) => undo(saleId, 'cancel_whole_order'), orderBy('cash')],
  ],
  'goods and people': [
    [() => recordInventoryAdjustment({ storeId, productId, delta: -3, ...COUNT })],
    [() => createProduct({ name: 'Milk', priceCents: 700, stockQuantity: 5, storeId })],
    [() => productService.update(productId, touched({ name: 'Cocoa' }))],
    [() => setOutletBasePrice({ storeId, productId, priceCents: 1200 })],
    [() => createCategory({ storeId, name: 'Cold' })],
    [() => createCustomer({ store_id: storeId, name: 'Yaw', phone: '+233241119999' })],
    [() => updateCustomer(customerId, touched({ name: 'Adjoa', credit_limit_cents: 90_000 }))],
    [visit],
  ],
};

const OF_DEVICE =
  /^(sync_|app_state|sale_allocation_paid_marks|audit_logs|notification_|stores$|store_(devices|members)|users|user_|merchants)/;
/** Times and versions, what another till changes below, and what the server adds up. */
const NOT_COMPARED =
  /^(notes|description|party_type|tenant_id|synced|.*version|(created|updated|synced)_at|total_(purchases_cents|visits)|last_purchase_at)$/;

/** All that screens can show, by table. */
async function readShown() {
  const tables = await readRows("SELECT name FROM sqlite_master WHERE type = 'table' ORDER BY name");
  const shown: Record<string, unknown[]> = {};
  for (const { name } of tables.filter((table) => !OF_DEVICE.test(String(table.name)))) {
    const rows = await readRows(`SELECT * FROM ${name}`);
    const texts = rows.map((row) =>
      JSON.stringify(row, (column, value) => (NOT_COMPARED.test(column) ? undefined : value || undefined)),
    );
    shown[String(name)] = texts.sort().map((text) => JSON.parse(text));
  }
  return shown;
}

function changeAllElsewhere() {
  const { store } = server();
  const notes = { sales: 'notes', transactions: 'notes', customers: 'notes', products: 'description' };
  store.change({ deviceId: 'other' }, (write) => {
    for (const [table, column] of Object.entries(notes))
      for (const { id } of store.all(table)) write.put(table, { id: String(id), [column]: 'Changed' });
    for (const { id } of store.all('customer_profiles')) write.put('customer_profiles', { id: String(id) });
  });
}

it.each(Object.entries(WORK))(
  '%s that wait for their author stand at the till, whatever comes',
  async (_what, work) => {
    await updateCustomer(customerId, touched({ credit_limit_cents: 50_000 }));
    const saleIds: string[] = [];
    for (const [, sale] of work) saleIds.push((await sale?.()) ?? '');
    await runSyncCycle('manual');
    // Who counts the drawer at the end.
    server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'cashier' }));
    await storeService.downloadAndBootstrapStore(storeId, { force: true });
    await takeOver(server(), cashier, 'lost');
    for (const [index, [act]] of work.entries()) await act(saleIds[index] ?? '');
    await takeOver(server(), owner);
    const shown = await readShown();

    goOnline(server().url);
    changeAllElsewhere();
    await runSyncCycle('manual');
    expect(await readShown(), 'after another till’s change').toEqual(shown);
    await storeService.downloadAndBootstrapStore(storeId, { force: true });
    expect(await readShown(), 'after a download').toEqual(shown);
    expect(await runQuickFixAction('repair_device')).toEqual({ ok: true });
    expect(await readShown(), 'after a repair').toEqual(shown);
    await clearLocalDatabaseStorage();
    await reinitializeLocalDbAfterWipe();
    await storeService.downloadAndBootstrapStore(storeId);
    expect(await readShown(), 'in a new database').toEqual(shown);
  },
);
