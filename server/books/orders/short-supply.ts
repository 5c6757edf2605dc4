import { randomUUID } from 'node:crypto';
import { codShortSupplyCreditIdForSale } from '../../../src/lib/ids/stable-ids';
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
import { roundBaseQuantity } from '../../../src/lib/quantities/base';
import { COD_SHORT_SUPPLY_NOTE, codShortSupplyTargetCents } from '../../../src/lib/sales/cod';
import { may } from '../../auth/roles';
import type { MemberRow, Row } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { badRequest } from '../../http/errors';
import { type Input, inputList, optionalText, requiredNumber, requiredText } from '../../http/input';
import { balanceEffect, postCredit } from '../money/credit';
import { moveSaleStock } from '../money/sales';
import { cancelSale, reverseCancelled } from '../money/undo';
import { BATCH_ITEMS, BATCHES } from './orders';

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

/** Whoever fulfils orders, and whoever was given a batch that holds the order. What the order says of it, a till may write. */
export const mayDecideSupply = (store: Store, member: MemberRow, sale: Row): boolean =>
  may(member, 'orders:fulfill') ||
  (store.get(BATCHES, String(sale.fulfillment_batch_id))?.assigned_to === member.user_id &&
    store.get(BATCH_ITEMS, `${sale.fulfillment_batch_id}:${sale.id}`) !== undefined);

const linesOf = (store: Store, sale: Row): Row[] =>
  store.ofOutlet('sale_items', String(sale.store_id)).filter((line) => line.sale_id === sale.id && !line.deleted_at);

export function quoteSupply(store: Store, sale: Row, supply: readonly SupplyLine[]): ShortPickQuote {
  const quote = quoteShortPick(sale, linesOf(store, sale), supply);
  return { ...quote, marketplace: sale.origin_platform === 'marketplace' };
}

export function requireOwnLines(store: Store, sale: Row, supply: readonly SupplyLine[]): void {
  const own = new Set(linesOf(store, sale).map(({ id }) => id));
  if (supply.some(({ itemId }) => !own.has(itemId))) throw badRequest(EXTRA_LINE_MESSAGE, { code: 'UNKNOWN_LINE' });
}

export function recordSupply(write: Writer, store: Store, sale: Row, quote: ShortPickQuote, key: string): void {
  const id = String(sale.id);
  write.put(DECISIONS, { id, store_id: sale.store_id, idempotency_key: key, quote });
  for (const line of quote.lines) {
    for (const table of LINE_TABLES)
      if (store.get(table, line.itemId)) write.put(table, { id: line.itemId, ...decisionColumnsOf(line) });
  }
  for (const table of ['sales', 'orders'])
    if (store.get(table, id)) write.put(table, { id, ...shortSupplyColumnsOf(quote) });
  putBackUnsupplied(write, store, sale, quote);
  const early = store.get('credit_transactions', codShortSupplyCreditIdForSale(id));
  if (early) postCredit(write, store, { id: early.id, amount_cents: shortSupplyCreditCents(store, id) });
  if (cancelsOrder(quote)) callOff(write, store, sale);
}

export const isShortSupplyCredit = (row: Row): boolean =>
  row.type === 'adjustment' && row.notes === COD_SHORT_SUPPLY_NOTE;

/** By the decision that holds. A till's own figure may come from one that was refused, or came too late. */
export function shortSupplyCreditCents(store: Store, saleId: string): number {
  const sale = store.get('sales', saleId);
  const debitCents = store
    .ofOutlet('credit_transactions', String(sale?.store_id))
    .filter((row) => row.transaction_id === saleId && row.type === 'debit')
    .reduce((sum, row) => sum + balanceEffect(row), 0);
  const shortSupplyGoodsCents = Number(sale?.short_supply_goods_cents ?? 0);
  const shortSupplyShippingCents = Number(sale?.short_supply_shipping_cents ?? 0);
  return 0 - codShortSupplyTargetCents({ debitCents, shortSupplyGoodsCents, shortSupplyShippingCents });
}

/** Sends an order's rows to the devices again, as they stand. */
export function resendSupply(write: Writer, store: Store, sale: Row): void {
  for (const { id } of linesOf(store, sale)) write.put('sale_items', { id });
  write.put('sales', { id: sale.id });
}

/** More has left than the decision gives: a colleague packed the whole order before hearing of it. */
export const wentOutInFull = (store: Store, sale: Row, quote: ShortPickQuote): boolean =>
  unsuppliedGoods(store, sale, quote).length > 0;

/** Whoever packed goods after the decision may not have heard of it, and taken all that was ordered. */
export function keepToSupply(write: Writer, store: Store, saleId: string): void {
  const sale = store.get('sales', saleId);
  if (!sale || !store.get(DECISIONS, saleId)) return;
  const supply = linesOf(store, sale).map((line) => ({
    itemId: String(line.id),
    fulfilledSelectedQuantity: Number(line.fulfilled_selected_quantity),
  }));
  putBackUnsupplied(write, store, sale, quoteSupply(store, sale, supply));
}

/** The marketplace takes an order's stock when it is placed. What doesn't go out has never left. */
const putBackUnsupplied = (write: Writer, store: Store, sale: Row, quote: ShortPickQuote): void =>
  moveSaleStock(write, store, sale, unsuppliedGoods(store, sale, quote), 'void');

function unsuppliedGoods(store: Store, sale: Row, quote: ShortPickQuote): Input[] {
  const taken = store
    .ofOutlet('inventory_adjustments', String(sale.store_id))
    .filter((row) => row.reference_id === sale.id && (row.reference_type === 'sale' || row.reference_type === 'void'));
  return [...new Set(taken.map((row) => row.product_id))].flatMap((product_id) => {
    const ofProduct = taken.filter((row) => row.product_id === product_id);
    const left = ofProduct.reduce((sum, row) => sum - Number(row.quantity_change), 0);
    const supplied = quote.lines
      .filter(({ itemId }) => store.get('sale_items', itemId)?.product_id === product_id)
      .reduce((sum, line) => sum + line.fulfilledBaseQuantity, 0);
    const quantity_change = roundBaseQuantity(left - supplied);
    const movement = { adjustment_id: randomUUID(), product_id, location_id: ofProduct[0]?.location_id };
    return quantity_change > 0 ? [{ ...movement, quantity_change }] : [];
  });
}

function callOff(write: Writer, store: Store, sale: Row): void {
  const at = store.now().toISOString();
  cancelSale(write, store, sale, { at, reason: NOTHING_SHIPS_REASON, record: {}, movements: [] });
  reverseCancelled(write, store, sale, NOTHING_SHIPS_REASON);
}
