import type { Row } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { isOnAccount, openOn } from '../money/allocations';
import { isClosed } from '../money/undo';
import { settleOrder } from './settle-order';

/** The ledger says so by now. An order that was called off meanwhile stays so, unless it is handed over all the same. */
export function completeCollection(write: Writer, store: Store, saleId: string): void {
  const sale = store.get('sales', saleId);
  if (typeof sale?.told_paid_at !== 'string' || isClosed(sale) || openOn(store, sale) > 0) return;
  write.derive('sales', { id: saleId, told_paid_at: null });
  markPaid(write, store, saleId, sale.told_paid_at);
}

/** The money of a sale was collected after the till closed it. What stands on an account is paid there. */
export function markPaid(write: Writer, store: Store, saleId: string, collectedAt?: string): void {
  const sale = store.get('sales', saleId);
  if (!sale) return;
  // A till may tell of it hours later, when its cash has long been counted.
  const now = store.now().toISOString();
  const at = collectedAt && collectedAt < now ? collectedAt : now;
  if (isOnAccount(store, sale) && openOn(store, sale) > 0) {
    // The row of the ledger may be on its way.
    write.derive('sales', { id: saleId, told_paid_at: at });
    return;
  }
  if (!String(sale.buyer_payment_status).endsWith('refunded')) {
    write.put('transactions', { id: saleId, payment_status: 'completed' });
  }
  write.derive('sales', {
    id: saleId,
    collected_at: at,
    buyer_paid_at: sale.buyer_paid_at ?? at,
    store_funds_received_at: sale.store_funds_received_at ?? at,
    ...(['delivered', 'fulfilled'].includes(String(sale.fulfillment_status)) && { lifecycle_status: 'completed' }),
  });
  settleOrder(write, store, saleId);
}

/** What a cheque that failed was to pay is owed again. */
export function setSharesAside(write: Writer, store: Store, payment: Row): void {
  for (const table of ['payment_allocations', 'payment_balance_allocations']) {
    for (const share of store.having(table, 'credit_transaction_id', payment.id)) {
      if (share.store_id !== payment.store_id || share.status === 'reversed') continue;
      // The till that reports the cheque sends the same step for its shares, which mustn't find them outdated.
      write.derive(table, { id: share.id, status: 'reversed' });
      if (typeof share.sale_id === 'string') settleOrder(write, store, share.sale_id);
    }
  }
}
