/*
 * Recorded exchanges are added to a day's row in memory, and a flush merges those rows into the
 * stored ones, trims old days and writes the result back. Reading flushes first and then adds
 * whatever memory still holds, so a failed write doesn't hide counts. Range summaries are built
 * from these rows, and the share text from such a summary. The pending rows, the timer and the
 * running flush are module state shared by all callers.
 */
import { calendarYmd } from '@/lib/dates/calendar-date';
import { isRecord } from '@/lib/values/guards';
import { subscribeToAppState } from '@/platform/app/app-state';
import { keyValueStore } from '@/platform/storage/key-value';

/**
 * Counts per local calendar day how many requests the app made and roughly how many bytes they carried. The counts
 * gather in memory and reach the device's store at most once a minute, never per request.
 */
const STORAGE_KEY = 'diagnostics:network_usage_v1';
/**
 * Runs from the first count that finds no timer set; later counts don't push it back.
 */
const FLUSH_DELAY_MS = 60_000;

/** Today and the 89 days before it. */
export const NETWORK_USAGE_RETENTION_DAYS = 90;

/**
 * The types and the adding loop follow this list, so a new counter goes here, and the compiler
 * then asks for it in emptyTotals.
 */
const COUNTERS = [
  'httpUploadBytes',
  'httpDownloadBytes',
  'httpRequestCount',
  'syncUploadBytes',
  'syncDownloadBytes',
  'syncRequestCount',
  'otherUploadBytes',
  'otherDownloadBytes',
  'otherRequestCount',
] as const;

export type NetworkUsageTotals = Record<(typeof COUNTERS)[number], number>;
export type NetworkUsageDayRow = { day: string } & NetworkUsageTotals;

export interface NetworkUsageSummary {
  fromDay: string;
  toDay: string;
  /** Newest first. */
  days: NetworkUsageDayRow[];
  totals: NetworkUsageTotals;
}

type Days = Record<string, NetworkUsageDayRow>;

/**
 * Counts not yet handed to a write. A flush swaps in a new object rather than emptying this one.
 */
let pending: Days = {};
let flushTimer: ReturnType<typeof setTimeout> | null = null;
let flushInFlight: Promise<void> | null = null;
let watchesAppState = false;

const emptyTotals = (): NetworkUsageTotals => ({
  httpUploadBytes: 0,
  httpDownloadBytes: 0,
  httpRequestCount: 0,
  syncUploadBytes: 0,
  syncDownloadBytes: 0,
  syncRequestCount: 0,
  otherUploadBytes: 0,
  otherDownloadBytes: 0,
  otherRequestCount: 0,
});

function addCounters(target: NetworkUsageTotals, added: Partial<NetworkUsageTotals>): void {
  // A counter that is missing or not a number in a stored row adds 0 instead of turning the sum
  // into NaN.
  for (const counter of COUNTERS) target[counter] += Number(added[counter]) || 0;
}

/**
 * Changes and returns the target. Rows new to it are built afresh, with the day taken from the
 * key, so the target shares no row object with what was added.
 */
function addDays(target: Days, added: Days): Days {
  for (const [day, row] of Object.entries(added)) {
    target[day] ??= { day, ...emptyTotals() };
    addCounters(target[day], row);
  }
  return target;
}

/** Days follow the device's clock and time zone, not the outlet's. */
export function dayKeyDaysAgo(days: number): string {
  const today = new Date();
  // Counts in calendar days, not in steps of 24 hours, so a clock change can't skip or repeat a
  // day. A day of the month below 1 rolls back: 10 March 2026 less 10 days is 28 February.
  return calendarYmd(new Date(today.getFullYear(), today.getMonth(), today.getDate() - days));
}

export function todayDayKey(): string {
  return dayKeyDaysAgo(0);
}

export function estimatePayloadBytes(text: string | null | undefined): number {
  return text?.length ?? 0;
}

export function categorizeEndpoint(endpoint: string): 'sync' | 'other' {
  // Cuts off the query, which may mention a sync path itself.
  const [path = ''] = endpoint.split('?', 1);
  return path.toLowerCase().includes('/sync') ? 'sync' : 'other';
}

const wholeBytes = (value: unknown) => (typeof value === 'number' && value > 0 ? Math.trunc(value) : 0);

export function recordHttpExchange(exchange: { endpoint: string; uploadBytes: number; downloadBytes: number }): void {
  if (!watchesAppState) {
    // Subscribes on the first recorded exchange and stays subscribed; the flag keeps later ones
    // from adding listeners.
    watchesAppState = true;
    subscribeToAppState((state) => {
      // Writes without waiting for the timer, which may not get to run once the app is in the
      // background.
      if (state !== 'active') void flushNetworkUsageStats();
    });
  }
  const day = todayDayKey();
  const up = wholeBytes(exchange.uploadBytes);
  const down = wholeBytes(exchange.downloadBytes);
  // An exchange counts both in the http counters and in those of its category, so http is the sum
  // of sync and other.
  const counts = { ...emptyTotals(), day, httpUploadBytes: up, httpDownloadBytes: down, httpRequestCount: 1 };
  const category = categorizeEndpoint(exchange.endpoint);
  counts[`${category}UploadBytes`] = up;
  counts[`${category}DownloadBytes`] = down;
  counts[`${category}RequestCount`] = 1;
  addDays(pending, { [day]: counts });
  scheduleFlush();
}

function scheduleFlush(): void {
  flushTimer ??= setTimeout(() => {
    // Cleared before the flush, so that a failed write or a new count can set the next timer.
    flushTimer = null;
    void flushNetworkUsageStats();
  }, FLUSH_DELAY_MS);
}

function cancelFlush(): void {
  if (flushTimer) clearTimeout(flushTimer);
  flushTimer = null;
}

/**
 * Callers during a write share its promise; counts recorded meanwhile wait for the next flush. A
 * failed write doesn't reject, which lets the timer and the app state listener ignore the result.
 */
export function flushNetworkUsageStats(): Promise<void> {
  flushInFlight ??= writePending().finally(() => {
    flushInFlight = null;
  });
  return flushInFlight;
}

async function writePending(): Promise<void> {
  if (Object.keys(pending).length === 0) return;
  const taken = pending;
  // Swapped before the first await, so counts that arrive during the write are neither lost nor
  // written twice.
  pending = {};
  try {
    const days = withinRetention(addDays(await readDays(), taken));
    await keyValueStore.setItem(STORAGE_KEY, JSON.stringify({ version: 1, days }));
  } catch (error) {
    // Puts the taken counts back together with those recorded meanwhile: 2 taken and 1 new on the
    // same day make 3.
    pending = addDays(taken, pending);
    scheduleFlush();
    console.warn('[networkUsage] Flush failed', error);
  }
}

async function readDays(): Promise<Days> {
  // Outside the try, so a failing store rejects and a flush doesn't overwrite days it couldn't
  // read. Text that doesn't parse or has another version reads as empty, and the next write
  // replaces it.
  const stored = await keyValueStore.getItem(STORAGE_KEY);
  if (!stored) return {};
  try {
    const store: unknown = JSON.parse(stored);
    if (!isRecord(store) || store.version !== 1 || !isRecord(store.days)) return {};
    const rows = Object.entries(store.days).filter((entry): entry is [string, NetworkUsageDayRow] =>
      isRecord(entry[1]),
    );
    return addDays({}, Object.fromEntries(rows));
  } catch {
    return {};
  }
}

function withinRetention(days: Days): Days {
  // One less than the retention because today counts too: on 7 June 2026 the oldest kept day is 10
  // March. Day keys are year first and zero-padded, so comparing them as strings follows the
  // calendar.
  const oldest = dayKeyDaysAgo(NETWORK_USAGE_RETENTION_DAYS - 1);
  return Object.fromEntries(Object.entries(days).filter(([day]) => day >= oldest));
}

/** Every kept day, the counts still in memory included, newest first. */
export async function getNetworkUsageRows(): Promise<NetworkUsageDayRow[]> {
  await flushNetworkUsageStats();
  const stored = await readDays().catch(() => ({}));
  const days = addDays(withinRetention(stored), pending);
  return Object.values(days).sort((a, b) => (a.day < b.day ? 1 : -1));
}

export async function getNetworkUsageForRange(firstDay: string, lastDay: string): Promise<NetworkUsageSummary> {
  // Accepts the bounds in either order; both days belong to the range.
  const [fromDay, toDay] = firstDay <= lastDay ? [firstDay, lastDay] : [lastDay, firstDay];
  const days = (await getNetworkUsageRows()).filter(({ day }) => day >= fromDay && day <= toDay);
  const totals = emptyTotals();
  for (const row of days) addCounters(totals, row);
  return { fromDay, toDay, days, totals };
}

export async function clearNetworkUsageStats(): Promise<void> {
  // A flush under way would write the old counts back after the removal.
  await flushInFlight;
  // After the wait, because a flush that failed has put its counts back and set a new timer.
  pending = {};
  cancelFlush();
  await keyValueStore.removeItem(STORAGE_KEY);
}

export interface NetworkUsageShareOptions {
  storeName?: string | null;
  environmentLines?: readonly string[];
  deviceId?: string | null;
  appVersion?: string | null;
}

export function formatNetworkUsageShareText(
  { fromDay, toDay, days, totals }: NetworkUsageSummary,
  { storeName, environmentLines = [], deviceId, appVersion }: NetworkUsageShareOptions = {},
): string {
  // Used when there are no environment lines, which otherwise take the place of both. Empty values
  // leave no line.
  const device = [deviceId && `Device: ${deviceId}`, appVersion && `App: v${appVersion}`].filter(Boolean);
  // Oldest first, from a copy, so the summary keeps its own order. The other counters are left
  // out, being http less sync.
  const daily = days
    .toReversed()
    .map((row) =>
      [
        row.day,
        row.httpUploadBytes,
        row.httpDownloadBytes,
        row.httpRequestCount,
        row.syncUploadBytes,
        row.syncDownloadBytes,
        row.syncRequestCount,
      ].join(','),
    );
  return [
    'Vesk POS — Network usage estimate',
    `Range: ${fromDay} → ${toDay}`,
    ...(storeName ? [`Store: ${storeName}`] : []),
    ...(environmentLines.length > 0 ? ['', ...environmentLines] : device),
    '',
    'Totals (estimated API payload bytes — understates true cellular use)',
    `Upload: ${totals.httpUploadBytes} B`,
    `Download: ${totals.httpDownloadBytes} B`,
    `Requests: ${totals.httpRequestCount}`,
    `Sync upload: ${totals.syncUploadBytes} B (${totals.syncRequestCount} req)`,
    `Sync download: ${totals.syncDownloadBytes} B`,
    `Other upload: ${totals.otherUploadBytes} B (${totals.otherRequestCount} req)`,
    `Other download: ${totals.otherDownloadBytes} B`,
    '',
    'Daily (day,upload,download,requests,syncUp,syncDown,syncReq)',
    ...daily,
    '',
    'Note: Excludes TLS/HTTP framing, websocket heartbeats, and most image CDN traffic.',
  ].join('\n');
}
