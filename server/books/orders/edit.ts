import { lineTotalCents } from '../../../src/lib/money/line-total';
import { type BookingDiscount, discountOnGoods } from '../../../src/lib/orders/booking-edit';
import { spreadCents } from '../../../src/lib/sales/undo/goods';
import { getEnabledComponents, readTaxComponents } from '../../../src/lib/tax/components';
import { resolveStoreTaxConfig, type StoreTaxConfig } from '../../../src/lib/tax/store-config';
import { readRecord } from '../../../src/lib/values/server-row';
import { isFigure, type Row } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { asInput } from '../../http/input';
import { inOrderedUnit, linesOfOrder } from './goods';
import { notesOf, type OrderNotes, type SourceNotes, sourceNotes } from './notes';

// An order's lines may change until it is packed, and what was packed has the last word.

const sumOf = (lines: readonly Row[], column: string) =>
  lines.reduce((sum, line) => sum + Number(line[column] ?? 0), 0);

/** A line in another quantity, at its price. */
export function lineOf(line: Row, quantity: number, currencyCode: string | null, taxShare = taxShareOf(line)): Row {
  const { version, sale_id, updated_at, ...known } = line;
  const subtotal = lineTotalCents(Number(line.unit_price_cents), quantity, currencyCode);
  return {
    ...known,
    quantity,
    selected_quantity: quantity,
    base_quantity: quantity * Number(line.conversion_factor ?? 1),
    subtotal_cents: subtotal,
    tax_cents: Math.round(subtotal * taxShare),
  };
}

const taxShareOf = (line: Row) =>
  Number(line.subtotal_cents) > 0 ? Number(line.tax_cents ?? 0) / Number(line.subtotal_cents) : 0;

/** The discount as the order was sold with it, however often it was edited since. */
export function discountOf(store: Store, sale: Row): BookingDiscount {
  const { discount_cents, goods_cents } = asInput(sourceNotes(sale).before_edit);
  if (isFigure(discount_cents) && isFigure(goods_cents)) return { discount_cents, goods_cents };
  const goods = sumOf(linesOfOrder(store, sale), 'subtotal_cents');
  return { discount_cents: Number(sale.discount_cents ?? 0), goods_cents: goods };
}

const currencyOf = (store: Store, sale: Row) => store.get('stores', String(sale.store_id))?.currency_code ?? null;

/** Gives the new totals. What they do to the customer's account follows when the order is settled. */
export function changeLines(write: Writer, store: Store, sale: Row, items: readonly Row[]) {
  const id = String(sale.id);
  const lines = linesOfOrder(store, sale);
  // A discount follows the goods. What else the total holds beside its lines stays.
  const discount = discountOf(store, sale);
  const goods = sumOf(items, 'subtotal_cents');
  const discount_cents = discountOnGoods(discount, goods, currencyOf(store, sale));
  const grown = goods - sumOf(lines, 'subtotal_cents') - (discount_cents - Number(sale.discount_cents ?? 0));
  const total = Math.max(0, Number(sale.total_cents) + grown);
  const tax = Math.min(total, taxAfter(sale, sumOf(lines, 'tax_cents'), sumOf(items, 'tax_cents')));
  const totals = { subtotal_cents: total - tax, tax_cents: tax, total_cents: total };

  const gone = lines.filter((line) => !items.some((item) => item.id === line.id));
  const at = store.now().toISOString();
  for (const line of [...items, ...gone.map((known) => ({ id: known.id, deleted_at: at }))]) {
    write.put('sale_items', { ...line, store_id: sale.store_id, sale_id: id });
    write.put('transaction_items', { ...line, store_id: sale.store_id, transaction_id: id });
  }
  const tax_breakdown = breakdownOf(store, sale, tax);
  // The rest is collected at the door as well, and the till tells of that as it did before.
  const isOwedAgain = Boolean(notesOf(sale).collected_at) && total > Number(sale.total_cents);
  const state = isOwedAgain && { payment_status: 'pending' };
  const known = asInput(store.get('transactions', id)?.metadata);
  const metadata = { ...known, ...(known.coupon_discount_cents && { coupon_discount_cents: discount_cents }) };
  write.put('transactions', {
    id,
    ...totals,
    ...state,
    discount_cents,
    total_amount_cents: total,
    tax_breakdown,
    metadata,
  });
  // The drawer holds what was paid for the order as it was first.
  const before_edit = { total_cents: sale.total_cents, paid_cents: notesOf(sale).paid_at_checkout_cents, ...discount };
  write.put('sales', {
    id,
    ...totals,
    discount_cents,
    tax_breakdown,
    source: { before_edit, ...asInput(sale.source) },
    ...({ charged_total_cents: notesOf(sale).charged_total_cents ?? sale.total_cents } satisfies OrderNotes),
    ...(isOwedAgain && ({ collected_at: null } satisfies OrderNotes)),
  });
  const customer = store.get('customers', String(sale.customer_id));
  const purchases = Number(customer?.total_purchases_cents ?? 0) + total - Number(sale.total_cents);
  if (customer) write.derive('customers', { id: customer.id, total_purchases_cents: purchases });
  return { ...state, totals: { ...totals, discount_cents } };
}

/** A discount has lowered the order's tax below that of its lines. */
const taxAfter = (sale: Row, ofLines: number, ofItems: number): number =>
  ofLines > 0 ? Math.round((Number(sale.tax_cents ?? 0) * ofItems) / ofLines) : Number(sale.tax_cents ?? 0) + ofItems;

/** As the outlet's tills tax: not at all, before somebody has switched taxes on. */
export function taxesOf(store: Store, outletId: string): StoreTaxConfig {
  const tax_configuration = store.get('store_settings', outletId)?.tax_configuration ?? { tax_included: false };
  return resolveStoreTaxConfig({ ...store.get('stores', outletId), tax_configuration });
}

/** The taxes of the order, each grown or shrunk with their sum. One of untaxed goods had none before. */
function breakdownOf(store: Store, sale: Row, taxCents: number): Row['tax_breakdown'] {
  const known = readTaxComponents(readRecord(sale.tax_breakdown)?.components);
  const isFirstTax = known.length === 0 && taxCents > 0;
  const components = isFirstTax ? getEnabledComponents(taxesOf(store, String(sale.store_id)).components) : known;
  if (components.length === 0) return null;
  const rates = components.map(({ rate_percent }) => rate_percent);
  const shares = spreadCents(taxCents, rates);
  return {
    pricing_mode: 'inclusive_flat',
    components: components.map((one, at) => ({ ...one, cents: shares[at] ?? 0 })),
  };
}

/** Somebody edited the order while a till packed it by the lines that it had: what the till packed is the order. */
export function keepToPacked(
  write: Writer,
  store: Store,
  sale: Row,
  packed: readonly Row[],
  /** In base units. */
  gets: (line: Row) => number,
): void {
  const currency = currencyOf(store, sale);
  const items = packed.flatMap((line) => {
    const known = store.get('sale_items', String(line.id));
    const quantity = inOrderedUnit(known, gets(line));
    const isHere = known && known.sale_id === sale.id && quantity > 0;
    return isHere ? [{ ...lineOf(known, quantity, currency), deleted_at: null }] : [];
  });
  if (items.length === 0) return;
  changeLines(write, store, sale, items);
  const source = asInput(store.get('sales', String(sale.id))?.source);
  const notes: SourceNotes = { packed_before_edit: store.now().toISOString() };
  write.put('sales', { id: sale.id, source: { ...source, ...notes } });
}

/** A till packed the order by other lines than it has now. */
export function isPackedBeforeEdit(store: Store, sale: Row, packed: readonly Row[]): boolean {
  const lines = linesOfOrder(store, sale);
  const orderedIn = (line: Row) => Number(line.selected_quantity ?? line.quantity);
  const isSame = (item: Row) => lines.some((line) => line.id === item.id && orderedIn(line) === orderedIn(item));
  const isEdited = Boolean(sourceNotes(sale).before_edit) && packed.length > 0;
  return isEdited && !(lines.length === packed.length && packed.every(isSame));
}
