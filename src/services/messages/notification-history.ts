import { getLocalDb, type LocalDb, type SqlRow } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { createSingleTimer } from '@/lib/async/single-timer';
import { nowIso } from '@/lib/dates/time';
import { readRecord } from '@/lib/values/server-row';
import { useAuthStore } from '@/stores/auth-store';

/** One line of what reached this device: a push notification, or an event of sync that support may want to see. */
export interface NotificationHistoryItem {
  id: string;
  /** "sync_debug" for events of sync. */
  type: string;
  title: string;
  body: string;
  data: Readonly<Record<string, unknown>>;
  /** What was last done with it: "received", "synced", "dismissed" or "tapped". */
  action: string;
  actionAt: string;
  receivedAt: string;
  storeId?: string;
  storeName?: string;
  /** Whom it came for. Others who sign in here don't see it; what names nobody is for all. */
  userId?: string;
}

export type NewHistoryItem = Pick<NotificationHistoryItem, 'type' | 'title'> &
  Partial<Pick<NotificationHistoryItem, 'body' | 'data' | 'storeId' | 'storeName' | 'userId'>>;

/** Of what people are told, and again of the events of sync. */
const KEEP_LIMIT = 50;
const KEEP_DAYS = 7;
const FLUSH_DELAY_MS = 2000;

// Events of sync come often and from hot paths: they wait here, and one transaction writes them all.
let pending: NotificationHistoryItem[] = [];
let inFlight: NotificationHistoryItem[] = [];
let flushing: Promise<void> | null = null;
let clearGeneration = 0;
const failedOnce = new WeakSet<NotificationHistoryItem>();
const flushTimer = createSingleTimer();
let isScheduled = false;

const FOR_VIEWER = '(user_id IS NULL OR user_id = ?)';
const viewer = () => useAuthStore.getState().user?.id ?? null;

export const notificationHistoryService = {
  /** Clears away what is too old. */
  async initialize(): Promise<void> {
    await withDbTransaction(cleanUp, 'notificationHistory:init');
  },

  async add(input: NewHistoryItem): Promise<NotificationHistoryItem> {
    const item = buildItem(input);
    await withDbTransaction((db) => writeItems(db, [item]), 'notificationHistory:add');
    return item;
  },

  /** Costs the caller nothing and never fails. */
  addDebugEvent(input: Omit<NewHistoryItem, 'type'>): NotificationHistoryItem {
    const item = buildItem({ ...input, type: 'sync_debug' });
    pending = [...pending, item].slice(-KEEP_LIMIT);
    scheduleFlush();
    return item;
  },

  flushPending,

  async updateAction(id: string, action: string): Promise<void> {
    const actionAt = nowIso();
    const buffered = [...inFlight, ...pending].find((item) => item.id === id);
    if (buffered) Object.assign(buffered, { action, actionAt });
    if (buffered && pending.includes(buffered)) return;
    await withDbTransaction(
      (db) =>
        db.runAsync('UPDATE notification_history SET action = ?, action_at = ? WHERE id = ?', [action, actionAt, id]),
      'notificationHistory:updateAction',
    );
  },

  /** The newest item that hasn't been tapped yet and came with exactly this, whomever it came for. */
  async findByData(data: NotificationHistoryItem['data']): Promise<NotificationHistoryItem | null> {
    const db = await getLocalDb();
    const row = await db.getFirstAsync<SqlRow>(
      "SELECT * FROM notification_history WHERE data = ? AND action <> 'tapped' ORDER BY received_at DESC LIMIT 1",
      [JSON.stringify(data)],
    );
    return row && readItem(row);
  },

  /** The newest items of all outlets. */
  async getAll(): Promise<NotificationHistoryItem[]> {
    const db = await getLocalDb();
    return mergeBuffered(
      await db.getAllAsync(`SELECT * FROM notification_history WHERE ${FOR_VIEWER} ORDER BY received_at DESC`, [
        viewer(),
      ]),
      () => true,
    );
  },

  async getByStore(storeId: string): Promise<NotificationHistoryItem[]> {
    const db = await getLocalDb();
    const rows = await db.getAllAsync(
      `SELECT * FROM notification_history WHERE store_id = ? AND ${FOR_VIEWER} ORDER BY received_at DESC`,
      [storeId, viewer()],
    );
    return mergeBuffered(rows, (item) => item.storeId === storeId);
  },

  async getCount(): Promise<number> {
    const db = await getLocalDb();
    const stored = await db.getFirstAsync<{ n: number }>('SELECT COUNT(*) AS n FROM notification_history');
    return (stored?.n ?? 0) + pending.length;
  },

  async clearAll(): Promise<void> {
    pending = [];
    clearGeneration += 1;
    await withDbTransaction(
      (db) => db.runAsync(`DELETE FROM notification_history WHERE ${FOR_VIEWER}`, [viewer()]),
      'notificationHistory:clearAll',
    );
    console.log('[NotificationHistory] Cleared all notifications');
  },

  async cleanup(): Promise<void> {
    await withDbTransaction(cleanUp, 'notificationHistory:cleanup');
  },
};

function buildItem({ type, title, body = '', data = {}, ...whose }: NewHistoryItem): NotificationHistoryItem {
  const now = nowIso();
  const id = `notif_${Date.now()}_${Math.random().toString(36).slice(2, 9)}`;
  return { id, type, title, body, data, action: 'received', actionAt: now, receivedAt: now, ...whose };
}

function scheduleFlush(): void {
  if (isScheduled || flushing) return;
  isScheduled = true;
  flushTimer.arm(FLUSH_DELAY_MS, () => void flushPending());
}

/** Writes what waits; while a write is under way, its end is awaited instead. */
function flushPending(): Promise<void> {
  flushing ??= writePending().finally(() => {
    flushing = null;
    if (pending.length > 0) scheduleFlush();
  });
  return flushing;
}

async function writePending(): Promise<void> {
  flushTimer.disarm();
  isScheduled = false;
  if (pending.length === 0) return;
  const generation = clearGeneration;
  [inFlight, pending] = [pending, []];
  try {
    await withDbTransaction((db) => writeItems(db, inFlight), 'notificationHistory:flush');
  } catch (error) {
    // What was cleared meanwhile must not come back.
    const held = generation === clearGeneration ? inFlight.filter((item) => !failedOnce.has(item)) : [];
    for (const item of held) failedOnce.add(item);
    pending = [...held, ...pending].slice(-KEEP_LIMIT);
    const counts = `${held.length} kept for retry, ${inFlight.length - held.length} dropped`;
    console.warn(`[NotificationHistory] Debug event write failed; ${counts}`, error);
  } finally {
    inFlight = [];
  }
}

async function writeItems(db: LocalDb, items: readonly NotificationHistoryItem[]): Promise<void> {
  await db.runRowsAsync(
    `INSERT INTO notification_history
       (id, type, title, body, data, action, action_at, received_at, store_id, store_name, user_id)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    items.map((item) => [
      item.id,
      item.type,
      item.title,
      item.body,
      JSON.stringify(item.data),
      item.action,
      item.actionAt,
      item.receivedAt,
      item.storeId || null,
      item.storeName || null,
      item.userId || null,
    ]),
  );
  await cleanUp(db);
}

async function cleanUp(db: LocalDb): Promise<void> {
  const oldest = new Date();
  oldest.setDate(oldest.getDate() - KEEP_DAYS);
  await db.runAsync('DELETE FROM notification_history WHERE received_at < ?', [oldest.toISOString()]);
  for (const kind of ["type = 'sync_debug'", "type <> 'sync_debug'"]) {
    await db.runAsync(
      `DELETE FROM notification_history WHERE ${kind} AND id NOT IN
        (SELECT id FROM notification_history WHERE ${kind} ORDER BY received_at DESC LIMIT ${KEEP_LIMIT})`,
    );
  }
}

/** What waits to be written, or is being written just now, is shown all the same. */
function mergeBuffered(
  rows: readonly SqlRow[],
  isWanted: (item: NotificationHistoryItem) => boolean,
): NotificationHistoryItem[] {
  const stored = rows.map(readItem);
  const ids = new Set(stored.map((item) => item.id));
  const buffered = [...inFlight, ...pending].filter((item) => isWanted(item) && !ids.has(item.id));
  const left = { sync: KEEP_LIMIT, people: KEEP_LIMIT };
  return [...stored, ...buffered.map((item) => ({ ...item }))]
    .sort((a, b) => (a.receivedAt < b.receivedAt ? 1 : Number(a.receivedAt > b.receivedAt) * -1))
    .filter(({ type }) => left[type === 'sync_debug' ? 'sync' : 'people']-- > 0);
}

function readItem(row: SqlRow): NotificationHistoryItem {
  const text = (column: string) => String(row[column] ?? '');
  return {
    id: text('id'),
    type: text('type'),
    title: text('title'),
    body: text('body'),
    data: readRecord(row.data) ?? {},
    action: text('action'),
    actionAt: text('action_at'),
    receivedAt: text('received_at'),
    storeId: text('store_id') || undefined,
    storeName: text('store_name') || undefined,
    userId: text('user_id') || undefined,
  };
}
