import { customerOwedBalanceBlocksDelete } from '../../../src/lib/customers/customer';
import { stableUuidFromSeed } from '../../../src/lib/ids/stable-ids';
import { creditRowBalanceAmount, chequeStatus as statusOf } from '../../../src/lib/receivables/credit-balance';
import { isStoreCreditAppliedDebit } from '../../../src/lib/sales/sale-charge';
import { voidLedgerIdSeed } from '../../../src/lib/sales/void-rules';
import type { Row } from '../../data/rows';
import type { Store, Writer } from '../../data/store';

/** What each cancelled order leaves on its customer's account, under the id of that ledger row. */
export const CANCEL_RESTS = 'cancel_rests';

/** What a ledger row does to the customer's balance: a cheque counts once it is cleared. */
export function balanceEffect(row: Row | undefined): number {
  return row?.deleted_at ? 0 : Math.round(creditRowBalanceAmount(row));
}

export const chequeStatus = (row: Row): string => statusOf(row.cheque_details) ?? 'pending';

/** A debit that pays a sale from what the customer had on the account, and leaves nothing owed. */
export const spendsStoreCredit = (row: Row): boolean => isStoreCreditAppliedDebit(row);

/** Of the row that takes this one back with its sale. */
export const voidReversalIdOf = (row: Row): string => stableUuidFromSeed(voidLedgerIdSeed(String(row.id)));

/** The only way a customer's account moves: the ledger row, and the balance that all rows now add up to. */
export function postCredit(write: Writer, store: Store, row: Row): Row {
  const before = store.get('credit_transactions', String(row.id));
  const after = write.put('credit_transactions', row);
  const moved = before?.customer_id === after.customer_id ? 0 : balanceEffect(before);
  moveBalance(write, store, before?.customer_id, -moved);
  moveBalance(write, store, after.customer_id, balanceEffect(after) - balanceEffect(before) + moved);
  return after;
}

function moveBalance(write: Writer, store: Store, customerId: unknown, change: number): void {
  const customer = change === 0 ? undefined : store.get('customers', String(customerId));
  if (!customer) return;
  const balance = Number(customer.credit_balance_cents ?? 0) + change;
  write.derive('customers', { id: customer.id, credit_balance_cents: balance });
  // Removed before a till had told of this debt: nobody would collect it.
  if (customer.deleted_at && change > 0 && customerOwedBalanceBlocksDelete(balance))
    write.put('customers', { id: customer.id, deleted_at: null, is_active: true });
}

/** What a customer may owe at most, where the outlet lets nobody go beyond it. */
export function limitHeldTo(store: Store, storeId: unknown, customerId: string): number {
  const customer = store.get('customers', customerId);
  const settings = store.get('store_settings', String(storeId));
  const profile = store.get('customer_profiles', String(customer?.profile_id));
  const limit = profile?.credit_limit_cents ?? settings?.default_credit_limit_cents;
  const isHeld = settings?.block_business_credit_limit === 1 || settings?.block_business_credit_limit === true;
  return isHeld && customer && !customer.is_default && typeof limit === 'number' ? limit : Number.POSITIVE_INFINITY;
}

/** Of a walk-in, only the order says what is open. */
export const hasAccount = (store: Store, sale: Row): boolean => {
  const customer = store.get('customers', String(sale.customer_id));
  return customer !== undefined && !customer.is_default;
};
