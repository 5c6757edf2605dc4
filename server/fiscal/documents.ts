import { isTakenBack, readFiscalEvent } from '../../src/lib/fiscal/event';
import { synthesizeSimulatorEvatFields } from '../../src/lib/fiscal/simulator';
import { stableUuidFromSeed } from '../../src/lib/ids/stable-ids';
import { isCustomerPaymentRecord } from '../../src/lib/sales/transaction-metadata';
import { isVoidStatus } from '../../src/lib/sales/void-rules';
import type { Row } from '../data/rows';
import type { Store, Writer } from '../data/store';
import { asInput } from '../http/input';

// What is sent to the revenue authority: one event for each sale, refund and credit note.

/** A stamp that comes later than this finds the customer gone, with a slip that says "pending". */
const AT_THE_COUNTER_MS = 2 * 60_000;

type DocumentFacts = Row & { id: string; store_id: string; doc_type: 'sale' | 'refund' | 'credit_note' };

export const isInFlight = ({ status }: Row) => status === 'queued' || status === 'sent';

export const documentsOfSale = (store: Store, storeId: string, saleId: unknown): Row[] =>
  store.ofOutlet('fiscal_events', storeId).filter((event) => event.sale_id === saleId);

/** The last one: each edit of an order that changes what it costs takes back the invoice before it. */
export function invoiceOf(store: Store, saleId: unknown): Row | undefined {
  let invoice = store.get('fiscal_events', documentId('sale', saleId));
  for (let next = invoice; next; next = store.get('fiscal_events', documentId('sale', next.id))) invoice = next;
  return invoice;
}

export const documentId = (kind: string, id: unknown) => stableUuidFromSeed(`fiscal:${kind}:${id}`);

/** What refunds and credit notes have left of an invoice. */
export function centsLeftOf(store: Store, invoice: Row): number {
  return documentsOfSale(store, String(invoice.store_id), invoice.sale_id).reduce(
    (left, { doc_type, amount_cents }) => left + Number(amount_cents) * (doc_type === 'sale' ? 1 : -1),
    0,
  );
}

export function queueDocument(write: Writer, store: Store, facts: DocumentFacts): Row {
  const queued = write.put('fiscal_events', {
    ...readFiscalEvent({ mode: store.get('fiscal_credentials', facts.store_id)?.mode }),
    // Of the document itself: a sale that comes again, as the server was put back from a copy, keeps its invoice.
    invoice_number: `INV-${facts.id.replaceAll('-', '').slice(0, 12).toUpperCase()}`,
    ...facts,
  });
  const isWhole = facts.doc_type === 'refund' && !facts.return_id;
  const refunded = isWhole ? invoiceOf(store, facts.sale_id) : undefined;
  if (refunded?.reprint_needed) write.put('fiscal_events', { id: refunded.id, reprint_needed: false });
  return queued;
}

const wasTakenBack = (store: Store, invoice: Row): boolean =>
  isTakenBack(
    readFiscalEvent(invoice),
    store.having('fiscal_events', 'sale_id', String(invoice.sale_id)).map(readFiscalEvent),
  );

/** The facts that a refund or a credit note takes over from its invoice. */
export const against = (invoice: Row) => ({
  store_id: String(invoice.store_id),
  sale_id: invoice.sale_id,
  original_invoice_number: invoice.invoice_number,
  channel: invoice.channel,
});

/** The next document that a written sale, return or void calls for, unless it has them all. */
export function documentFor(store: Store, record: Row): DocumentFacts | undefined {
  const storeId = String(record.store_id);
  if (!store.get('fiscal_credentials', storeId)?.enabled || isCustomerPaymentRecord(record)) return undefined;
  const facts = factsOf(store, record, storeId);
  if (!facts || store.get('fiscal_events', facts.id)) return undefined;
  const { taken_at = null } = store.get('transactions', String(record.id)) ?? {};
  return facts.doc_type === 'sale' ? { ...facts, taken_at } : facts;
}

function factsOf(store: Store, record: Row, store_id: string): DocumentFacts | undefined {
  const { type, originalTransactionId } = asInput(record.metadata);
  const amount_cents = Math.abs(Number(record.total_cents ?? 0));
  const isVoid = isVoidStatus(record.payment_status);
  const isNew = record.version === 1 && !isVoid;
  // An order that was handed over, though another till had called it off, stands again: its refund needs a new invoice.
  const undone = isNew || isVoid ? undefined : store.get('fiscal_events', documentId('refund', record.id));
  if (type !== 'return' && (isNew || undone)) {
    const lines = store.ofOutlet('transaction_items', store_id).filter((line) => line.transaction_id === record.id);
    const { channel } = store.get('sales', String(record.id)) ?? {};
    const sale = { sale_id: record.id, sold_at: record.created_at, line_item_count: lines.length, channel };
    const id = documentId('sale', undone ? `${record.id}:again` : record.id);
    return { id, doc_type: 'sale', store_id, amount_cents: Number(undone?.amount_cents ?? amount_cents), ...sale };
  }
  const invoice = invoiceOf(store, type === 'return' ? (originalTransactionId ?? record.payment_ref) : record.id);
  if (invoice?.store_id !== store_id) return undefined;
  if (type !== 'return' && !isVoid) return correctionOf(store, record, invoice);
  if (type === 'return' && !isNew) return undefined;
  const left = centsLeftOf(store, invoice);
  const refund = isVoid ? { amount_cents: left } : { amount_cents: Math.min(amount_cents, left), return_id: record.id };
  return { id: documentId('refund', record.id), doc_type: 'refund', ...against(invoice), ...refund };
}

/** An order that was edited costs something else than its invoice says: that is refunded first, and then there is another. */
function correctionOf(store: Store, record: Row, invoice: Row): DocumentFacts | undefined {
  const amount_cents = Number(record.total_cents ?? 0);
  if (amount_cents === invoice.amount_cents) return undefined;
  const refund = documentId('refund', invoice.id);
  if (!store.get('fiscal_events', refund))
    return { id: refund, doc_type: 'refund', ...against(invoice), amount_cents: centsLeftOf(store, invoice) };
  const { store_id, sale_id, sold_at, line_item_count, channel } = invoice;
  const facts = { store_id: String(store_id), sale_id, sold_at, line_item_count, channel };
  return { id: documentId('sale', invoice.id), doc_type: 'sale', ...facts, amount_cents };
}

export function stampDocument(write: Writer, store: Store, event: Row): Row {
  const stampedAt = typeof event.taken_at === 'string' ? event.taken_at : store.now().toISOString();
  const { line_item_count: _count, ...stamp } = synthesizeSimulatorEvatFields(String(event.id), { stampedAt });
  const isLate =
    event.last_error !== null || Date.parse(stampedAt) - Date.parse(String(event.sold_at)) > AT_THE_COUNTER_MS;
  const lastStamp = { last_stamped_at: stamp.stamped_at, last_stamped_mode: event.mode };
  write.derive('fiscal_credentials', { store_id: event.store_id, ...lastStamp });
  const reprint_needed = event.doc_type === 'sale' && isLate && !wasTakenBack(store, event);
  const outcome = { status: 'stamped', last_error: null, reprint_needed };
  return write.put('fiscal_events', { id: event.id, ...stamp, ...outcome });
}
