import { beforeEach, describe, expect, it, vi } from 'vitest';
import { newId } from '@/lib/ids';
import { buyerPaymentStatus } from '@/lib/sales/sale-paid-state';
import { refreshSalePaidStateForAllocations } from '@/services/receivables/sale-paid-state';
import { withSignedInCashier } from '@/services/session/testing';
import { queueRow, readRow as readQueued } from '@/services/sync/outbox/testing';
import { storeService } from '@/services/sync/store';
import { useNoticeStore } from '@/stores/notices';
import { TINY } from '../../../../../server/testing';
import { runSyncCycle } from '../engine';
import { insertRow, readRow, readRows } from '../pull/testing';
import { adoptServerChequeLifecycle } from './refused-cheque';
import { reopenRefusedStoreCreditSpend, withoutRefusedCredit } from './refused-store-credit';

const { storeId, cashier, customerId, walkInId } = TINY;
const server = withSignedInCashier();
beforeEach(() => void vi.spyOn(console, 'log').mockImplementation(() => {}));

const balance = async () => (await readRow('customers'))?.credit_balance_cents;

/** A ledger row of this till that is still to be sent. */
async function record(row: Record<string, string | number | null>, operation: 'create' | 'update' = 'create') {
  const id = String(row.id ?? newId());
  const ledgerRow = { id, store_id: storeId, customer_id: customerId, recorded_by: cashier.id, ...row };
  await insertRow('credit_transactions', ledgerRow);
  const cheque_details = typeof row.cheque_details === 'string' ? JSON.parse(row.cheque_details) : null;
  const payload = { ...ledgerRow, cheque_details };
  const fields = { entity_type: 'credit_transactions', entity_id: id, created_by_user_id: cashier.id };
  return { id, rowId: await queueRow({ ...fields, operation, payload }) };
}

describe('a cheque that the server sees otherwise', () => {
  it('can’t be cancelled here once it has cleared', async () => {
    const id = newId();
    const cleared = { id, store_id: storeId, customer_id: customerId, type: 'cheque', amount_cents: -500 };
    server().store.change({}, (write) => {
      write.put('credit_transactions', { ...cleared, cheque_details: { status: 'cleared' } });
    });
    await insertRow('customers', { id: customerId, store_id: storeId, credit_balance_cents: 700 });
    const cancelled = JSON.stringify({ status: 'cancelled' });
    const { rowId } = await record({ id, type: 'cheque', amount_cents: -500, cheque_details: cancelled }, 'update');
    await runSyncCycle('manual');
    expect(await readQueued(rowId)).toMatchObject({ sync_status: 'synced' });
    expect(await readRow('credit_transactions')).toMatchObject({ cheque_details: '{"status":"cleared"}' });
  });

  it('moves the balance once, and sets aside what it paid when its clearance was refused', async () => {
    const cheque = (status: string) => ({ id: 'q', store_id: storeId, cheque_details: { status } });
    const details = JSON.stringify({ status: 'cleared' });
    await insertRow('customers', { id: customerId, credit_balance_cents: 200 });
    await insertRow('credit_transactions', {
      id: 'q',
      customer_id: customerId,
      store_id: storeId,
      type: 'cheque',
      amount_cents: -500,
      cheque_details: details,
    });
    const share = { credit_transaction_id: 'q', store_id: storeId, status: 'applied', server_note: 'Oldest first' };
    await insertRow('payment_allocations', {
      id: 'a',
      sale_id: 's1',
      customer_id: customerId,
      amount_cents: 500,
      ...share,
    });
    await insertRow('sales', { id: 's1', store_id: storeId, customer_id: customerId, total_cents: 500 });
    await refreshSalePaidStateForAllocations(storeId, ['s1']);
    expect(await readRow('sales')).toMatchObject({ buyer_payment_status: 'paid' });

    const changedSince = { queuedDetails: { status: 'deposited' } };
    expect(await adoptServerChequeLifecycle('q', cheque('bounced'), changedSince)).toBe(false);
    expect(await adoptServerChequeLifecycle('q', { ...cheque('bounced'), store_id: 'other' })).toBe(false);
    expect(await adoptServerChequeLifecycle('q', cheque('bounced'), { queuedDetails: details })).toBe(true);
    expect(await adoptServerChequeLifecycle('q', cheque('bounced'))).toBe(false);
    expect(await balance()).toBe(700);
    expect(await readRow('payment_allocations')).toMatchObject({
      status: 'reversed',
      server_note: 'Oldest first\nThe server declined clearance for this cheque attempt.',
    });
    expect(await readRow('sales')).toMatchObject({ buyer_payment_status: 'unpaid', amount_paid_cents: 0 });
  });
});

describe('store credit that the server doesn’t grant', () => {
  const sale = { store_id: storeId, total_cents: 1000, payment_method: 'cod', buyer_payment_status: 'paid' };
  const spend = (saleId: string, customer_id: string = customerId) =>
    record({
      customer_id,
      transaction_id: saleId,
      type: 'debit',
      amount_cents: 400,
      notes: `Store credit applied to sale ${saleId}`,
    });

  it('is owed on the sale instead', async () => {
    const saleId = newId();
    const source = JSON.stringify({ creditApplied: 400, platform: 'pos' });
    await insertRow('customers', { id: customerId, store_id: storeId, name: 'Adwoa', credit_balance_cents: 0 });
    await insertRow('sales', { id: saleId, customer_id: customerId, ...sale, amount_paid_cents: 600, source });
    const { id, rowId } = await spend(saleId);
    await runSyncCycle('manual');
    expect(await readQueued(rowId)).toMatchObject({ sync_status: 'synced' });
    expect(await readRow('sales')).toMatchObject({
      buyer_payment_status: 'partially_paid',
      source: JSON.stringify({ creditApplied: 0, platform: 'pos' }),
    });
    const debts = await readRows('SELECT id, type, amount_cents, notes FROM credit_transactions');
    expect(debts).toMatchObject([{ type: 'debit', amount_cents: 400, notes: `Cash on delivery sale ${saleId}` }]);
    expect(useNoticeStore.getState().notices).toMatchObject([
      { message: expect.stringMatching(/not applied to sale #\w+ of Adwoa. That amount is now owed/) },
    ]);

    const refusal = { code: 'STORE_CREDIT_OVERSPEND', creditTransactionId: id, saleId, amountCents: 400 };
    const again = await reopenRefusedStoreCreditSpend(refusal);
    expect(again).toMatchObject({ alreadyReopened: true, owedCents: 400, debtId: debts[0]?.id });
    expect(await readRows('SELECT id FROM credit_transactions')).toHaveLength(1);
  });

  it('leaves a walk-in’s sale to be paid', async () => {
    const saleId = newId();
    await insertRow('customers', { id: walkInId, store_id: storeId, is_default: 1, credit_balance_cents: 400 });
    await insertRow('sales', { id: saleId, customer_id: walkInId, ...sale, source: '{"credit_applied":400}' });
    await spend(saleId, walkInId);
    await runSyncCycle('manual');
    expect(await readRow('sales')).toMatchObject({ buyer_payment_status: 'unpaid' });
    expect(await readRows('SELECT id FROM credit_transactions')).toEqual([]);
  });

  it.each([
    ['a customer', customerId, 'partially_paid'],
    ['a walk-in', walkInId, 'unpaid'],
  ])(
    'is taken off the sale of %s at the server too, or the next pull would bring it back',
    async (_who, buyer, status) => {
      const id = newId();
      const source = { creditApplied: 400, platform: 'pos' };
      const sold = { ...sale, id, customer_id: buyer, payment_method: 'cash', paid_at_checkout_cents: 1000 };
      await storeService.downloadAndBootstrapStore(storeId, { skipCatchUp: true });
      server().store.change({}, (write) => write.put('sales', { ...sold, source }));
      await runSyncCycle('manual');
      await spend(id, buyer);
      await runSyncCycle('manual');
      await runSyncCycle('manual');

      const owing = { creditApplied: 0, platform: 'pos' };
      expect(server().store.get('sales', id)).toMatchObject({ buyer_payment_status: status, source: owing });
      expect(await readRow('sales')).toMatchObject({ buyer_payment_status: status, source: JSON.stringify(owing) });
      expect(await readRows("SELECT id FROM sync_queue WHERE sync_status <> 'synced'")).toEqual([]);
    },
  );

  it('never touches what was settled with store credit later on', () => {
    const source = { creditApplied: 500, useCreditSettledCents: 200 };
    const left = [300, 100, 1000].map((refused) => withoutRefusedCredit(source, refused).creditApplied);
    expect(left).toEqual([200, 400, 200]);
    expect(buyerPaymentStatus(1000, 600, 400)).toBe('paid');
  });
});
