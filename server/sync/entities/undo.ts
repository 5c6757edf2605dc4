import { returnDebtReductionIdForReturn } from '../../../src/lib/ids/stable-ids';
import { areGoodsToCome, parseStage } from '../../../src/lib/orders/fulfillment-stages';
import { gateRoleOf } from '../../auth/roles';
import { isMoreThan } from '../../books/catalog/products';
import { moveSaleStock, returnedSaleOf } from '../../books/money/sales';
import {
  closeSale,
  hasGoodsBack,
  isClosed,
  isRefundOfMissing,
  notePaidBack,
  notePaidBackByCancel,
  returnedCentsOf,
  standingReturnsOf,
  suppliedRefundsOf,
} from '../../books/money/undo';
import { everyLineOf, suppliedOf } from '../../books/orders/goods';
import { settleOrder } from '../../books/orders/settle-order';
import { memberAt } from '../../books/past-access';
import type { Row } from '../../data/rows';
import type { Store } from '../../data/store';
import { asInput, type Input, optionalCents, optionalText, optionalTime } from '../../http/input';
import { type Books, type Entity, momentOf, type Operation, Refused } from '../operation';
import { denied, mayUndo, requireUndo } from '../rights';
import { rowOf, waitFor } from '../rules';
import { withKnownDrawer } from './sale-account';
import { linesOf, movementsOf } from './sale-goods';

// Returns and cancels: nobody gets back more than they bought, and no more goes onto the shelf than left it.

/**
 * Its till may have missed the refusal. What was paid out for it is owed again since, which makes a paid sale look unpaid:
 * judged anew, it would go through.
 */
export function refuseAgain(id: unknown, { outlet }: Operation, { store }: Books): void {
  if (store.get('refused_returns', `${outlet.id}:undo:${id}`))
    throw new Refused('INELIGIBLE_SALE', 'This return was not accepted.');
}

interface Undoing {
  id: unknown;
  sale: Row | undefined;
  /** What became of the money. */
  record: Input;
}

/**
 * What an undoing pays of older sales, and the cheque that it hands back, travel by themselves and must fall with it. The
 * money that was paid out for it is gone all the same.
 */
export function rememberRefusal<T>(
  { id, sale, record }: Undoing,
  operation: Operation,
  books: Books,
  undo: () => T,
): T {
  const { store } = books;
  refuseAgain(id, operation, books);
  try {
    return undo();
  } catch (error) {
    // A return that is quicker than its sale comes again.
    if (!(error instanceof Refused) || error.code === 'SALE_NOT_FOUND') throw error;
    const { outlet, author, queuedAt } = operation;
    error.remember = (write) => {
      const reduction_id = returnDebtReductionIdForReturn(String(id));
      write.put('refused_returns', { id: `${outlet.id}:undo:${id}`, store_id: outlet.id, reduction_id });
      // What somebody says that they paid out is believed of those who may, whatever the refusal was for.
      if (!sale || !mayUndo(operation, sale) || typeof id !== 'string') return;
      notePaidBack(write, store, sale, { id, at: queuedAt, by: author.id, record });
      settleOrder(write, store, String(sale.id));
    };
    throw error;
  }
}

export function checkReturn(header: Input, lines: readonly Input[], operation: Operation, books: Books): void {
  const sale = rowOf('sales', returnedSaleOf(header), operation, books);
  if (sale || operation.member.role !== 'agent') requireUndo(operation, sale);
  if (!sale) throw new Refused('SALE_NOT_FOUND', 'The sale of this return is not known here.');
  // A refund of missing goods falls with its order, whichever came first, and holds again if that is handed over.
  if (isClosed(sale) && !isRefundOfMissing(header))
    throw new Refused('SALE_VOIDED', 'This sale was voided or cancelled.');
  const good = lines.filter((line) => !['damaged', 'expired'].includes(String(asInput(line.metadata).condition)));
  checkApprover(asInput(header.metadata), good.length < lines.length, operation, books);

  const sold = linesOf(sale.id, operation, books);
  const earlier = standingReturnsOf(books.store, sale);
  const back = [...earlier.flatMap((row) => linesOf(row.id, operation, books)), ...lines];
  const lineOf = (line: Input) => asInput(line.metadata).originalItemId;
  const isUnsupplied = (line: Input) => asInput(line.metadata).notSupplied === true;
  // Two people packed the order. Which parcel goes, and whether the refund holds, shows later.
  const isPackedElsewhere =
    sale.short_supply_goods_cents === 0 && [...earlier, ...suppliedRefundsOf(books.store, sale)].length === 0;
  for (const line of lines) {
    const ofProduct = sold.filter(({ product_id }) => product_id === line.product_id);
    const named = ofProduct.filter(({ id }) => id === (lineOf(line) ?? id));
    if (named.length === 0) throw new Refused('MISSING_ORIGINAL_LINE', 'A returned item is not on the sale.');
    const returned = back.filter(({ product_id }) => product_id === line.product_id);
    const ofLine = returned.filter((other) => lineOf(other) === lineOf(line));
    const ofKind = ofLine.filter((other) => isUnsupplied(other) === isUnsupplied(line));
    const isMore = (back: number, sold: number) => isMoreThan(books.store, line.product_id, back, sold);
    if (
      isMore(baseOf(returned), baseOf(ofProduct)) ||
      isMore(baseOf(ofLine), baseOf(named)) ||
      (isMore(baseOf(ofKind), baseOfKind(named, isUnsupplied(line))) && !(isUnsupplied(line) && isPackedElsewhere))
    ) {
      throw new Refused('OVER_RETURN', 'More was returned than was bought.');
    }
  }
  if (Number(header.total_cents) > 0 || returnedCentsOf([...earlier, header]) > Number(sale.total_cents)) {
    throw new Refused('INVALID_AMOUNT', 'The returns of a sale cannot be worth more than the sale.');
  }
  checkRestock(books.store, movementsOf(lines, { min: 0 }, operation, books), good);
}

const baseOf = (lines: readonly Input[]): number =>
  lines.reduce((sum, line) => sum + Math.abs(Number(line.base_quantity ?? line.quantity ?? 0)), 0);

/** Of an order that came short, what was supplied can come back, and what was missing can be refunded. */
const baseOfKind = (lines: readonly Row[], isUnsupplied: boolean): number =>
  lines.reduce((sum, line) => sum + (isUnsupplied ? baseOf([line]) - suppliedOf(line) : suppliedOf(line)), 0);

function checkRestock(store: Store, movements: readonly Input[], goods: readonly Input[]): void {
  for (const { product_id: productId } of movements) {
    const ofProduct = (rows: readonly Input[]) => rows.filter((row) => row.product_id === productId);
    const units = ofProduct(movements).reduce((sum, movement) => sum + Number(movement.quantity_change), 0);
    if (isMoreThan(store, productId, units, baseOf(ofProduct(goods)))) throw denied('inventory:adjust');
  }
}

/** The PIN was checked at the till and isn't sent; the person whom the till names must hold the job that it says. */
function checkApprover(undo: Input, isWriteOff: boolean, { outlet, queuedAt }: Operation, { store }: Books): void {
  if (!undo.approverUserId && !isWriteOff) return;
  const named = store.ofOutlet('store_members', outlet.id).find((row) => row.user_id === undo.approverUserId);
  const standings = [queuedAt, store.now().toISOString()].map((time) => memberAt(store, named, time));
  const jobs = isWriteOff || undo.approverRole === 'owner' ? ['owner'] : ['owner', 'manager'];
  if (!standings.some((approver) => approver && jobs.includes(String(gateRoleOf(approver)))))
    throw denied('orders:refund');
}

const orderCancellations: Entity = {
  permission: () => ['orders:cancel', 'orders:refund'],
  apply(operation, books) {
    const { payload, entityId } = operation;
    const sale = rowOf('sales', entityId, operation, books);
    if (!sale) throw waitFor('transactions', entityId);
    const undo = withKnownDrawer(asInput(payload.undo), operation, books);
    return rememberRefusal({ id: undo.undoId, sale, record: undo }, operation, books, () =>
      callOff(sale, undo, operation, books),
    );
  },
};

function callOff(sale: Row, undo: Input, operation: Operation, books: Books): { idempotent_hit: true } | undefined {
  const { store, write } = books;
  const { payload, author } = operation;
  requireUndo(operation, sale);
  const at = momentOf(optionalTime(payload, 'cancelled_at'), operation);
  if (isClosed(sale)) {
    const isRepeat = asInput(asInput(sale.source).undo).undoId === undo.undoId;
    if (!isRepeat && typeof undo.undoId === 'string')
      notePaidBackByCancel(write, store, sale, { id: undo.undoId, at, by: author.id, record: undo });
    settleOrder(write, store, String(sale.id));
    return { idempotent_hit: true };
  }
  if (Number(sale.total_cents) < 0 || hasGoodsBack(store, sale) || isHandedOverAndPaid(sale)) {
    throw new Refused('INELIGIBLE_SALE', 'The goods are with the customer. This is a return, not a cancel.');
  }
  // Unpaid on delivery, it can be no return.
  if (isHandedOverSince(sale, payload)) {
    throw new Refused('INELIGIBLE_SALE', 'It was handed over meanwhile. If the goods are back, cancel it again.');
  }
  checkApprover(undo, false, operation, books);
  const movements = movementsOf(everyLineOf(store, sale), { min: 0 }, operation, books);
  closeSale(write, store, sale, {
    state: 'cancelled',
    at,
    by: author.id,
    reason: optionalText(payload, 'cancel_reason') ?? null,
    record: { undo, cancel_store_credit_cents: optionalCents(payload, 'cancel_store_credit_cents') ?? 0 },
  });
  moveSaleStock(write, store, sale, movements, 'void', author.id);
  settleOrder(write, store, String(sale.id));
  return undefined;
}

const isHandedOverAndPaid = (sale: Row): boolean =>
  ['not_required', 'delivered', 'fulfilled'].includes(String(sale.fulfillment_status)) &&
  (sale.payment_method !== 'cod' || sale.buyer_payment_status === 'paid');

/** The till that voids or cancels an order tells how far it took it to be. */
export function isHandedOverSince({ fulfillment_status: stage }: Row, { before_void }: Input): boolean {
  const { fulfillment_status: seen } = asInput(before_void);
  return areGoodsToCome(seen) && parseStage(String(stage)) === 'delivered';
}

export const UNDO: Record<string, Entity> = { order_cancellations: orderCancellations };
