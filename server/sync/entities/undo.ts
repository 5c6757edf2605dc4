import { cancelRestIdForSale } from '../../../src/lib/ids/stable-ids';
import { cancelledAccount } from '../../../src/lib/sales/undo/cancelled-account';
import { readUndoLegs } from '../../../src/lib/sales/undo/legs';
import { CANCEL_RESTS } from '../../books/money/credit';
import { CLOSED, returnedSaleOf } from '../../books/money/sales';
import { cancelSale, returnedCentsOf, standingReturnsOf, unpackingOf } from '../../books/money/undo';
import type { Row } from '../../data/rows';
import { asInput, type Input, optionalCents, optionalText, optionalTime } from '../../http/input';
import { type Books, type Entity, type Operation, Refused } from '../operation';
import { denied, requireUndo } from '../rights';
import { rowOf, waitFor } from '../rules';
import { linesOf, movementsOf } from './sale-goods';

// Returns and cancels: nobody gets back more than they bought, and no more goes onto the shelf than left it.

const TOLERANCE = 1e-4;

export function checkReturn(header: Input, lines: readonly Input[], operation: Operation, books: Books): void {
  const sale = rowOf('sales', returnedSaleOf(header), operation, books);
  if (sale || operation.member.role !== 'agent') requireUndo(operation, sale);
  if (!sale) throw new Refused('SALE_NOT_FOUND', 'The sale of this return is not known here.');
  if (CLOSED.includes(String(sale.lifecycle_status)))
    throw new Refused('SALE_VOIDED', 'This sale was voided or cancelled.');
  const good = lines.filter((line) => !['damaged', 'expired'].includes(String(asInput(line.metadata).condition)));
  checkApprover(asInput(header.metadata), good.length < lines.length, operation, books);

  const sold = linesOf(sale.id, operation, books);
  const earlier = standingReturnsOf(books.store, sale);
  const back = [...earlier.flatMap((row) => linesOf(row.id, operation, books)), ...lines];
  const lineOf = (line: Input) => asInput(line.metadata).originalItemId;
  for (const line of lines) {
    const ofProduct = sold.filter(({ product_id }) => product_id === line.product_id);
    const named = ofProduct.filter(({ id }) => id === (lineOf(line) ?? id));
    if (named.length === 0) throw new Refused('MISSING_ORIGINAL_LINE', 'A returned item is not on the sale.');
    const returned = back.filter(({ product_id }) => product_id === line.product_id);
    const ofLine = returned.filter((other) => lineOf(other) === lineOf(line));
    if (baseOf(returned) > baseOf(ofProduct) + TOLERANCE || baseOf(ofLine) > baseOf(named) + TOLERANCE) {
      throw new Refused('OVER_RETURN', 'More was returned than was bought.');
    }
  }
  if (Number(header.total_cents) > 0 || returnedCentsOf([...earlier, header]) > Number(sale.total_cents)) {
    throw new Refused('INVALID_AMOUNT', 'The returns of a sale cannot be worth more than the sale.');
  }
  checkRestock(movementsOf(lines, { min: 0 }, operation, books), good);
}

const baseOf = (lines: readonly Input[]): number =>
  lines.reduce((sum, line) => sum + Math.abs(Number(line.base_quantity ?? line.quantity ?? 0)), 0);

function checkRestock(movements: readonly Input[], goods: readonly Input[]): void {
  for (const { product_id: productId } of movements) {
    const ofProduct = (rows: readonly Input[]) => rows.filter((row) => row.product_id === productId);
    const units = ofProduct(movements).reduce((sum, movement) => sum + Number(movement.quantity_change), 0);
    if (units > baseOf(ofProduct(goods)) + TOLERANCE) throw denied('inventory:adjust');
  }
}

/** The PIN was checked at the till and isn't sent; the person whom the till names must hold the job that it says. */
function checkApprover(undo: Input, isWriteOff: boolean, { outlet }: Operation, { store }: Books): void {
  if (!undo.approverUserId && !isWriteOff) return;
  const approver = store.ofOutlet('store_members', outlet.id).find((row) => row.user_id === undo.approverUserId);
  const jobs = isWriteOff || undo.approverRole === 'owner' ? ['owner'] : ['owner', 'manager'];
  if (approver?.status !== 'active' || !jobs.includes(String(approver.role))) throw denied('orders:refund');
}

const orderCancellations: Entity = {
  permission: () => ['orders:cancel', 'orders:refund'],
  apply(operation, books) {
    const { payload, entityId } = operation;
    const sale = rowOf('sales', entityId, operation, books);
    if (!sale) throw waitFor('transactions', entityId);
    requireUndo(operation, sale);
    if (CLOSED.includes(String(sale.lifecycle_status))) return { idempotent_hit: true };
    if (Number(sale.total_cents) < 0 || hasGoodsBack(books.store, sale) || isHandedOverAndPaid(sale)) {
      throw new Refused('INELIGIBLE_SALE', 'The goods are with the customer. This is a return, not a cancel.');
    }
    const undo = asInput(payload.undo);
    checkApprover(undo, false, operation, books);
    const lines = linesOf(sale.id, operation, books);
    const movements = movementsOf(lines, { min: 0 }, operation, books);
    const taken = books.store
      .ofOutlet('inventory_adjustments', operation.outlet.id)
      .filter((row) => row.reference_id === sale.id && row.reference_type === 'sale')
      .map((row) => ({ product_id: row.product_id, quantity: row.quantity_change }));
    checkRestock(movements, taken);
    noteRest(sale, undo, operation, books);
    cancelSale(books.write, books.store, sale, {
      at: optionalTime(payload, 'cancelled_at') ?? operation.queuedAt,
      reason: optionalText(payload, 'cancel_reason') ?? null,
      record: { undo, cancel_store_credit_cents: optionalCents(payload, 'cancel_store_credit_cents') ?? 0 },
      movements: payload.stock_taken === false ? unpackingOf(books.store, sale) : movements,
    });
    return undefined;
  },
};

/** Two tills may call one order off and settle its money differently. The first one's holds on the customer's account. */
function noteRest(sale: Row, undo: Input, { outlet }: Operation, { store, write }: Books): void {
  const ledger = store
    .ofOutlet('credit_transactions', outlet.id)
    .filter((row) => row.transaction_id === sale.id && !row.deleted_at)
    .map(({ type, amount_cents, notes }) => ({
      type: String(type),
      amount_cents: Number(amount_cents),
      notes: String(notes),
    }));
  const { restCents } = cancelledAccount(ledger, readUndoLegs(undo) ?? []);
  write.put(CANCEL_RESTS, { id: cancelRestIdForSale(String(sale.id)), store_id: outlet.id, amount_cents: restCents });
}

/** A refund for what was never supplied stands in no cancel's way. */
const hasGoodsBack = (store: Books['store'], sale: Row): boolean =>
  standingReturnsOf(store, sale).some(({ metadata }) => asInput(metadata).optionId !== 'refund_unsupplied');

const isHandedOverAndPaid = (sale: Row): boolean =>
  ['not_required', 'delivered', 'fulfilled'].includes(String(sale.fulfillment_status)) &&
  (sale.payment_method !== 'cod' || sale.buyer_payment_status === 'paid');

export const UNDO: Record<string, Entity> = { order_cancellations: orderCancellations };
