/*
 * Narrows a draft to the rows on screen and words the state of each one. A review is first turned
 * into lookups by row id, which the filter check then reads for each row, while the search text is
 * matched against the row itself. Paging and the Enter key work on whatever list they are handed,
 * so callers must pass the same rows the user sees. The status texts depend on the order of their
 * checks, since several states can hold at once.
 */
import { textSearch } from '@/lib/values/fold';
import { REVIEW_BUCKET_LABELS } from './buckets';
import { isPhotoReading } from './editing';
import type { BulkReview, ReasonCode, ReviewReason } from './review';
import type { BulkProductRow } from './row';

// Which rows of a draft are in view, and what each says of itself.

export const PAGE_SIZE = 25;
export const PAGE_SIZES = [25, 50, 100] as const;

export type SheetFilter = 'all' | 'review' | 'ready' | 'imported' | 'skipped' | ReasonCode;

export const FILTER_LABELS: Record<SheetFilter, string> = {
  all: 'All',
  review: 'To review',
  ready: 'Ready',
  imported: 'Imported',
  skipped: 'Skipped',
  ...REVIEW_BUCKET_LABELS,
};

export interface ReviewIndex {
  ready: ReadonlySet<string>;
  skipped: ReadonlySet<string>;
  reasons: ReadonlyMap<string, ReviewReason>;
}

/**
 * Keyed by the review object itself, so a changed review must be a new object; one altered in
 * place would keep its old index. The weak keys let an index go once its review is dropped.
 */
const indexes = new WeakMap<BulkReview, ReviewIndex>();

/** The review by row, worked out once. */
export function reviewIndex(review: BulkReview): ReviewIndex {
  const known = indexes.get(review);
  if (known) return known;
  const index = {
    ready: new Set(review.ready.map(({ id }) => id)),
    skipped: new Set(review.skipped.map(({ row }) => row.id)),
    reasons: new Map(review.reasons.map((reason) => [reason.row.id, reason])),
  };
  indexes.set(review, index);
  return index;
}

/**
 * The search is prepared once per query and reused for each row. Joining the fields lets one query
 * span them, as 'milk mk' finds the name Milk with the code MK-1.
 */
const matcher = (query: string) => {
  const isFound = textSearch(query);
  return ({ name, sku, barcode }: BulkProductRow) => isFound(`${name} ${sku} ${barcode}`);
};

function isUnder(row: BulkProductRow, filter: SheetFilter, { ready, skipped, reasons }: ReviewIndex): boolean {
  switch (filter) {
    case 'all':
      return true;
    case 'review':
      return reasons.has(row.id);
    case 'ready':
      return ready.has(row.id);
    case 'imported':
      return Boolean(row.publishedProductId);
    case 'skipped':
      return skipped.has(row.id);
    // What is left is a reason code. A row without a reason gives undefined, which equals no
    // filter.
    default:
      return reasons.get(row.id)?.code === filter;
  }
}

/** `held`: rows that were edited under the filter stay until it changes. */
export function rowsInView(
  rows: readonly BulkProductRow[],
  review: BulkReview,
  view: { filter: SheetFilter; query: string; held: ReadonlySet<string> },
): BulkProductRow[] {
  const index = reviewIndex(review);
  const matches = matcher(view.query);
  // Being held overrides the filter but not the search, so an edited row still disappears when the
  // query no longer matches it.
  return rows.filter((row) => (view.held.has(row.id) || isUnder(row, view.filter, index)) && matches(row));
}

export function sheetRowPageIndex(rows: readonly BulkProductRow[], id: string, pageSize: number, query = ''): number {
  const at = rows.filter(matcher(query)).findIndex((row) => row.id === id);
  // Pages count from 0. A row that is not found has index -1, which would give page -1, hence the
  // floor of 0.
  return Math.max(0, Math.floor(at / pageSize));
}

/** Where Enter leads from a row: the next one that can be edited, else the first that still needs something. */
export function rowAfter(
  inView: readonly BulkProductRow[],
  id: string,
  ready: ReadonlySet<string>,
  isPlain: boolean,
): BulkProductRow | undefined {
  // An unknown id gives -1, so the slice below then starts from the first row.
  const at = inView.findIndex((row) => row.id === id);
  const next = inView.slice(at + 1).find(({ publishedProductId }) => !publishedProductId);
  if (next || isPlain) return next;
  // Starts from the top and leaves out the current row, so Enter never leads back to where it was
  // pressed. Undefined means nothing else is left to mend.
  return inView.find((row) => row.id !== id && !row.publishedProductId && !ready.has(row.id));
}

export const sentUnconfirmed = (count: number): string =>
  `${count} ${count === 1 ? 'row was' : 'rows were'} sent for import without a confirmed result and may already be in your catalog.`;

/** What is going on with a row by itself. */
export function working({ packaging, extraction, capture }: BulkProductRow): string | null {
  // Packaging is checked first, so it hides any photo work going on at the same time.
  if (packaging?.ai === 'pending') return 'Checking packaging';
  if (extraction?.state === 'processing') return 'Reading photos';
  const isUploading = capture?.photos.some(({ status }) => status === 'uploading');
  if (extraction?.state === 'uploading' || isUploading) return 'Uploading photos';
  return capture?.photos.some(({ status }) => status === 'saving') ? 'Saving photos' : null;
}

/**
 * The first match wins: an imported row stays 'Imported' whatever its photos do, and photo work
 * hides an earlier import failure. The two flags come from the caller and count only when nothing
 * above applies.
 */
export function rowStatus(row: BulkProductRow, isReady: boolean, isSkipped: boolean): string {
  const state = row.extraction?.state;
  if (row.publishedProductId) return 'Imported';
  if (isPhotoReading(row))
    return state === 'processing' ? 'Reading photos' : state === 'retry' ? 'Waiting to read' : 'Photo queued';
  if (state === 'staged') return row.capture?.processRequested ? 'Waiting to process' : 'Photos added · Process';
  if (row.publishError) return 'Import failed';
  if (isReady) return 'Ready';
  return isSkipped ? 'Skipped' : 'Needs review';
}
