/*
 * Settles how much of each line an order gets, either at the server or on this device, and writes
 * the outcome to the local tables. commitShortPick chooses the way; decideOnServer falls back to
 * decideHere when a till order gets no answer. Both ways end in applyLocalShortPickDecision, so
 * the columns, a cancellation and the customer's credit come out alike. A decision is made once: a
 * second attempt is refused, and a colleague's earlier one is copied instead.
 */
import { type ReadDb, withLocalDb } from '@/db';
import { withinServerWait } from '@/lib/async/server-or-device';
import { nowIso } from '@/lib/dates/time';
import { stableUuidFromSeed } from '@/lib/ids/stable-ids';
import {
  ALREADY_DECIDED_MESSAGE,
  CONNECT_TO_SHORT_PICK_MESSAGE,
  cancelsOrder,
  decisionColumnsOf,
  NOTHING_SHIPS_REASON,
  quoteShortPick,
  SHORT_PICK_DECIDED,
  type ShortPickQuote,
  type SupplyLine,
  shortSupplyColumnsOf,
} from '@/lib/orders/short-pick';
import { ORDER_CANCELLED_MESSAGE, standingOf } from '@/lib/orders/stage-change';
import { messageOr } from '@/lib/values/error-message';
import { isRecord } from '@/lib/values/guards';
import { assertCanMutateOffline } from '@/services/access/offline-policy';
import { ApiError, apiClient } from '@/services/api';
import { type LocalWrite, requestSync, writeLocally } from '@/services/local-write';
import { applyShortSupply } from '@/services/sales/collect/short-supply';
import { markCancelled } from '@/services/sales/undo/cancel-order';
import { inWholePieces } from '@/services/sales/whole-pieces';
import { getSaleSyncState } from './batches';
import { isServerRefusal, readOrderRecords } from './stages';

// Records once how much of each line an order gets. Totals and stock stay: money and packing read what is written here.

interface Supply {
  saleId: string;
  storeId: string;
  lines: readonly SupplyLine[];
}

/**
 * Each table with its column that points to the order.
 */
const LINE_TABLES = { sale_items: 'sale_id', order_items: 'order_id', transaction_items: 'transaction_id' };

const pathOf = (saleId: string) => `/orders/${saleId}/fulfillment-adjustments`;

const changeOf = (saleId: string) => ({
  reason: 'short-pick',
  tables: ['sales', 'sale_items', 'orders', 'order_items'],
  label: `shortPick:${saleId}`,
});

/** The same decision has the same key, however often and by whichever way it is sent. */
const keyOf = ({ saleId, lines }: Supply) => stableUuidFromSeed(`vesk:short-pick:${saleId}:${JSON.stringify(lines)}`);

/**
 * Checks only that there are lines, which is what copying a decision goes through.
 */
const isQuote = (value: unknown): value is ShortPickQuote => isRecord(value) && Array.isArray(value.lines);

/** The decision that holds is then on this device. */
export const isAlreadyDecided = (error: unknown): boolean => SHORT_PICK_DECIDED.test(messageOr(error, ''));

export async function commitShortPick({
  marketplace,
  online,
  ...asked
}: Supply & { marketplace: boolean; online: boolean }): Promise<{ quote: ShortPickQuote }> {
  const { saleId, storeId } = asked;
  // A marketplace order is decided only by the server, so without a connection it stops before
  // anything is written.
  if (marketplace && !online) throw new Error(CONNECT_TO_SHORT_PICK_MESSAGE);
  // Comes before either way is taken, because the key is made from these lines: the server and the
  // queue must get the same ones, in the same order.
  const supply = { ...asked, lines: await withLocalDb((db) => inWholePieces(db, saleId, asked.lines)) };
  // The server can't decide an order that hasn't reached it.
  const isForServer = marketplace || (online && (await getSaleSyncState(storeId, [saleId])) !== 'all_unsynced');
  return { quote: await (isForServer ? decideOnServer(supply, marketplace) : decideHere(supply)) };
}

/**
 * Asks the server what a decision would lead to. Nothing is written here, and no key is sent.
 */
export async function previewShortPick({ saleId, storeId, lines }: Supply): Promise<ShortPickQuote> {
  const body = { store_id: storeId, lines };
  return (await apiClient.post<{ quote: ShortPickQuote }>(`${pathOf(saleId)}/preview`, body)).quote;
}

function decideHere(supply: Supply): Promise<ShortPickQuote> {
  const { saleId, storeId, lines } = supply;
  return writeLocally(changeOf(saleId), async (write) => {
    // The quote comes first, since it throws for a sale that is unknown, cancelled or already
    // decided. Nothing is queued then.
    const quote = await quoteLocalShortPick(write.db, supply);
    const ids = { store_id: storeId, order_id: saleId, sale_id: saleId };
    await write.enqueue({
      entityType: 'fulfillment_adjustments',
      entityId: saleId,
      operation: 'create',
      payload: { type: 'fulfillment_adjustment', ...ids, lines, idempotency_key: keyOf(supply) },
    });
    // Marks the sale as having changes that the server hasn't got yet.
    await write.db.runAsync('UPDATE sales SET synced = 0 WHERE id = ?', [saleId]);
    return applyLocalShortPickDecision(write, saleId, quote);
  });
}

async function quoteLocalShortPick(db: ReadDb, { saleId, storeId, lines }: Supply): Promise<ShortPickQuote> {
  const records = await readOrderRecords(db, saleId);
  // A sale of another store is treated as one that doesn't exist.
  if (!records.sale || records.storeId !== storeId) throw new Error('Sale not found');
  if (standingOf(records) === 'cancelled') throw new Error(ORDER_CANCELLED_MESSAGE);
  const items = await db.getAllAsync<Record<string, unknown>>(
    "SELECT * FROM sale_items WHERE sale_id = ? AND COALESCE(deleted_at, '') = '' ORDER BY rowid",
    [saleId],
  );
  // Null means undecided. A recorded 0 is a decision too, so one such line is enough to refuse.
  if (items.some((item) => item.fulfilled_selected_quantity !== null)) throw new Error(ALREADY_DECIDED_MESSAGE);
  const outlet = await db.getFirstAsync<{ currency_code: string | null }>(
    'SELECT currency_code FROM stores WHERE id = ?',
    [storeId],
  );
  return quoteShortPick({ ...records.sale }, items, lines, outlet?.currency_code);
}

/** A till order that gets no answer is decided here, under the same key: the server then has it once. */
async function decideOnServer(supply: Supply, marketplace: boolean): Promise<ShortPickQuote> {
  const { saleId, storeId, lines } = supply;
  await assertCanMutateOffline();
  const body = { store_id: storeId, lines, idempotency_key: keyOf(supply) };
  const asked = apiClient.post<{ quote: ShortPickQuote }>(pathOf(saleId), body);
  // For a marketplace order each error goes to adoptEarlierDecision, which always throws. Null is
  // thus left for a till order that the server didn't refuse, and only that one is decided here.
  const answer = await (marketplace ? asked : withinServerWait(asked)).catch((error) =>
    marketplace || isServerRefusal(error) ? adoptEarlierDecision(saleId, error) : null,
  );
  if (!answer) return decideHere(supply);
  const { quote } = answer;
  if (!quote.ok) throw new Error(quote.message || 'Could not save short-pick.');
  return copyDecision(saleId, quote);
}

/** Without the colleague's quantities, packing would take the whole order out of stock. */
async function adoptEarlierDecision(saleId: string, error: unknown): Promise<never> {
  // Any other refusal has no decision to copy and goes on as it is.
  if (!isAlreadyDecided(error)) throw error;
  const quote = error instanceof ApiError ? error.payload?.quote : null;
  // The refusal came without usable lines, so the decision has to arrive by sync before anyone
  // goes on.
  if (!isQuote(quote)) {
    requestSync();
    throw new Error('Another device has recorded what this order gets. Try again once this one has synced.');
  }
  await copyDecision(saleId, quote);
  // Thrown even after the copy: the caller must learn that the quantities it asked for were not
  // the ones taken.
  throw error;
}

async function copyDecision(saleId: string, quote: ShortPickQuote): Promise<ShortPickQuote> {
  // The server has already decided, so a local rule may no longer stop the copy.
  const applied = await writeLocally({ ...changeOf(saleId), assertPolicy: false }, (write) =>
    applyLocalShortPickDecision(write, saleId, quote),
  );
  requestSync();
  return applied;
}

async function applyLocalShortPickDecision(
  write: LocalWrite,
  saleId: string,
  quote: ShortPickQuote,
): Promise<ShortPickQuote> {
  const at = nowIso();
  const update = (table: string, columns: Record<string, string | number | null>, key: Record<string, string>) => {
    // Makes the "name = ?" parts of SET and WHERE. The values below must keep that order: columns,
    // time, key. With { a: 1 } and { id: 'x' } they are 1, at, 'x'.
    const [set, where] = [columns, key].map((record) => Object.keys(record).map((name) => `${name} = ?`));
    return {
      sql: `UPDATE ${table} SET ${set?.join(', ')}, updated_at = ? WHERE ${where?.join(' AND ')}`,
      params: [...Object.values(columns), at, ...Object.values(key)],
    };
  };
  // Two lines make 3 × 2 + 2 = 8 updates. One that meets no row changes nothing, so it needn't be
  // known which tables hold the order. The parent column keeps a line of another order out of
  // reach.
  await write.db.runManyAsync([
    ...Object.entries(LINE_TABLES).flatMap(([table, parent]) =>
      quote.lines.map((line) => update(table, decisionColumnsOf(line), { id: line.itemId, [parent]: saleId })),
    ),
    ...['sales', 'orders'].map((table) => update(table, shortSupplyColumnsOf(quote), { id: saleId })),
  ]);
  if (cancelsOrder(quote)) await markCancelled(write, saleId, { at, reason: NOTHING_SHIPS_REASON, record: {} });
  // Gets only the sale's id, not the quote, so the columns above must be written before it.
  const creditedCents = await applyShortSupply(write, saleId);
  // Told to refund what has just gone to the customer's account, the packer would give it twice.
  return creditedCents > 0 ? { ...quote, refundCents: 0 } : quote;
}
