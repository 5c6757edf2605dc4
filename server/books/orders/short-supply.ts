import {
  cancelsOrder,
  decisionColumnsOf,
  EXTRA_LINE_MESSAGE,
  NOTHING_SHIPS_REASON,
  quoteShortPick,
  type ShortPickQuote,
  type SupplyLine,
  shortSupplyColumnsOf,
} from '../../../src/lib/orders/short-pick';
import { COD_SHORT_SUPPLY_NOTE, codShortSupplyTargetCents } from '../../../src/lib/sales/cod';
import { may } from '../../auth/roles';
import type { MemberRow, Row } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { badRequest } from '../../http/errors';
import { type Input, inputList, optionalText, requiredNumber, requiredText } from '../../http/input';
import { isMoreThan } from '../catalog/products';
import {
  closeRefundOfSupplied,
  closeSale,
  isClosed,
  isRefundOfMissing,
  reopenRefunds,
  standingReturnsOf,
} from '../money/undo';
import { keepToPacked } from './edit';
import { everyLineOf, inOrderedUnit, linesOfOrder, orderedOf, packedOf, suppliedOf } from './goods';
import { sourceNotes } from './notes';
import { assigneeOfOrder, BATCH_ITEMS, BATCHES, packersOf } from './orders';

// An order is told once how much of each line it gets. The till that decides credits a cash-on-delivery debt itself.

/** Under the order's id. */
export const DECISIONS = 'fulfillment_decisions';
const LINE_TABLES = ['sale_items', 'transaction_items', 'order_items'];

export const supplyLinesIn = (input: Input): SupplyLine[] =>
  inputList(input, 'lines').map((line) => ({
    itemId: requiredText(line, 'itemId'),
    fulfilledSelectedQuantity: requiredNumber(line, 'fulfilledSelectedQuantity', { min: 0 }),
    shortReason: optionalText(line, 'shortReason'),
  }));

/** Whoever fulfils orders, and whoever was given the order, alone or with a batch. */
export function mayDecideSupply(store: Store, member: MemberRow, sale: Row): boolean {
  const batch = store.get(BATCHES, String(sale.fulfillment_batch_id));
  const holdsOrder = store.get(BATCH_ITEMS, `${sale.fulfillment_batch_id}:${sale.id}`) !== undefined;
  if (may(member, 'orders:fulfill') || assigneeOfOrder(store, String(sale.id)) === member.user_id) return true;
  return batch && holdsOrder ? packersOf(batch).includes(member.user_id) : false;
}

export function quoteSupply(store: Store, sale: Row, supply: readonly SupplyLine[]): ShortPickQuote {
  const outlet = store.get('stores', String(sale.store_id));
  const quote = quoteShortPick(sale, linesOfOrder(store, sale), supply, outlet?.currency_code);
  return { ...quote, marketplace: sale.origin_platform === 'marketplace' };
}

export function requireOwnLines(store: Store, sale: Row, supply: readonly SupplyLine[]): void {
  const own = new Set(linesOfOrder(store, sale).map(({ id }) => id));
  if (supply.some(({ itemId }) => !own.has(itemId))) throw badRequest(EXTRA_LINE_MESSAGE, { code: 'UNKNOWN_LINE' });
}

/** Settle the order afterwards: what follows for its stock and its account isn't written here. */
export function recordSupply(write: Writer, store: Store, sale: Row, quote: ShortPickQuote, key: string): void {
  const id = String(sale.id);
  write.put(DECISIONS, { id, store_id: sale.store_id, idempotency_key: key, quote });
  for (const line of quote.lines) {
    for (const table of LINE_TABLES)
      if (store.get(table, line.itemId)) write.put(table, { id: line.itemId, ...decisionColumnsOf(line) });
  }
  for (const table of ['sales', 'orders'])
    if (store.get(table, id)) write.put(table, { id, ...shortSupplyColumnsOf(quote) });
  sendTillRecord(write, store, id);
  if (!cancelsOrder(quote)) return;
  const closing = {
    state: 'cancelled',
    at: store.now().toISOString(),
    by: null,
    reason: NOTHING_SHIPS_REASON,
  } as const;
  closeSale(write, store, store.get('sales', id) ?? sale, closing);
}

/** A decision that was made online is lost where the server comes back from a copy. Whoever packed by it tells what it was. */
export function restoreDecision(write: Writer, store: Store, sale: Row, packed: readonly Row[], key: string): void {
  const isDecided = packed.length > 0 && packed.every((line) => typeof line.fulfilled_selected_quantity === 'number');
  if (!isDecided || sourceNotes(sale).before_edit || store.get(DECISIONS, String(sale.id))) return;
  const supply = packed.map((line) => ({
    itemId: String(line.id),
    fulfilledSelectedQuantity: Number(line.fulfilled_selected_quantity),
    shortReason: typeof line.short_reason === 'string' ? line.short_reason : null,
  }));
  const quote = quoteSupply(store, sale, supply);
  if (!cancelsOrder(quote)) recordSupply(write, store, sale, quote, key);
}

export const isShortSupplyCredit = (row: Row): boolean =>
  row.type === 'adjustment' && row.notes === COD_SHORT_SUPPLY_NOTE;

/** By the decision that holds. A till's own figure may come from one that was refused, or came too late. */
export const shortSupplyCents = (sale: Row, chargedCents: number): number =>
  codShortSupplyTargetCents({
    debitCents: chargedCents,
    shortSupplyGoodsCents: Number(sale.short_supply_goods_cents ?? 0),
    shortSupplyShippingCents: Number(sale.short_supply_shipping_cents ?? 0),
  });

/** Sends an order's rows to the devices again, as they stand. */
export function resendSupply(write: Writer, store: Store, sale: Row): void {
  for (const { id } of linesOfOrder(store, sale)) write.put('sale_items', { id });
  write.put('sales', { id: sale.id });
  sendTillRecord(write, store, String(sale.id));
}

/** Its lines travel inside of it, and whoever hands the order over says by them what the customer got. */
function sendTillRecord(write: Writer, store: Store, id: string): void {
  if (store.get('transactions', id)) write.put('transactions', { id });
}

/** A till may pack an order before it hears of an edit, or of what is to be left out. What it packed counts. */
export function settleSupply(write: Writer, store: Store, sale: Row): void {
  if (isClosed(sale)) return;
  const lines = everyLineOf(store, sale);
  const gets = (line: Row) => packedOf(store, sale, line) ?? suppliedOf(line);
  const decision = store.get(DECISIONS, String(sale.id));
  // Only an edit leaves two tills with different lines. Whatever else came short was supplied short.
  const isEdited = Boolean(sourceNotes(sale).before_edit);
  if (!decision) {
    if (isEdited && lines.some((line) => gets(line) !== suppliedOf(line)))
      keepToPacked(write, store, sale, lines, gets);
    return;
  }
  // A decision only says what is missing, and more may have left than the order has now.
  if (isEdited && lines.some((line) => isMoreThan(store, line.product_id, gets(line), orderedOf(line))))
    keepToPacked(write, store, sale, lines, (line) => Math.max(gets(line), orderedOf(line)));
  settleDecision(write, store, store.get('sales', String(sale.id)) ?? sale, decision);
}

function settleDecision(write: Writer, store: Store, sale: Row, decision: Row): void {
  const lines = linesOfOrder(store, sale);
  const gets = (line: Row) => packedOf(store, sale, line) ?? suppliedOf(line);
  const supply = lines.map((line) => ({
    itemId: String(line.id),
    fulfilledSelectedQuantity: inOrderedUnit(line, gets(line)),
    shortReason: typeof line.short_reason === 'string' ? line.short_reason : null,
  }));
  const quote = quoteSupply(store, sale, supply);
  const isKnown = quote.shortSupplyGoodsCents === Number(sale.short_supply_goods_cents ?? 0);
  // A till tells what its lines lack by the order as it knew it.
  const isSaid = quote.lines.every((line) =>
    LINE_TABLES.map((table) => store.get(table, line.itemId)).every(
      (said) =>
        !said ||
        (said.fulfilled_selected_quantity === line.fulfilledSelectedQuantity &&
          said.unavailable_selected_quantity === line.unavailableSelectedQuantity),
    ),
  );
  if (!isKnown || !isSaid) recordSupply(write, store, sale, quote, String(decision.idempotency_key));
  if (quote.shortSupplyGoodsCents > 0) reopenRefunds(write, store, sale);
  else
    for (const refund of standingReturnsOf(store, sale).filter(isRefundOfMissing))
      closeRefundOfSupplied(write, store, sale, refund);
}
