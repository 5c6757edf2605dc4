/*
 * Turns a queued change into a title and a detail line for people to read. summarizeQueuedChange
 * picks the wording by entity type, then takes names, amounts and lines from the payload, and
 * falls back on looked-up facts where the payload is silent. The small helpers below it return
 * null or an empty list for values they can't use, so that a missing part drops out of the text.
 * Nothing here reads the database; the caller brings the facts along.
 */
import { formatCurrency } from '@/lib/money';
import { type FulfillmentStage, parseStage } from '@/lib/orders/fulfillment-stages';
import { formatShortOrderReference } from '@/lib/orders/order-texts';
import { outboxKind } from '@/lib/sync/outbox/kinds';
import type { QueuePayload } from '@/lib/sync/outbox/queue-payload';
import { isSyncUuid } from '@/lib/sync/outbox/sync-ids';
import { isRecord } from '@/lib/values/guards';

/**
 * Packing shares its label with processing, so moving between the two doesn't change the text
 * shown.
 */
const STAGE_LABELS: Readonly<Record<FulfillmentStage, string>> = {
  placed: 'Placed',
  processing: 'Processing',
  packing: 'Processing',
  packed: 'Packed',
  shipped: 'Out for delivery',
  delivered: 'Delivered',
};

/** How far the queued change moves its order, or null when it doesn't say. */
export function describeOrderQueuePayload(payload: QueuePayload | null | undefined): string | null {
  // The first spelling that holds a string wins, so the camel-case one counts only when the other
  // has no string.
  const status = [payload?.fulfillment_status, payload?.fulfillmentStatus].find((word) => typeof word === 'string');
  return typeof status === 'string' ? STAGE_LABELS[parseStage(status)] : null;
}

/** What the list of uploads found out about the changed record, where the change itself doesn't tell. */
export interface LookedUpFacts {
  name?: string | null;
  customerName?: string | null;
  receiptNumber?: string | null;
  /**
   * Used only when the payload has neither a total nor an amount that is a finite number.
   */
  totalCents?: number | null;
  currency?: string | null;
}

export interface QueuedChangeSummary {
  /** Names the record. */
  title: string;
  /** Says what changed. */
  detail: string | null;
}

interface Wording {
  /** Stands before the record's name, or alone. */
  noun: string;
  /** The record is named after the customer: "Sale for Ama". */
  link?: 'for' | 'from';
}

/**
 * A type that isn't listed takes its noun from outboxKind or, failing that, from its own name with
 * spaces for underscores. The link also decides which name is looked for: the customer's with a
 * link, the record's own without.
 */
const WORDING: ReadonlyMap<string, Wording> = new Map([
  ['transactions', { noun: 'Sale', link: 'for' }],
  ['sales', { noun: 'Sale', link: 'for' }],
  ['orders', { noun: 'Order', link: 'for' }],
  ['credit_transactions', { noun: 'Account entry', link: 'for' }],
  ['payments', { noun: 'Payment', link: 'from' }],
  ['payment_allocations', { noun: 'Payment', link: 'from' }],
  ['payment_balance_allocations', { noun: 'Payment', link: 'from' }],
  ['use_credit_allocations', { noun: 'Store credit', link: 'for' }],
  ['agent_visits', { noun: 'Shop visit', link: 'for' }],
  ['cash_ups', { noun: 'Cash-up' }],
  ['products', { noun: 'Product' }],
  ['product_images', { noun: 'Product picture' }],
  ['product_uom_stacks', { noun: 'Product unit' }],
  ['product_price_tiers', { noun: 'Price' }],
  ['product_categories', { noun: 'Shelf label' }],
  ['store_products', { noun: 'Product listing' }],
  ['store_product_sell_options', { noun: 'Outlet price' }],
  ['global_units', { noun: 'Unit' }],
  ['inventory', { noun: 'Stock' }],
  ['inventory_adjustments', { noun: 'Stock move' }],
  ['customers', { noun: 'Customer' }],
  ['store_settings', { noun: 'Store settings' }],
  ['stores', { noun: 'Store details' }],
]);

export function summarizeQueuedChange(change: {
  entityType: string;
  operation: string;
  payload: QueuePayload | null;
  lookedUp?: LookedUpFacts | null;
}): QueuedChangeSummary {
  const { entityType, operation, lookedUp } = change;
  const payload = change.payload ?? {};
  // A till sale carries its fields one level down.
  const record = isRecord(payload.transaction) ? payload.transaction : payload;
  const { noun, link } = WORDING.get(entityType) ?? {
    noun: outboxKind(entityType)?.names[0] ?? entityType.replaceAll('_', ' '),
  };

  // The customer is looked for in the nested sale first, then beside it, and last among the
  // looked-up facts.
  const name = link
    ? firstHumanName(record.customer_name, payload.customer_name, lookedUp?.customerName)
    : firstHumanName(record.name, record.product_name, lookedUp?.name);
  const receipt = link && lookedUp?.receiptNumber ? ` ${lookedUp.receiptNumber}` : '';
  // With receipt R12 and customer Ama a sale reads "Sale R12 for Ama", and without the customer
  // "Sale R12". A product named Milk is just "Milk", without its noun.
  const title = !name ? noun + receipt : link ? `${noun}${receipt} ${link} ${name}` : name;

  // Lines are read from the outer payload, even when the other fields come from the nested sale.
  const items = saleLines(payload.items).join(', ');
  // Number.isFinite doesn't convert, so an amount given as text is passed over. A 0 is found and
  // shown as an amount.
  const cents = [record.total_cents, record.amount_cents, lookedUp?.totalCents].find(Number.isFinite);
  const amount = cents === undefined ? null : formatCurrency(Number(cents), currencyOf(record) ?? lookedUp?.currency);
  // Who packed the last goods at the same time as another outlet has to know which order lacks them.
  const order =
    record.reference_type === 'sale' && typeof record.reference_id === 'string'
      ? `For order #${formatShortOrderReference(record.reference_id)}`
      : null;
  // Null parts and an empty list of lines both drop out, so no separator is left dangling.
  const parts = [describeOrderQueuePayload(record), order, amount, items].filter(Boolean);
  // The word for the operation appears only when there is nothing more precise to say.
  return { title, detail: parts.join(' · ') || whatHappened(operation) };
}

function whatHappened(operation: string): string | null {
  if (operation === 'delete') return 'Removed';
  return operation === 'create' ? 'New' : 'Changed';
}

const currencyOf = (record: QueuePayload): string | null => {
  const currency = record.currency ?? record.currency_code;
  return typeof currency === 'string' ? currency : null;
};

/** Ids sometimes stand where a name should be. */
function firstHumanName(...candidates: unknown[]): string | null {
  for (const candidate of candidates) {
    const name = typeof candidate === 'string' ? candidate.trim() : '';
    // Besides sync ids, a run of eight or more hex digits counts as an id: "deadbeef" and
    // "12345678" are skipped, while "Ada" is kept.
    if (name && !isSyncUuid(name) && !/^[0-9a-f]{8,}$/i.test(name)) return name;
  }
  return null;
}

/** "Milk × 3" for each named line of a sale or order. */
function saleLines(items: unknown): string[] {
  return (Array.isArray(items) ? items : []).filter(isRecord).flatMap((item) => {
    const name = firstHumanName(item.product_name, item.name);
    // A line without a usable name is left out altogether, even if it has a quantity.
    if (!name) return [];
    const quantity = lineQuantity(item.quantity) ?? lineQuantity(item.selected_quantity);
    // Rounds to three decimals, so 0.30000000000000004 shows as 0.3. Without a readable quantity
    // the name stands alone.
    return [quantity === null ? name : `${name} × ${Math.round(quantity * 1000) / 1000}`];
  });
}

function lineQuantity(value: unknown): number | null {
  // Number('') and Number(null) are both 0, so blanks are sorted out first; otherwise a missing
  // quantity would show as "× 0".
  const isFilled = typeof value === 'number' || (typeof value === 'string' && value.trim() !== '');
  return isFilled && Number.isFinite(Number(value)) ? Number(value) : null;
}
