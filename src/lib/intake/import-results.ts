import { countOf } from '@/lib/text/count';
import { omit } from '@/lib/values/omit';
import { heldByCatalog } from './catalog-check';
import { type BulkProductRow, type CatalogMatch, type PublishError, rowImages } from './row';

// What becomes of draft rows that are sent to the server, and how an import ends in words.

export type PublishOutcome =
  | { kind: 'unsent' }
  | { kind: 'failed'; error: PublishError; catalogMatch?: CatalogMatch; keepAttempt: boolean }
  | { kind: 'published'; productId: string; adopted: true }
  | { kind: 'published'; productId: string; adopted?: false; warning: string; mediaAttached: boolean };

export type RowOutcome = PublishOutcome & { id: string };

export interface RunProgress {
  done: number;
  total: number;
  failed: number;
}

export interface RunSummary extends RunProgress {
  imported: number;
  /** Imported by an earlier request; they count among the imported ones too. */
  adopted: number;
  skipped: number;
  /** The server knows a product with the same code. */
  matched: number;
  stopped?: 'user' | 'offline' | 'save' | 'access' | 'retry';
  message?: string;
}

export const ADOPTED_WARNING =
  'Imported before your last edits. It reaches this device with the next sync; then open the product to apply them.';

const unmarked = (row: BulkProductRow) => omit(row, 'publishAttemptAt', 'publishStoreId', 'publishPlace', 'retrying');

export function applyPublishOutcome(row: BulkProductRow, outcome: PublishOutcome): BulkProductRow {
  if (row.publishedProductId) return row;
  if (outcome.kind === 'unsent') return unmarked(row);
  if (outcome.kind === 'failed') {
    const { error, catalogMatch, keepAttempt } = outcome;
    const next = keepAttempt ? omit(row, 'retrying') : unmarked(row);
    return { ...next, publishError: error, ...(catalogMatch && { catalogMatch }) };
  }
  const warning = outcome.adopted ? ADOPTED_WARNING : outcome.warning;
  return {
    ...omit(unmarked(row), 'publishError'),
    publishedProductId: outcome.productId,
    ...(warning && { publishWarning: warning }),
    mediaAttached: outcome.adopted ? rowImages(row).length === 0 : outcome.mediaAttached,
  };
}

/**
 * The first mark stays: it says where a request may have gone. While the answer is on its way the row is as ready as before.
 * Without a time the mark goes.
 */
export function markPublishAttempt(
  row: BulkProductRow,
  at?: number,
  storeId?: string | null,
  place?: string,
): BulkProductRow {
  if (at === undefined) return unmarked(row);
  const mark = !row.publishAttemptAt && { publishAttemptAt: at, ...(storeId && { publishStoreId: storeId }) };
  return { ...row, ...mark, ...(place && { publishPlace: place }), retrying: true };
}

/** The server refused a repeated request without saying which product it made. */
export const canImportAsNew = ({ publishedProductId, publishError }: BulkProductRow): boolean =>
  !publishedProductId && publishError?.kind === 'rejected' && publishError.status === 409 && !publishError.code;

export const importAsNew = (row: BulkProductRow, publicationId: string): BulkProductRow =>
  canImportAsNew(row) ? { ...omit(unmarked(row), 'publishError'), publicationId } : row;

export const isServerCatalogExistRow = ({ publishError }: BulkProductRow): boolean => publishError?.kind === 'exists';

export const countCatalogHoldsAmongConfirmed = (
  rows: readonly BulkProductRow[],
  confirmedIds: ReadonlySet<string>,
): number =>
  rows.filter(
    (row) => confirmedIds.has(row.id) && !row.publishedProductId && !isServerCatalogExistRow(row) && heldByCatalog(row),
  ).length;

export interface ImportResults {
  confirmed: number;
  imported: number;
  adopted: number;
  alreadyInCatalog: number;
  heldBack: number;
  failed: number;
  notSent: number;
  skippedDuringRun: number;
}

const heldInBatch = (confirmed: number, batchTotal: number, heldBack: number) =>
  Math.max(0, heldBack - Math.max(0, confirmed - batchTotal));

/** Every confirmed row ends in exactly one of the counts that are shown. */
export const buildImportResultsSummary = (
  summary: RunSummary,
  confirmed: number,
  batchTotal: number,
  heldBack: number,
): ImportResults => ({
  confirmed,
  imported: summary.imported,
  adopted: summary.adopted,
  alreadyInCatalog: summary.matched,
  heldBack,
  failed: summary.failed,
  notSent: Math.max(0, summary.total - summary.done),
  skippedDuringRun: Math.max(0, summary.skipped - heldInBatch(confirmed, batchTotal, heldBack)),
});

export const importResultsVisibleTotal = (results: ImportResults): number =>
  results.imported +
  results.alreadyInCatalog +
  results.heldBack +
  results.failed +
  results.notSent +
  results.skippedDuringRun;

export function importResultsReconciles(results: ImportResults, batchTotal: number): boolean {
  const visible = importResultsVisibleTotal(results);
  const inBatch = visible - results.heldBack + heldInBatch(results.confirmed, batchTotal, results.heldBack);
  return inBatch === batchTotal && visible === results.confirmed;
}

const notSentText = (rows: number) => (rows > 0 ? ` ${rows} rows were not sent;` : '');

function stopText({ stopped, message, total, done }: RunSummary): string {
  const notSent = total - done;
  const again = ` ${notSent > 0 ? 'import' : 'Import'} again when the connection is back.`;
  switch (stopped) {
    case 'user':
      return ` Stopped; ${notSent} rows were not sent.`;
    case 'offline':
      return ` Stopped: ${message ?? 'This device is offline.'}${notSentText(notSent)}${again}`;
    case 'retry': {
      const said = message ?? 'The server could not finish the import.';
      const isConnection = /offline|connection|network/i.test(said);
      return ` Stopped: ${said}${notSentText(notSent)}${isConnection ? again : ' Retry the failed rows when ready.'}`;
    }
    case 'access': {
      const said = message ?? 'your access to import products ended';
      return ` Stopped: ${said} Sign in again or ask for import access, then retry the failed rows.`;
    }
    case 'save':
      return ' The draft could not be saved on this device, so the import stopped. Retry saving, then import the rest.';
    default:
      return '';
  }
}

export function intakeImportMessage(summary: RunSummary, heldBackAfterRun = 0): string {
  const { imported, adopted, failed, matched } = summary;
  const held = heldBackAfterRun + matched;
  return [
    `${imported} imported`,
    adopted > 0 && ` (${adopted} were imported earlier)`,
    ` · ${failed} failed.`,
    held > 0 && ` ${held} held back: already in your catalog. They wait in Already in catalog.`,
    stopText(summary),
    failed > 0 && ' Failed rows show why and stay out of Import until you fix them.',
  ]
    .filter(Boolean)
    .join('');
}

export const intakeImportPrompt = (readyCount: number, retryCount: number): { message: string; button: string } =>
  retryCount > 0
    ? {
        message: `Send ${countOf(retryCount, 'row')} that failed to import again? A row the server already imported is matched to its product, not imported twice. Other rows stay in the draft.`,
        button: `Retry ${countOf(retryCount, 'row')}`,
      }
    : {
        message: `Import ${countOf(readyCount, 'ready product')} into this catalog? Their generated units and prices will be saved together. Other rows stay in the draft.`,
        button: `Import ${countOf(readyCount, 'product')}`,
      };

export const RUN_PROGRESS_MS = 250;

/** At most one progress an interval; the newest wins, and the last one shows at once. */
export function throttleProgress(
  emit: (progress: RunProgress) => void,
  intervalMs = RUN_PROGRESS_MS,
  clock: () => number = Date.now,
): { push: (progress: RunProgress) => void; flush: () => void; cancel: () => void } {
  let last = Number.NEGATIVE_INFINITY;
  let pending: RunProgress | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const stopTimer = () => {
    clearTimeout(timer);
    timer = undefined;
  };
  const flush = () => {
    stopTimer();
    if (!pending) return;
    last = clock();
    emit(pending);
    pending = null;
  };
  return {
    push(progress) {
      pending = progress;
      const wait = intervalMs - (clock() - last);
      if (wait <= 0 || progress.done >= progress.total) flush();
      else timer ??= setTimeout(flush, wait);
    },
    flush,
    cancel() {
      stopTimer();
      pending = null;
    },
  };
}
