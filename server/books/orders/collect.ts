import type { Row } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { type OrderNotes, toldCollections } from './notes';
import { settleOrder } from './settle-order';

/** The money of a sale was collected after the till closed it. */
export function markPaid(write: Writer, store: Store, saleId: string, collectedAt?: string): void {
  // A till may tell of it hours later, when its cash has long been counted.
  const now = store.now().toISOString();
  const notes: OrderNotes = { told_paid_at: collectedAt && collectedAt < now ? collectedAt : now };
  write.derive('sales', { id: saleId, ...notes });
  settleOrder(write, store, saleId);
}

/** Money from the door of which the till has no row that could be booked. Settle the order afterwards. */
export function noteCollection(write: Writer, sale: Row, money: Row): void {
  const notes: OrderNotes = { told_collections: [...toldCollections(sale), money] };
  write.derive('sales', { id: sale.id, ...notes });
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
