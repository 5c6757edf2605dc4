import { normalizeId } from '@/lib/ids/normalize-id';
import { isStoreCreditAppliedDebit } from '@/lib/sales/sale-charge';
import { compareText } from '@/lib/text/compare-text';
import { LAST_RANK, outboxKind } from '../outbox/kinds';
import { type OutboxEntry, queueRecordId } from '../outbox/outbox-row';
import { parseQueuePayload } from '../outbox/queue-payload';

/**
 * What one request may hold: a village's line brings five kilobytes a second, and may be gone again after a minute. A
 * single row may be larger: it then goes alone.
 */
export const PUSH_CHUNK_MAX_ROWS = 50;
export const PUSH_CHUNK_MAX_BYTES = 64 * 1024;

const MIN_ROW_BYTES = 256;
const REQUEST_OVERHEAD_BYTES = 64;

/** A till writes a sale with all that belongs to it within one millisecond: then what others refer to goes first. */
const parentRank = ({ entity_type, operation }: OutboxEntry): number => {
  // The server measures a changed discount against the price that was saved with it.
  if (entity_type === 'products' && operation === 'update') return LAST_RANK + 1;
  return outboxKind(entity_type)?.rank ?? LAST_RANK;
};

/** In the order of writing, with each sale's charge right behind the sale. */
export function sortPushQueue(rows: readonly OutboxEntry[]): OutboxEntry[] {
  const inOrder = [...rows].sort(
    (a, b) =>
      compareText(a.created_at ?? '', b.created_at ?? '') || parentRank(a) - parentRank(b) || compareText(a.id, b.id),
  );
  const saleIds = new Set(inOrder.map(saleIdOfSale));
  const charges = new Map<string, OutboxEntry[]>();
  for (const row of inOrder) {
    const saleId = saleIdOfCharge(row);
    if (!saleId || !saleIds.has(saleId)) continue;
    const others = charges.get(saleId) ?? [];
    // Behind the debt of its own sale, store credit would look spent already.
    charges.set(
      saleId,
      isStoreCreditAppliedDebit(parseQueuePayload(row.payload)) ? [row, ...others] : [...others, row],
    );
  }
  const moved = new Set([...charges.values()].flat());
  return inOrder
    .filter((row) => !moved.has(row))
    .flatMap((row) => {
      const saleId = saleIdOfSale(row);
      const ofSale = saleId ? charges.get(saleId) : undefined;
      if (!saleId || !ofSale) return [row];
      // A later change of the same sale doesn't get them a second time.
      charges.delete(saleId);
      return [row, ...ofSale];
    });
}

function saleIdOfSale({ entity_type, entity_id }: OutboxEntry): string | null {
  return entity_type === 'transactions' ? normalizeId(queueRecordId(entity_type, entity_id)) : null;
}

/** What a sale puts on the customer's account is a debit that names the sale. */
function saleIdOfCharge({ entity_type, payload }: OutboxEntry): string | null {
  if (entity_type !== 'credit_transactions') return null;
  const entry = parseQueuePayload(payload);
  return entry?.type === 'debit' ? normalizeId(entry.transaction_id) : null;
}

/** Cuts the sorted rows into requests. */
export function chunkPushQueue(rows: readonly OutboxEntry[]): OutboxEntry[][] {
  const chunks: OutboxEntry[][] = [];
  let open: OutboxEntry[] = [];
  let size = REQUEST_OVERHEAD_BYTES;
  for (const row of rows) {
    const weight = rowBytes(row);
    const isFull = open.length >= PUSH_CHUNK_MAX_ROWS || size + weight > PUSH_CHUNK_MAX_BYTES;
    if (open.length > 0 && isFull) {
      const { closed, carry } = splitChunkPreservingSaleCharge(open, row) ?? { closed: open, carry: [] };
      if (closed.length > 0) chunks.push(closed);
      open = carry;
      size = carry.reduce((total, carried) => total + rowBytes(carried), REQUEST_OVERHEAD_BYTES);
    }
    open.push(row);
    size += weight;
  }
  if (open.length > 0) chunks.push(open);
  return chunks;
}

/**
 * The server sees a sale on account and its charge as one thing to allow or refuse, so they travel in one request. Null
 * when the next row is no charge of a sale in the request that closes.
 */
export function splitChunkPreservingSaleCharge(
  chunk: readonly OutboxEntry[],
  next: OutboxEntry,
): { closed: OutboxEntry[]; carry: OutboxEntry[] } | null {
  const saleId = saleIdOfCharge(next);
  const belongs = (row: OutboxEntry) => saleIdOfSale(row) === saleId || saleIdOfCharge(row) === saleId;
  if (!saleId || !chunk.some((row) => saleIdOfSale(row) === saleId)) return null;
  return { closed: chunk.filter((row) => !belongs(row)), carry: chunk.filter(belongs) };
}

const encoder = new TextEncoder();

/** Near enough: the payload is stored as the JSON that is sent. */
function rowBytes(row: OutboxEntry): number {
  const { id, entity_type, entity_id, operation, client_timestamp, retry_count } = row;
  const rest = JSON.stringify({ id, entity_type, entity_id, operation, client_timestamp, retry_count });
  return Math.max(MIN_ROW_BYTES, encoder.encode(rest + (row.payload ?? 'null')).length);
}
