import type { Row } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { asInput } from '../../http/input';
import {
  isOnAccount,
  openOn,
  placeOverpayments,
  releasePaidTwice,
  releaseVoided,
  settlePaidState,
  unplacedStoreCredit,
} from '../money/allocations';
import { isReturn } from '../money/sales';
import { isClosed } from '../money/undo';
import { settleAccount } from './account';
import { settleGoods } from './goods';
import { notesOf, type OrderNotes } from './notes';
import { settleSupply } from './short-supply';

/**
 * Two people work on one order, one of them without a network, and each sends what it concluded from the order as it knew
 * it. So whatever has touched an order, this asks the facts how much of it is out and what it owes, and books what is
 * missing. It changes nothing where the books hold.
 */
export function settleOrder(write: Writer, store: Store, saleId: string): void {
  const now = (): Row | undefined => store.get('sales', saleId);
  const sale = now();
  if (!sale || isReturn({ ...sale, metadata: asInput(sale.source) })) return;
  settleSupply(write, store, sale);
  settleGoods(write, store, now() ?? sale);
  settleAccount(write, store, now() ?? sale);
  releaseVoided(write, store, sale);
  if (!isClosed(sale)) {
    releasePaidTwice(write, store, now() ?? sale);
    completeCollection(write, store, now() ?? sale);
  }
  settlePaidState(write, store, saleId);
}

/** A till has told that it was paid. What stands on an account is paid there, and the row of that may be on its way. */
function completeCollection(write: Writer, store: Store, sale: Row): void {
  const { id } = sale;
  const { told_paid_at: at } = notesOf(sale);
  if (!at || (isOnAccount(store, sale) && openOn(store, sale) > 0)) return;
  if (!String(sale.buyer_payment_status).endsWith('refunded'))
    write.put('transactions', { id, payment_status: 'completed' });
  write.derive('sales', {
    id,
    ...({ told_paid_at: null, collected_at: at } satisfies OrderNotes),
    buyer_paid_at: sale.buyer_paid_at ?? at,
    store_funds_received_at: sale.store_funds_received_at ?? at,
    ...(['delivered', 'fulfilled'].includes(String(sale.fulfillment_status)) && { lifecycle_status: 'completed' }),
  });
}

/** Customers of whom a till has told a payment, and not yet its shares. */
const WAITING = 'credit_to_place';

/** A till sends a payment before what it pays. By the time that it asks for news, it has told all. */
export function noteOverpayment(write: Writer, store: Store, customerId: string, deviceId: string): void {
  const { store_id } = store.get('customers', customerId) ?? {};
  if (unplacedStoreCredit(store, customerId) > 0) write.put(WAITING, { id: customerId, store_id, device_id: deviceId });
}

export function settleOverpayments(store: Store, storeId: string, deviceId: string): void {
  const waiting = store.ofOutlet(WAITING, storeId).filter((row) => row.device_id === deviceId);
  if (waiting.length === 0) return;
  store.change({}, (write) => {
    for (const { id } of waiting) {
      settleCustomer(write, store, String(id));
      write.put(WAITING, { id, device_id: null });
    }
  });
}

export function settleCustomer(write: Writer, store: Store, customerId: string): void {
  for (const sale of placeOverpayments(write, store, customerId)) settlePaidState(write, store, String(sale.id));
}
