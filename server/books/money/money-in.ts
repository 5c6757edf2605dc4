/*
 * Gathers a store's sales, ledger rows and allocations, puts them in the shape the shared report
 * code takes, and returns the money that came in. One generator does the work for both entry
 * points: moneyOf runs it through without a break, while readMoney awaits a pause before each
 * step. An optional predicate narrows the sales that are read, but ledger rows and allocations are
 * passed on whole.
 */
import { moneyInSteps } from '../../../src/lib/reports/money-in/build';
import { mapAllocation, mapLedgerRow, mapSale } from '../../../src/lib/reports/money-in/stored-rows';
import type { MoneyInLedgerRow, MoneyInResult, MoneyInSale } from '../../../src/lib/reports/money-in/types';
import { takenAtTillCents } from '../../../src/lib/reports/sale-rules';
import { voidReversalNote } from '../../../src/lib/sales/void-rules';
import type { Row } from '../../data/rows';
import type { Store } from '../../data/store';
import { asInput } from '../../http/input';
import { beforeClose } from '../orders/notes';
import { recorderOf } from './sales';

const ALL_SENT = new Set<string>();
const ROWS_A_STEP = 500;

/** Whose cash of which time is asked for. */
export type IsAsked = (sellerId: unknown, at: number) => boolean;

/** The money that an outlet took, by the rules of its tills: all of it, or at least what is asked for. */
export function moneyOf(store: Store, storeId: string, isAsked?: IsAsked): MoneyInResult {
  // The result can hold more than was asked for, so a caller that wants exact cash has to apply
  // its own seller and time test to it again, as cashHeldAt does.
  const steps = moneySteps(store, storeId, isAsked);
  for (;;) {
    const step = steps.next();
    if (step.done) return step.value;
  }
}

/** The same for a reading, which lets everybody else's calls have their turn. */
export async function readMoney(
  store: Store,
  storeId: string,
  isAsked: IsAsked,
  pause: () => Promise<void>,
): Promise<MoneyInResult> {
  for (const table of ['sales', 'credit_transactions']) await store.prepare(table, 'store_id', pause);
  const steps = moneySteps(store, storeId, isAsked);
  for (;;) {
    await pause();
    const step = steps.next();
    if (step.done) return step.value;
  }
}

function* moneySteps(store: Store, storeId: string, isAsked?: IsAsked): Generator<void, MoneyInResult> {
  const creditOn = new Map<unknown, number>();
  // Adds up the applied shares for each sale: shares of 300 and 200 on one sale give 500. A sale
  // without any has no entry, so its settled_credit_cents stays undefined.
  for (const share of store.ofOutlet('use_credit_allocations', storeId)) {
    if (share.status !== 'applied' || share.deleted_at) continue;
    creditOn.set(share.sale_id, (creditOn.get(share.sale_id) ?? 0) + Number(share.amount_cents));
  }
  const ledger = store.ofOutlet('credit_transactions', storeId);
  // A reversal is recognised by its note alone, which must equal what voidReversalNote builds from
  // the reversed row's id. Deleted rows are left out, so a deleted reversal no longer marks its
  // row as reversed.
  const reversals = new Set(ledger.filter((row) => !row.deleted_at).map(({ notes }) => notes));
  const allocations = store.ofOutlet('payment_allocations', storeId);
  const balanceAllocations = store.ofOutlet('payment_balance_allocations', storeId);
  // What a payment brought hangs on the sales that it paid, however old they are.
  const paid = new Set([
    ...ledger.filter(({ type }) => type !== 'debit').map((row) => row.transaction_id),
    ...[...allocations, ...balanceAllocations].map((share) => share.sale_id),
  ]);
  const asTillSees = (sale: Row) => ({
    ...sale,
    cashier_id: recorderOf(sale),
    voided_by: beforeClose(sale).by,
    checkout_paid_cents: takenAtTillCents(
      sale.total_cents,
      asInput(store.get('transactions', String(sale.id))?.metadata),
    ),
    settled_credit_cents: creditOn.get(sale.id),
  });
  const sales: MoneyInSale[] = [];
  for (const [at, sale] of store.ofOutlet('sales', storeId).entries()) {
    // Yields at rows 0, 500, 1000 and so on, so 1,200 sales make three steps.
    if (at % ROWS_A_STEP === 0) yield;
    if (!isAsked || paid.has(sale.id) || touches(sale, isAsked)) sales.push(mapSale(asTillSees(sale), ALL_SENT));
  }
  const payments: MoneyInLedgerRow[] = [];
  for (const [at, row] of ledger.entries()) {
    if (at % ROWS_A_STEP === 0) yield;
    payments.push(mapLedgerRow({ ...row, is_reversed: reversals.has(voidReversalNote(String(row.id))) }, ALL_SENT));
  }
  // Hands on the report's own steps as well, so readMoney can also pause during the calculation.
  return yield* moneyInSteps({
    sales,
    ledger: payments,
    allocations: allocations.map(mapAllocation),
    balanceAllocations: balanceAllocations.map(mapAllocation),
    businessDates: [],
    allDates: true,
    scope: 'shop',
  });
}

/** Money moves at three moments of a sale, through the hands of several people. */
function touches(sale: Row, isAsked: IsAsked): boolean {
  const source = asInput(sale.source);
  const undo = asInput(source.undo);
  const closer = undo.operatorUserId ?? beforeClose(sale).by;
  const drawers = [source.drawerUserId, undo.drawerUserId];
  const people = [recorderOf(sale), source.cod_collected_by, closer, ...drawers].filter(Boolean);
  const times = [sale.placed_at, sale.store_funds_received_at, sale.cancelled_at]
    .filter(Boolean)
    .map((time) => Date.parse(String(time)));
  // Tries every person with every time instead of pairing them by event. That may let in a sale
  // too many, but doesn't drop one whose cash was asked for.
  return people.some((person) => times.some((at) => isAsked(person, at)));
}
