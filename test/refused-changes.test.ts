import { afterEach, expect, it, vi } from 'vitest';
import { newId } from '@/lib/ids';
import { setOutletBasePrice } from '@/services/catalog/outlet-price';
import { productService } from '@/services/catalog/product-service';
import { createCategory } from '@/services/catalog/shelf-labels';
import { createCustomer } from '@/services/customers/create';
import { updateCustomer } from '@/services/customers/update';
import { listStoppedChanges } from '@/services/device/stopped-changes';
import { writeLocally } from '@/services/local-write';
import { assignTransaction } from '@/services/orders/assign-sale';
import { saveDeliveryFee } from '@/services/orders/delivery';
import { collectCodPayment } from '@/services/orders/payment';
import { commitShortPick } from '@/services/orders/short-pick';
import { changeOrderStage, markOrderDelivered } from '@/services/orders/stages';
import { recordCustomerPaymentWithAllocations, recordCustomerSettlement } from '@/services/receivables';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { loadUndoSaleScreenInput, postUndoSale } from '@/services/sales/undo';
import { voidTransaction } from '@/services/sales/void-sale';
import { saveRefreshInterval } from '@/services/settings/store-settings';
import { adjustFloorStock } from '@/services/stock/floor-adjustment';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRow, readRows } from '@/services/sync/background-sync/pull/testing';
import { TINY } from '../server/testing';
import { expectNoDrift } from './drift';
import { gate } from './gate';
import { goOnline } from './offline';
import { takeOver } from './take-over';
import '@/services/session';
import { touched } from './touched';

const { storeId, customerId, cashier, owner, products } = TINY;
const [cocoa, sugar] = products;
const server = withOpenTill();
const unsent = () =>
  readRows("SELECT entity_type, operation, last_error FROM sync_queue WHERE sync_status <> 'synced'");
const sync = async () => {
  goOnline(server().url);
  for (let cycle = 0; cycle < 2; cycle += 1) await runSyncCycle('manual');
};

async function undo(saleId: string, option: 'return_some' | 'cancel_whole_order') {
  const actor = { role: 'manager', userId: cashier.id, name: 'Kofi' } as const;
  const sale = await loadUndoSaleScreenInput({ storeId, saleId, actor });
  if (!sale) throw new Error('no sale');
  const pick = { quantity: 1, condition: 'sellable', staffPlaceId: null } as const;
  const picks = option === 'return_some' ? sale.lines.map((line) => ({ lineId: line.id, ...pick })) : [];
  await postUndoSale(storeId, {
    undoId: newId(),
    sale: { ...sale, connectivity: 'online' },
    answers: { option, picks, refundMethod: sale.refundableCents > 0 ? 'cash' : null, reasonCode: 'wrong_item' },
    approval: { userId: cashier.id, role: 'manager', label: 'Manager' },
  });
}

const adjust = (change: Pick<Parameters<typeof adjustFloorStock>[0], 'mode' | 'quantity' | 'reason'>) =>
  adjustFloorStock({ ...change, notes: '', storeId, productId: cocoa.id, units: [], userId: cashier.id });

/** All that a manager does at a till, each with a sale or an order of its own. */
const WORK: ((sold: string, order: string) => Promise<unknown>)[] = [
  () => sell(cocoaFor(1000, 'cash')),
  () => sell(cocoaFor(1000, 'on_account')),
  (sold) => voidTransaction(sold),
  (sold) => undo(sold, 'return_some'),
  (sold) => assignTransaction(sold, owner.id),
  (_sold, order) => undo(order, 'cancel_whole_order'),
  (_sold, saleId) => changeOrderStage({ saleId, storeId, actorId: cashier.id, isPos: true, stage: 'packed' }),
  async (_sold, saleId) => {
    await collectCodPayment({ saleId, storeId, actorId: cashier.id, isPos: true, tender: 'cash' });
    await markOrderDelivered({ saleId, storeId, actorId: cashier.id, isPos: true });
  },
  async (_sold, saleId) => {
    const itemId = String((await readRow('sale_items', `sale_id = '${saleId}'`))?.id);
    const lines = [{ itemId, fulfilledSelectedQuantity: 1 }];
    await commitShortPick({ storeId, saleId, lines, marketplace: false, online: false });
  },
  (_sold, order) => saveDeliveryFee(order, 300),
  () =>
    recordCustomerSettlement({
      storeId,
      customerId,
      recordedBy: cashier.id,
      money: { amountCents: 500, type: 'payment' },
      idempotencyKey: newId(),
    }),
  () =>
    recordCustomerPaymentWithAllocations({
      storeId,
      customerId,
      amountCents: 300,
      type: 'payment',
      recordedBy: cashier.id,
    }),
  () =>
    writeLocally({ reason: 'cash-up-saved', tables: [] }, ({ enqueue }) => {
      const [id, money] = [newId(), { cash_expected_cents: 100, cash_counted_cents: 100 }];
      const payload = { id, store_id: storeId, seller_user_id: cashier.id, ...money };
      return enqueue({ entityType: 'cash_ups', entityId: id, operation: 'create', payload });
    }),
  async () => {
    const { id } = await createCustomer({ store_id: storeId, name: 'Esi', phone: '+233240000555' });
    await sell(cocoaFor(1000, 'on_account', 1000, { customer_id: id }));
  },
  () => updateCustomer(customerId, touched({ name: 'Adwoa S.', credit_limit_cents: 90_000 })),
  () => adjust({ mode: 'remove', quantity: 1, reason: 'own_use' }),
  () => productService.update(cocoa.id, touched({ priceCents: 777 })),
  () => setOutletBasePrice({ storeId, productId: sugar.id, priceCents: 888 }),
  () => createCategory({ storeId, name: 'New shelf' }),
  () => saveRefreshInterval(storeId, 30),
];

afterEach(() => void vi.useRealTimers());

const WITHOUT_JOB = { role: 'team_member', invited_by: owner.id };

it.each([
  ['is a storekeeper now', { role: 'storekeeper' }, 'allows'],
  ['has no job any more', WITHOUT_JOB, 'allows'],
  ['has no job any more', WITHOUT_JOB, 'gives up'],
  ['was suspended before', { status: 'suspended', suspended_at: '2020-01-01T00:00:00.000Z' }, 'allows'],
] as const)(
  'nothing stays refused of one who %s, once an owner signs in at that till: %j %s',
  async (_what, change, way) => {
    await adjust({ mode: 'set', quantity: 200, reason: 'physical_count' });
    const sales: [string, string][] = [];
    for (const _one of WORK) {
      const order = cocoaFor(1000, 'cod', 1000, {
        fulfillmentMode: 'deliver_later',
        fulfillment_mode: 'deliver_later',
      });
      sales.push([await sell(cocoaFor(1000, 'cash')), await sell(order)]);
    }
    await sync();
    await takeOver(server(), cashier);
    for (const [index, work] of WORK.entries()) await work(...(sales[index] ?? ['', '']));
    server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, ...change }));
    await sync();

    await takeOver(server(), owner);
    await sync();
    const { changes } = await listStoppedChanges(
      { userId: owner.id, role: gate('owner'), canManageQueue: true },
      storeId,
    );
    for (const { choices } of changes) {
      // Money, which can't be given up, has gone by itself: the owner stands behind it.
      expect(choices).toHaveLength(2);
      const [first, other] = way === 'allows' ? choices : [...choices].reverse();
      // A new customer who owes something can't be given up.
      await first?.run().catch(() => other?.run());
    }
    await vi.waitFor(async () => {
      // Between two reloads a till pauses.
      vi.setSystemTime(Date.now() + 5 * 60_000);
      await sync();
      expect(await unsent()).toEqual([]);
      expect(await readRows("SELECT key FROM app_state WHERE key LIKE '%reload_owed%'")).toEqual([]);
    }, 30_000);
    await expectNoDrift(storeId);
  },
);
