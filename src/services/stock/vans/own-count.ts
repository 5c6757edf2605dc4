/*
 * Lets a rep count their own van with or without a connection, and keeps the device's record of
 * that count in step with the server. The expected figures come from the server, corrected by what
 * is still unsent, or else from local stock. A finished count goes into the local settlement
 * tables and the outbox in one local write. Later answers from the server update the same
 * van_settlements row, found by the count's id. While a count is still being sent, what a refresh
 * fetched doesn't overwrite it.
 */
import { type LocalDb, type ReadDb, withLocalDb } from '@/db';
import { sqlOutboxStillSending } from '@/db/outbox-sql';
import type { StoreSettingsRow } from '@/db/schema/rows';
import { readPendingStockDeltas, sumPendingStockDeltaFor } from '@/db/stock';
import { saysNothing } from '@/lib/api/api-error';
import { isSlowServer, serverOrDevice } from '@/lib/async/server-or-device';
import { nowIso } from '@/lib/dates/time';
import { renderCountIsDue } from '@/lib/field/duty-day';
import {
  type FieldHomeVanCount,
  type OwnVanCount,
  pickFieldHomeCount,
  type VanCountRow,
  vanCountPushPayload,
} from '@/lib/field/van-counts';
import { roundBaseQuantity } from '@/lib/quantities';
import { filledText, type ServerRow } from '@/lib/values/server-row';
import { ApiError, apiClient } from '@/services/api';
import { type LocalWrite, writeLocally } from '@/services/local-write';
import { getLocalAgentBagLocation, listLocalBagStockByLocationId } from '../agent-bag-service';
import { vanPath } from './field-stock';
import type { ExpectedLine } from './settlements';

export interface OwnVanPreview {
  locationId: string;
  vanName: string | null;
  lines: ExpectedLine[];
  /** Null when the server can't say: it wasn't reached, or sales from the van are still on this device. */
  cashExpectedCents: number | null;
}

/** The signed-in rep's van, and what should be on it. Without a connection that is what this device knows. */
export const previewOwnVanCount = (storeId: string, userId: string): Promise<OwnVanPreview> =>
  serverOrDevice(askForPreview(storeId), async (failure) =>
    isOutOfReach(failure) || isSlowServer(failure) ? previewFromHere(storeId, userId) : null,
  );

/**
 * The server doesn't know of stock changes still waiting on this device, so their sum is added to
 * its figures. If it expects 12 and a sale of 2 is unsent, the delta is -2 and the line says 10.
 */
async function askForPreview(storeId: string): Promise<OwnVanPreview> {
  const answer = await apiClient.get<{
    location_id: string;
    van_name: string | null;
    lines: ExpectedLine[];
    cash_expected_cents: number;
  }>(vanPath(storeId, 'mine', 'preview'));
  const { location_id: locationId, van_name: vanName, cash_expected_cents: cash } = answer;
  const unsent = await withLocalDb((db) => readPendingStockDeltas(db, storeId));
  // One unsent change at this van is enough to make the server's cash figure unreliable, so null
  // is returned in its place. Unsent changes at other locations don't matter.
  const isOfVan = unsent.some((change) => change.locationId === locationId);
  const lines = answer.lines.map(({ product_id, expected }) => {
    const { delta } = sumPendingStockDeltaFor(unsent, { productId: product_id, locationId });
    return { product_id, expected: roundBaseQuantity(expected + delta) };
  });
  return { locationId, vanName, lines, cashExpectedCents: isOfVan ? null : cash };
}

/**
 * An ApiError without a status counts as 0 here, so by itself it is not out of reach. A refusal
 * such as 403 isn't either, and the local preview doesn't stand in for it.
 */
const isOutOfReach = (error: unknown) =>
  saysNothing(error) || (error instanceof ApiError && (error.statusCode ?? 0) >= 500);

async function previewFromHere(storeId: string, userId: string): Promise<OwnVanPreview> {
  const van = await getLocalAgentBagLocation(storeId, userId);
  if (!van) throw new Error('You have no Van Inventory at this outlet.');
  const stock = await listLocalBagStockByLocationId(storeId, van.id);
  // Products at zero are left out, but negative stock stays, since it is a difference the count
  // has to show.
  const lines = stock
    .filter((line) => line.quantity_base !== 0)
    .map((line) => ({ product_id: line.product_id, expected: line.quantity_base }));
  return { locationId: van.id, vanName: van.name, lines, cashExpectedCents: null };
}

/** Saves the rep's count here and queues it; gives its id. Offline it waits for the network. */
export async function queueOwnVanCount(count: OwnVanCount): Promise<{ id: string }> {
  const change = { reason: 'van_settlement_queued', tables: ['van_settlements', 'van_settlement_lines'] };
  await writeLocally(change, (write) => writeOwnVanCount(write, count));
  return { id: count.id };
}

/**
 * The order matters. Writing comes first because it validates and throws before the queue is
 * touched. Compacting comes before the new entry is queued, as it deletes waiting entries of this
 * same count and could take the new one with them.
 */
async function writeOwnVanCount({ db, enqueue }: LocalWrite, count: OwnVanCount): Promise<void> {
  await writeQueuedVanCount(db, count);
  await compactPendingVanCount(db, count.id);
  await enqueue({
    entityType: 'van_settlements',
    entityId: count.id,
    operation: 'create',
    payload: vanCountPushPayload(count),
  });
}

/**
 * Saves a count under its own id, so counting again with the same id revises the row instead of
 * adding a second. The row goes back to draft and loses its return reason, which is how a count
 * that was sent back is reopened.
 */
export async function writeQueuedVanCount(db: LocalDb, count: OwnVanCount): Promise<void> {
  const { id, storeId, locationId, repUserId, cutoff, cashCountedCents: cash, lines } = count;
  if (!id) throw new Error('This count needs a stable id.');
  if (!storeId || !locationId || !repUserId) throw new Error('Choose the van you are counting.');
  // Zero is a valid amount. NaN, infinite and negative amounts are refused before anything is
  // written.
  if (!Number.isFinite(cash) || cash < 0) throw new Error('Enter the cash you counted.');
  const known = await db.getFirstAsync<{ status: string | null }>('SELECT status FROM van_settlements WHERE id = ?', [
    id,
  ]);
  // A closed count must keep its figures; without this check the upsert below would turn it into a
  // draft again.
  if (known?.status === 'confirmed' || known?.status === 'superseded') throw new Error('That count is already closed.');

  const now = nowIso();
  // The cutoff fills both ends of the period and count_cutoff on insert. On a recount period_start
  // and created_at keep their first values, while the end and the cutoff move. Cash is rounded to
  // whole cents, so 1050.4 is stored as 1050.
  await db.runAsync(
    `INSERT INTO van_settlements (id, store_id, location_id, rep_user_id, period_start, period_end, count_cutoff, mode,
       status, cash_counted_cents, created_at, updated_at) VALUES (?1, ?2, ?3, ?4, ?5, ?5, ?5, 'keep', 'draft', ?6, ?7, ?7)
     ON CONFLICT(id) DO UPDATE SET location_id = ?3, rep_user_id = ?4, period_end = ?5, count_cutoff = ?5,
       status = 'draft', cash_counted_cents = ?6, return_reason = NULL, returned_at = NULL, updated_at = ?7`,
    [id, storeId, locationId, repUserId, cutoff, Math.round(cash), now],
  );
  // The old lines go first: a product that is missing from the recount would otherwise keep its
  // earlier figures.
  await db.runAsync('DELETE FROM van_settlement_lines WHERE settlement_id = ?', [id]);
  const expected = new Map(lines.map((line) => [line.productId, line.expected]));
  // The counted products decide which rows exist. One that wasn't expected is measured against 0,
  // and one that was expected but has no counted entry gets no row. Expected 10 and counted 8
  // gives a variance of -2.
  const rows = Object.entries(count.countedByProduct).map(([productId, counted]) => {
    const should = expected.get(productId) ?? 0;
    return [productId, should, counted, roundBaseQuantity(counted - should)];
  });
  // All rows travel as one JSON parameter, and json_each turns each inner array into a row, read
  // by position: product, expected, counted, variance. The line id joins count and product, so it
  // is the same again after a recount.
  await db.runAsync(
    `INSERT INTO van_settlement_lines (id, settlement_id, store_id, product_id, expected, counted, variance, updated_at)
     SELECT ?1 || ':' || (value ->> 0), ?1, ?2, value ->> 0, value ->> 1, value ->> 2, value ->> 3, ?3 FROM json_each(?4)`,
    [id, storeId, now, JSON.stringify(rows)],
  );
}

/** Only the newest figures of a count are sent. One that is under way already arrives before them. */
async function compactPendingVanCount(db: LocalDb, countId: string): Promise<void> {
  // Entries in other states are left alone, since one of them may already be on its way.
  await db.runAsync(
    `DELETE FROM sync_queue WHERE entity_type = 'van_settlements' AND entity_id = ? AND sync_status IN ('pending', 'failed')`,
    [countId],
  );
}

/** Which of the rep's counts their home tells of, as far as this device knows. */
export const readFieldHomeVanCount = (storeId: string, repUserId: string): Promise<FieldHomeVanCount> =>
  withLocalDb(async (db) => {
    const rows = await db.getAllAsync<VanCountRow>(
      `SELECT id, status, return_reason, count_cutoff, location_id, updated_at FROM van_settlements
       WHERE store_id = ? AND rep_user_id = ? AND mode = 'keep' AND deleted_at IS NULL ORDER BY updated_at DESC`,
      [storeId, repUserId],
    );
    // The rows are passed newest first, together with the ids still being sent, because the stored
    // status alone doesn't show whether a count has left the device.
    return pickFieldHomeCount(rows, await readSendingCounts(db));
  });

/** The same, and whether there is a van to count, and another count is due. */
export async function readRenderAccount(
  storeId: string,
  repUserId: string,
): Promise<FieldHomeVanCount & { hasVan: boolean; isDue: boolean }> {
  const { phase, row } = await readFieldHomeVanCount(storeId, repUserId);
  const hasVan = (await getLocalAgentBagLocation(storeId, repUserId)) !== null;
  // Settings that can't be read become undefined, and then no count is called due. An outlet
  // without a settings row gives null instead, and the due check still runs, without weekday or
  // timezone.
  const settings = await withLocalDb((db) =>
    db.getFirstAsync<Pick<StoreSettingsRow, 'van_render_weekday' | 'timezone'>>(
      'SELECT van_render_weekday, timezone FROM store_settings WHERE store_id = ?',
      [storeId],
    ),
  ).catch(() => undefined);
  const isDue =
    hasVan &&
    settings !== undefined &&
    renderCountIsDue({
      phase,
      now: new Date(),
      weekday: settings?.van_render_weekday,
      timezone: settings?.timezone,
      confirmedCutoff: phase === 'confirmed' ? row?.count_cutoff : null,
    });
  return { phase, row, hasVan, isDue };
}

async function readSendingCounts(db: ReadDb): Promise<Set<string>> {
  const rows = await db.getAllAsync<{ entity_id: string }>(
    `SELECT entity_id FROM sync_queue WHERE entity_type = 'van_settlements' AND ${sqlOutboxStillSending()}`,
  );
  return new Set(rows.map((row) => row.entity_id));
}

export interface ServerVanCount {
  id: string;
  locationId: string;
  status: string;
  countCutoff: string | null;
  returnReason: string | null;
}

export async function fetchOwnVanCount(storeId: string): Promise<{ count: ServerVanCount | null }> {
  const quietly = { suppressPermissionDenied: true };
  const { count } = await apiClient.get<{ count: ServerRow | null }>(
    vanPath(storeId, 'mine', 'count'),
    undefined,
    quietly,
  );
  if (!count) return { count: null };
  return {
    count: {
      id: String(count.id),
      locationId: String(count.location_id),
      status: String(count.status),
      countCutoff: filledText(count.count_cutoff),
      returnReason: filledText(count.return_reason),
    },
  };
}

/** Asks what became of the rep's latest count. Without an answer, this device goes by what it has. */
export async function refreshOwnVanCount(storeId: string, repUserId: string): Promise<void> {
  // A failed request is treated like an answer without a count, so local rows stay as they are.
  const { count } = await fetchOwnVanCount(storeId).catch(() => ({ count: null }));
  if (!count) return;
  const { id, locationId, status, countCutoff, returnReason } = count;
  const isNews = await withLocalDb(async (db) => {
    // `IS` is used because return_reason may be null, and `=` would never match null with null.
    // When the server gives no cutoff, the row's own is compared with itself, so a missing one
    // isn't taken for news.
    const known = await db.getFirstAsync(
      'SELECT 1 FROM van_settlements WHERE id = ? AND status = ? AND return_reason IS ? AND count_cutoff IS COALESCE(?, count_cutoff)',
      [id, status, returnReason, countCutoff],
    );
    return !known && !(await readSendingCounts(db)).has(id);
  });
  // Screens read again at every announced change: what is known already is no change.
  if (!isNews) return;
  const change = { reason: 'van-count-fetched', tables: ['van_settlements'], assertPolicy: false };
  await writeLocally(change, async ({ db }) => {
    // Checked again inside the write, because the rep may have queued a recount since the first
    // check. Without this, the server's older status would overwrite the new draft.
    if ((await readSendingCounts(db)).has(id)) return;
    // A count unknown here is inserted without cash or lines, as the answer mapped above carries
    // neither. For a known one those stay untouched, and a null cutoff keeps the stored one.
    await db.runAsync(
      `INSERT INTO van_settlements (id, store_id, location_id, rep_user_id, period_start, period_end, count_cutoff, mode,
         status, return_reason, updated_at) VALUES (?1, ?2, ?3, ?4, COALESCE(?5, ?8), ?5, ?5, 'keep', ?6, ?7, ?8)
       ON CONFLICT(id) DO UPDATE SET status = ?6, location_id = ?3, return_reason = ?7, updated_at = ?8,
         count_cutoff = COALESCE(?5, count_cutoff)`,
      [id, storeId, locationId, repUserId, countCutoff, status, returnReason, nowIso()],
    );
  });
}

/** Takes up what the server made of a count that was just sent. */
export async function adoptPushedVanSettlement(serverRow: ServerRow | undefined): Promise<void> {
  const id = filledText(serverRow?.id);
  if (!serverRow || !id) return;
  const text = (column: string) => filledText(serverRow[column]);
  const change = { reason: 'van-count-sent', tables: ['van_settlements'], assertPolicy: false };
  // This updates and never inserts, so an id unknown here changes nothing. A missing status,
  // cutoff or confirmation time keeps the stored value, but missing return and supersede fields
  // are cleared, so an old return reason doesn't linger. The columns in the list must stay in the
  // order of parameters ?2 to ?8.
  await writeLocally(change, ({ db }) =>
    db.runAsync(
      `UPDATE van_settlements SET status = COALESCE(?2, status), count_cutoff = COALESCE(?3, count_cutoff),
         confirmed_at = COALESCE(?4, confirmed_at), return_reason = ?5, returned_at = ?6, superseded_at = ?7,
         superseded_by = ?8, updated_at = ?9 WHERE id = ?1`,
      [
        id,
        ...[
          'status',
          'count_cutoff',
          'confirmed_at',
          'return_reason',
          'returned_at',
          'superseded_at',
          'superseded_by',
        ].map(text),
        nowIso(),
      ],
    ),
  );
}
