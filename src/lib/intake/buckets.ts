import { needsAiPackaging } from './ai-packaging';
import { canFillPrice } from './price-basis';
import { type BulkReview, REVIEW_REASON_CODES, type ReasonCode, type ReasonCounts, type ReviewOptions } from './review';
import { type BulkProductRow, intakePhotoCount } from './row';
import { packagingRowProblem } from './row-problems';
import {
  applyIntakeUnitTemplate,
  canAcceptUnitsAsIs,
  canApplyUnits,
  canApplyUnitsInBulk,
  canBeSingle,
  nameReading,
  readingFitsPrices,
  UNIT_TEMPLATES,
} from './unit-fixes';

// The rows that can't be imported yet, by what is wrong with them, and the quick fixes that each pile offers.

export const REVIEW_BUCKET_LABELS: Record<ReasonCode, string> = {
  failed: 'Import failed',
  catalog: 'Already in catalog',
  duplicate: 'Duplicates',
  photos: 'Photos',
  price: 'Missing price',
  pack: 'Check pack size',
  units: 'Units to confirm',
  other: 'Other fixes',
};

type Fix =
  | 'units'
  | 'oneTap'
  | 'ai'
  | 'nameReading'
  | 'price'
  | 'removeCopies'
  | 'keepBoth'
  | 'include'
  | 'clearSku'
  | 'clearBarcode'
  | 'removeMatched'
  | 'retry'
  | 'photos'
  | 'ignorePack'
  | 'ignoreUnits'
  | 'skipCopies'
  | 'skipMatched'
  | 'unskip';

/** For each quick fix the ids of the rows on which it can run. */
export type BucketActions = Record<Fix, string[]> & { templates: { names: readonly string[]; ids: string[] }[] };

/** A match that may be a mistake: by name, or by a barcode that is written otherwise. */
export const canIncludeMatch = ({ catalogMatch, publishError }: BulkProductRow): boolean =>
  catalogMatch?.by === 'name' || Boolean(catalogMatch?.by === 'barcode' && catalogMatch.loose && !publishError);

/** Lost on the way, or sent and never answered: the same request can go again. */
export const isRetryableFailure = ({ publishedProductId, publishError, publishAttemptAt }: BulkProductRow): boolean => {
  if (publishedProductId) return false;
  return publishError ? publishError.kind === 'offline' || publishError.kind === 'retry' : Boolean(publishAttemptAt);
};

export const canProcessPhotos = (row: BulkProductRow): boolean =>
  row.extraction?.state === 'staged' &&
  intakePhotoCount(row) > 0 &&
  !row.capture?.processRequested &&
  !row.capture?.photos.some(({ status }) => status === 'saving' || status === 'failed');

const idsOf = (rows: readonly BulkProductRow[]) => rows.map(({ id }) => id);

export function reviewBucketActions(review: BulkReview, options?: ReviewOptions): BucketActions {
  const rows = Object.fromEntries(REVIEW_REASON_CODES.map((code) => [code, [] as BulkProductRow[]])) as Record<
    ReasonCode,
    BulkProductRow[]
  >;
  for (const { code, row } of review.reasons) rows[code].push(row);
  const oneTap = rows.units.filter((row) => canApplyUnits(row, options));
  const unnamed = rows.units.filter((row) => packagingRowProblem(row, options)?.code === 'names');
  const repeatedByName = new Set(
    review.duplicates.filter(({ by, imported }) => by === 'name' && !imported).map(({ row }) => row),
  );
  const bySku = rows.catalog.filter(({ catalogMatch }) => catalogMatch?.by === 'sku');
  const byBarcode = rows.catalog.filter(({ catalogMatch }) => catalogMatch?.by === 'barcode');
  const namesPack = (row: BulkProductRow) => {
    const reading = nameReading(row);
    return Boolean(reading?.text.trim() && readingFitsPrices(row, reading) !== false);
  };
  return {
    units: idsOf(oneTap.filter((row) => canApplyUnitsInBulk(row, options))),
    oneTap: idsOf(oneTap),
    templates: UNIT_TEMPLATES.map((names) => ({
      names,
      ids: idsOf(unnamed.filter((row) => applyIntakeUnitTemplate(row, names) !== row)),
    })).filter(({ ids }) => ids.length),
    ai: idsOf(rows.pack.filter(needsAiPackaging)),
    nameReading: idsOf(rows.pack.filter(namesPack)),
    price: idsOf(rows.price.filter(canFillPrice)),
    removeCopies: idsOf(rows.duplicate),
    keepBoth: idsOf(rows.duplicate.filter((row) => repeatedByName.has(row))),
    include: idsOf(rows.catalog.filter(canIncludeMatch)),
    clearSku: idsOf(bySku),
    clearBarcode: idsOf(byBarcode),
    removeMatched: idsOf(rows.catalog),
    retry: idsOf(rows.failed.filter(isRetryableFailure)),
    photos: idsOf(rows.photos.filter(canProcessPhotos)),
    ignorePack: idsOf(rows.pack.filter(canBeSingle)),
    ignoreUnits: idsOf(rows.units.filter((row) => canAcceptUnitsAsIs(row, options))),
    skipCopies: idsOf(rows.duplicate),
    skipMatched: idsOf(rows.catalog),
    unskip: idsOf(review.skipped.map(({ row }) => row)),
  };
}

/** The same fixes for some rows only. */
export function narrowBucketActions(actions: BucketActions, ids: ReadonlySet<string>): BucketActions {
  const { templates, ...lists } = actions;
  const kept = (list: readonly string[]) => list.filter((id) => ids.has(id));
  return {
    ...(Object.fromEntries(Object.entries(lists).map(([fix, list]) => [fix, kept(list)])) as Record<Fix, string[]>),
    templates: templates.map(({ names, ids: all }) => ({ names, ids: kept(all) })).filter((offer) => offer.ids.length),
  };
}

export const nextReviewBucket = (counts: ReasonCounts, current?: ReasonCode): ReasonCode | undefined =>
  REVIEW_REASON_CODES.find((code) => code !== current && counts[code] > 0);

/** Lets rows that may go again into the next import, under their own requests. */
export const clearRetried = (rows: readonly BulkProductRow[], ids: ReadonlySet<string>): BulkProductRow[] =>
  rows.map((row) => {
    if (!ids.has(row.id) || !isRetryableFailure(row)) return row;
    const { publishError: _, ...next } = row;
    return row.publishAttemptAt ? { ...next, retrying: true } : next;
  });

export function retryButtonText(retryable: number, failed: number): { title: string; short: string; label: string } {
  const others = Math.max(0, failed - retryable);
  return {
    title: others ? `Retry ${retryable} of ${failed} failed` : `Retry ${retryable} failed`,
    short: `Retry ${retryable}`,
    label: `Retry ${retryable} rows that lost the connection${others ? `; ${others} other failed rows say why in Import failed` : ''}`,
  };
}
