import { isDefinitivePublishRejection } from '@/lib/intake/gates';
import type { PublishOutcome, RowOutcome, RunProgress, RunSummary } from '@/lib/intake/import-results';
import type { BulkProductRow, CatalogMatch, PublishError } from '@/lib/intake/row';
import { messageOr } from '@/lib/values/error-message';
import { isRecord } from '@/lib/values/guards';
import { API_ERROR_REASON, isServerUnreachableError } from '@/services/api';

// Sends the rows of a draft, some at a time, over any connection. Before a request leaves, the draft says on the device
// that it may have: after a crash such a row isn't taken for one that was never sent.

interface PublishAnswer {
  productId: string;
  warning: string;
  mediaAttached: boolean;
}

export interface ImportRun {
  ids: readonly string[];
  getLatestRow: (id: string) => BulkProductRow | undefined;
  publishOne: (row: BulkProductRow, beforeSend: () => void) => Promise<PublishAnswer>;
  /** Without a time the marks go. */
  onAttempt: (ids: string[], at?: number) => void;
  onResult: (outcomes: RowOutcome[]) => void;
  /** Saves the draft; fails when it can't. */
  flush: () => Promise<void>;
  concurrency?: number;
  chunk?: number;
  isReady?: (row: BulkProductRow) => boolean;
  isOnline?: () => Promise<boolean>;
  shouldStop?: () => boolean;
  onProgress?: (progress: RunProgress) => void;
  sleep?: (ms: number) => Promise<unknown>;
  now?: () => number;
}

interface Refusal {
  statusCode?: number;
  reason?: string;
  retryAfterMs?: number;
  payload: Record<string, unknown>;
}

function refusalOf(error: unknown): Refusal {
  if (!isRecord(error)) return { payload: {} };
  const { statusCode, reason, retryAfterMs, payload } = error;
  return {
    statusCode: typeof statusCode === 'number' ? statusCode : undefined,
    reason: typeof reason === 'string' ? reason : undefined,
    retryAfterMs: typeof retryAfterMs === 'number' ? retryAfterMs : undefined,
    payload: isRecord(payload) ? payload : {},
  };
}

const LONGEST_WAIT_MS = 5000;

/** How long to wait before the one retry that a row gets; null where none helps. */
export function publishRetryDelay(error: unknown, now: number): number | null {
  const { statusCode, retryAfterMs = 1000, payload } = refusalOf(error);
  if (statusCode !== 503) return null;
  const at = Date.parse(String(payload.retry_at));
  return Math.min(LONGEST_WAIT_MS, Math.max(0, Number.isNaN(at) ? retryAfterMs : at - now));
}

const IMPORT_RIGHT = 'products:import';

/** Whoever lost the membership or the device's leave is refused every row, and none of them is at fault. */
function isAccessDenied({ statusCode, reason, payload }: Refusal): boolean {
  if (statusCode === 401) return true;
  return (
    statusCode === 403 && (payload.permission ? payload.permission === IMPORT_RIGHT : Boolean(reason ?? payload.reason))
  );
}

function messageOf(error: unknown, statusCode = 0): string {
  return messageOr(
    error,
    statusCode >= 500
      ? 'The server could not import this product. Check the row and try again.'
      : 'Could not import this product.',
  );
}

const EXISTS = new Map<unknown, CatalogMatch['by']>([
  ['BARCODE_EXISTS', 'barcode'],
  ['SKU_EXISTS', 'sku'],
  ['NAME_EXISTS', 'name'],
]);

function existingProduct({ payload }: Refusal, by: CatalogMatch['by']): CatalogMatch | undefined {
  const { existing_id: productId, existing_name: name } = payload;
  return productId ? { productId: String(productId), name: String(name ?? ''), by } : undefined;
}

export interface ClassifiedError {
  outcome: PublishOutcome;
  /** Nothing further is worth sending. */
  stop?: 'offline' | 'access' | 'retry';
}

/** What a failed request means for its row, and for the rows after it. */
export function classifyPublishError(error: unknown, sent: boolean, at: number): ClassifiedError {
  const refusal = refusalOf(error);
  const { statusCode: status = 0, reason, payload } = refusal;
  const code = typeof payload.code === 'string' ? payload.code : undefined;
  const failed = (
    kind: PublishError['kind'],
    keepAttempt: boolean,
    stop?: ClassifiedError['stop'],
  ): ClassifiedError => {
    const told = { message: messageOf(error, status), kind, at, ...(code && { code }), ...(status && { status }) };
    return { outcome: { kind: 'failed', error: told, keepAttempt }, ...(stop && { stop }) };
  };
  if (status === 429 || status === 408 || status >= 500) return failed('retry', sent, 'retry');
  if (reason === API_ERROR_REASON.DEVICE_OFFLINE || isServerUnreachableError(error))
    return failed('offline', sent, 'offline');
  if (isAccessDenied(refusal)) return failed('retry', false, 'access');
  // The outlet's, not the row's: without stock, or once the outlet sells from the catalog, it goes through.
  if (code === 'NOT_IN_CATALOG') return failed('retry', false);
  if (status !== 409 && code !== 'BARCODE_EXISTS') {
    if (isDefinitivePublishRejection(error)) return failed('rejected', false);
    return sent ? failed('retry', true, 'retry') : failed('rejected', false);
  }
  if (code === 'INTAKE_ALREADY_IMPORTED' && payload.product_id)
    return { outcome: { kind: 'published', productId: String(payload.product_id), adopted: true } };
  const by = EXISTS.get(code);
  if (!by) return failed('rejected', false);
  const exists = failed('exists', false);
  const catalogMatch = existingProduct(refusal, by);
  return { outcome: { ...exists.outcome, ...(catalogMatch && { catalogMatch }) } as PublishOutcome };
}

const defaultSleep = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** Never fails because a row did. */
export async function runIntakePublish(run: ImportRun): Promise<RunSummary> {
  const { ids, getLatestRow, onProgress, now = Date.now, sleep = defaultSleep } = run;
  const size = Math.max(1, run.chunk ?? 10);
  const workers = Math.max(1, run.concurrency ?? 3);
  const summary: RunSummary = {
    done: 0,
    total: ids.length,
    failed: 0,
    imported: 0,
    adopted: 0,
    skipped: 0,
    matched: 0,
  };
  const report = () => onProgress?.({ done: summary.done, total: summary.total, failed: summary.failed });
  const liveRow = (id: string) => {
    const row = getLatestRow(id);
    return row && !row.publishedProductId && (run.isReady?.(row) ?? true) ? row : undefined;
  };
  const save = async () => {
    try {
      await run.flush();
      return true;
    } catch {
      summary.stopped = 'save';
      return false;
    }
  };

  const count = (outcome: PublishOutcome) => {
    if (outcome.kind === 'published') {
      summary.imported += 1;
      if (outcome.adopted) summary.adopted += 1;
    } else if (outcome.kind === 'failed') {
      if (outcome.error.kind === 'exists' && outcome.catalogMatch) summary.matched += 1;
      else summary.failed += 1;
    }
  };

  /** Null leaves the row as it is: an older mark of it stays. */
  async function publishRow(id: string, isFresh: boolean): Promise<PublishOutcome | null> {
    const skipped = (): PublishOutcome | null => {
      summary.skipped += 1;
      return isFresh ? { kind: 'unsent' } : null;
    };
    let row = liveRow(id);
    if (!row) return skipped();
    let sent = false;
    const beforeSend = () => {
      sent = true;
    };
    for (let hasRetried = false; ; hasRetried = true) {
      try {
        const answer = await run.publishOne(row, beforeSend);
        return { kind: 'published', ...answer };
      } catch (error) {
        const wait = hasRetried ? null : publishRetryDelay(error, now());
        let isAbandoned = false;
        if (wait !== null) {
          await sleep(wait);
          row = summary.stopped ? undefined : liveRow(id);
          if (row) continue;
          isAbandoned = true;
          if (!summary.stopped && !sent) return skipped();
        }
        const { outcome, stop } = classifyPublishError(error, sent, now());
        if (stop && !isAbandoned && !summary.stopped) {
          summary.stopped = stop;
          summary.message = outcome.kind === 'failed' ? outcome.error.message : undefined;
        }
        // Refused at the door, the server didn't look whether an earlier request had come through.
        const isUnseen = !sent || stop === 'access';
        return outcome.kind === 'failed' && isUnseen ? { ...outcome, keepAttempt: !isFresh } : outcome;
      }
    }
  }

  async function publishChunk(chunk: string[]): Promise<boolean> {
    const fresh = new Set(chunk.filter((id) => !getLatestRow(id)?.publishAttemptAt));
    run.onAttempt(chunk, now());
    if (!(await save())) {
      run.onAttempt([...fresh]);
      return false;
    }
    const outcomes: RowOutcome[] = [];
    const waiting = [...chunk];
    const work = async () => {
      while (waiting.length && !summary.stopped) {
        const id = waiting.shift() as string;
        const outcome = await publishRow(id, fresh.has(id));
        if (outcome) {
          count(outcome);
          outcomes.push({ ...outcome, id });
        }
        summary.done += 1;
        report();
      }
    };
    await Promise.all(Array.from({ length: Math.min(workers, chunk.length) }, work));
    outcomes.push(...waiting.filter((id) => fresh.has(id)).map((id) => ({ id, kind: 'unsent' as const })));
    if (outcomes.length) run.onResult(outcomes);
    return save();
  }

  for (let at = 0; at < ids.length && !summary.stopped; at += size) {
    if (run.shouldStop?.()) {
      summary.stopped = 'user';
      break;
    }
    if (run.isOnline && !(await run.isOnline())) {
      summary.stopped = 'offline';
      summary.message = 'This device is offline.';
      break;
    }
    const chunk = ids.slice(at, at + size);
    const live = chunk.filter(liveRow);
    summary.skipped += chunk.length - live.length;
    summary.done += chunk.length - live.length;
    if (live.length) await publishChunk(live);
    else report();
  }
  report();
  return summary;
}
