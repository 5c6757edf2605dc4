import { breathe } from '@/lib/async/breathe';
import { inGroups } from '@/lib/text/grouping';
import { REVIEW_BUCKET_LABELS } from './buckets';
import { applyCatalogCheck, type CatalogCheck, nameKeysOf } from './catalog-check';
import type { ColumnField } from './headings';
import type { HeaderMode } from './layout';
import type { LeftOutLine } from './list-rows';
import { type DraftMergePlan, type DropReason, identitiesOf, planDraftMerge } from './merge';
import { type NameStyle, rowNameParts } from './name-styles';
import {
  analyzeBulkProductsCsv,
  type BulkCsvAnalysis,
  type BulkParseOptions,
  type BulkParseProgress,
  type BulkParseResult,
  estimateBulkCsvDataRows,
  parseBulkProductsWithMapping,
  parseBulkProductsWithMappingAsync,
  shouldChunkBulkCsvParse,
} from './product-list';
import { type ProfileChoice, settleRowPackagingForProfile } from './profile';
import {
  type BulkReview,
  countReasons,
  prepareReview,
  REVIEW_REASON_CODES,
  type ReasonCounts,
  type ReviewOptions,
  reviewIntakeDraft,
} from './review';
import { type BulkProductRow, isBulkRowBlank } from './row';
import { weighedIn } from './unit-fixes';

// An upload on its way into the draft.

export const INTAKE_DRAFT_LIMIT = 5000;
export const DRAFT_FULL_MESSAGE = `A draft can hold up to ${INTAKE_DRAFT_LIMIT} products to import. Import or clear some first, then add the rest.`;

/** How many products still fit. */
export const roomInDraft = (rows: readonly BulkProductRow[]): number =>
  Math.max(0, INTAKE_DRAFT_LIMIT - rows.filter((row) => !row.publishedProductId && !isBulkRowBlank(row)).length);

export type IntakeImportOptions = Omit<BulkParseOptions, 'keepInvalidRows' | 'headerMode' | 'maxRows'>;

/** A list that waits to be added, with the person's choices about it. */
export interface IntakeUpload {
  text: string;
  fields: ColumnField[];
  headerMode?: HeaderMode;
  file?: { name: string; hash: string };
  options: IntakeImportOptions;
  /** The columns that a person assigned, or left out, where the list didn't say what they hold. */
  settled?: readonly number[];
}

/** The answers count only where the list raised the question. */
export function intakeImportOptions(
  upload: IntakeUpload,
  analysis: BulkCsvAnalysis = analyzeBulkProductsCsv(upload.text, upload.fields, upload.headerMode),
): IntakeImportOptions {
  const { columnTrust = 'suspect', ignoreQuantity = true, ...told } = upload.options;
  return {
    columnTrust: analysis.packaging ? columnTrust : 'trusted',
    ignoreQuantity: analysis.placeholderQuantity ? ignoreQuantity : false,
    // Taken for cartons, 24 bottles would become 24 cartons: without an answer each row asks.
    ...told,
  };
}

const parseOptions = (upload: IntakeUpload, analysis?: BulkCsvAnalysis): BulkParseOptions => ({
  keepInvalidRows: true,
  headerMode: upload.headerMode,
  ...intakeImportOptions(upload, analysis),
});

const asUploaded = ({ rows, ...told }: BulkParseResult, { file }: IntakeUpload): BulkParseResult => ({
  ...told,
  rows: rows.map((row) => ({ ...row, originalName: row.name, source: file ? 'csv' : 'paste' })),
});

export const parseIntakeUpload = (upload: IntakeUpload, analysis?: BulkCsvAnalysis): BulkParseResult =>
  asUploaded(parseBulkProductsWithMapping(upload.text, upload.fields, parseOptions(upload, analysis)), upload);

export async function parseIntakeUploadAsync(
  upload: IntakeUpload,
  analysis?: BulkCsvAnalysis,
  progress?: { signal?: AbortSignal; onProgress?: (progress: BulkParseProgress) => void },
): Promise<BulkParseResult> {
  if (!shouldChunkBulkCsvParse(estimateBulkCsvDataRows(upload.text))) return parseIntakeUpload(upload, analysis);
  const options = parseOptions(upload, analysis);
  return asUploaded(await parseBulkProductsWithMappingAsync(upload.text, upload.fields, options, progress), upload);
}

export interface MergeOptions {
  dropBlanks?: boolean;
  merge?: boolean;
  nameStyle?: NameStyle;
  imported?: readonly BulkProductRow[];
  catalog?: CatalogCheck | null;
  profile?: ProfileChoice;
  /** What this shop weighs in, for rows whose list names no unit. */
  weighedBaseUnit?: string;
  /** What the list says nothing of. */
  lacks?: BulkParseResult['lacks'];
  newPublicationId: () => string;
}

export interface DraftMerge {
  base: BulkProductRow[];
  lines: BulkProductRow[];
  plan: DraftMergePlan;
  next: BulkProductRow[];
  /** To import, once merged. */
  pending: number;
  /** Updated rows, then added ones. */
  changed: string[];
}

const filled = (rows: readonly BulkProductRow[]) => rows.filter((row) => !isBulkRowBlank(row));

function startOf(rows: readonly BulkProductRow[], dropBlanks: boolean | undefined): BulkProductRow[] {
  if (dropBlanks) return filled(rows);
  return rows.length === 1 && !filled(rows).length ? [] : [...rows];
}

const withRequest = (row: BulkProductRow, newPublicationId: () => string): BulkProductRow =>
  row.publicationId ? row : { ...row, publicationId: newPublicationId() };

const prepared = new WeakSet<BulkProductRow>();
const PREPARED_ROWS = 40;

/** Does most of the work of `mergeIntoDraft` and of the review after it beforehand, between which the screen lives on. */
export async function prepareForDraft(
  rows: readonly BulkProductRow[],
  options: Pick<MergeOptions, 'profile' | 'newPublicationId'> & { review?: ReviewOptions },
): Promise<BulkProductRow[]> {
  const ready: BulkProductRow[] = [];
  for (const [at, row] of rows.entries()) {
    if (at && at % PREPARED_ROWS === 0) await breathe();
    const next = settleRowPackagingForProfile(withRequest(row, options.newPublicationId), options.profile);
    prepareReview(next, options.review);
    identitiesOf(next);
    nameKeysOf(next);
    rowNameParts(next);
    prepared.add(next);
    ready.push(next);
  }
  // The merge is a step of its own.
  await breathe();
  return ready;
}

export function mergeIntoDraft(
  rows: readonly BulkProductRow[],
  incoming: readonly BulkProductRow[],
  options: MergeOptions,
): DraftMerge {
  const { nameStyle, imported, profile, lacks } = options;
  const base = startOf(rows, options.dropBlanks);
  const lines = options.dropBlanks ? filled(incoming) : [...incoming];
  const found = options.merge
    ? planDraftMerge(base, lines, { nameStyle, imported, lacks })
    : { ...planDraftMerge([], []), add: lines };
  const settled = (row: BulkProductRow) => {
    const next = prepared.has(row)
      ? row
      : settleRowPackagingForProfile(withRequest(row, options.newPublicationId), profile);
    // The shop may sell single items by now.
    const { weighedBaseUnit } = options;
    return weighedBaseUnit && next.packaging?.needsSellingUnit ? weighedIn(next, weighedBaseUnit) : next;
  };
  const plan: DraftMergePlan = {
    ...found,
    add: found.add.map(settled),
    update: found.update.map(({ id, next }) => ({ id, next: settled(next) })),
  };
  const updates = new Map(plan.update.map(({ id, next }) => [id, next]));
  const changed = [...updates.keys(), ...plan.add.map(({ id }) => id)];
  const next = [...base.map((row) => updates.get(row.id) ?? row), ...plan.add];
  return {
    base,
    lines,
    plan,
    next: options.catalog && changed.length ? applyCatalogCheck(next, options.catalog, new Set(changed)) : next,
    pending: base.filter(({ publishedProductId }) => !publishedProductId).length + plan.add.length,
    changed,
  };
}

export interface LandingCounts {
  ready: number;
  confirmedByPrices: number;
  buckets: ReasonCounts;
}

export function countLanding(review: BulkReview, changedIds: readonly string[]): LandingCounts {
  const changed = new Set(changedIds);
  const ready = review.ready.filter(({ id }) => changed.has(id));
  const reasons = review.reasons.filter(({ row }) => changed.has(row.id));
  const confirmed = [...ready, ...reasons.map(({ row }) => row)].filter(
    ({ packaging }) => packaging?.confirmed && packaging.autoConfirmed,
  );
  return { ready: ready.length, confirmedByPrices: confirmed.length, buckets: countReasons(reasons) };
}

export interface UploadSummary {
  products: number;
  add: number;
  update: number;
  inDraft: number;
  imported: number;
  repeated: number;
  pending: number;
  landing: LandingCounts;
  sample?: BulkProductRow;
  errors: string[];
}

export interface DraftContext extends Pick<MergeOptions, 'nameStyle' | 'imported' | 'catalog' | 'profile'> {
  rows: readonly BulkProductRow[];
  canAdjustStock: boolean;
}

/** What an upload would do to the draft, which stays as it is. */
export function summarizeParsedUpload(parsed: BulkParseResult, draft: DraftContext): UploadSummary {
  const merged = mergeIntoDraft(draft.rows, parsed.rows, {
    ...draft,
    merge: true,
    dropBlanks: true,
    lacks: parsed.lacks,
    newPublicationId: () => 'preview',
  });
  const { plan, changed, next, lines, pending } = merged;
  const ids = new Set(changed);
  return {
    products: lines.length,
    add: plan.add.length,
    update: plan.update.length,
    inDraft: plan.skippedSame + plan.skippedOwned + plan.skippedUncertain,
    imported: plan.alreadyImported,
    repeated: plan.collapsedInFile,
    pending,
    landing: countLanding(reviewIntakeDraft(next, draft.canAdjustStock, draft.imported), changed),
    sample: next.find(({ id }) => ids.has(id)) ?? parsed.rows[0],
    errors: parsed.errors,
  };
}

export const summarizeIntakeUpload = (upload: IntakeUpload, draft: DraftContext, analysis?: BulkCsvAnalysis) =>
  summarizeParsedUpload(parseIntakeUpload(upload, analysis), draft);

const DEVICE_NUMBERS = new Intl.NumberFormat();
const grouped = (count: number) => inGroups(DEVICE_NUMBERS.format(count));

export const countParts = (pairs: readonly (readonly [number, string])[]): string =>
  pairs
    .filter(([count]) => count > 0)
    .map(([count, label]) => `${grouped(count)} ${label}`)
    .join(' · ');

export function draftCountsLine({ ready, reasons }: BulkReview, importedCount: number): string {
  const imported = importedCount > 0 ? ` · ${grouped(importedCount)} imported` : '';
  return `${grouped(ready.length)} ready · ${grouped(reasons.length)} to review${imported}`;
}

export const landingLine = ({ ready, buckets }: LandingCounts): string =>
  countParts([
    [ready, 'ready to import'],
    ...REVIEW_REASON_CODES.map((code) => [buckets[code], REVIEW_BUCKET_LABELS[code].toLowerCase()] as const),
  ]);

export function uploadAddLabel({ add, update }: Pick<UploadSummary, 'add' | 'update'>): string | null {
  const parts = [...(add ? [`Add ${add} new`] : []), ...(update ? [`${add ? 'update' : 'Update'} ${update}`] : [])];
  return parts.join(' · ') || null;
}

const DROPPED: Record<DropReason, string> = {
  imported: 'Imported before',
  same: 'In the draft already',
  owned: 'In the draft with your edits',
  uncertain: 'Sent for import already',
  repeated: 'Repeated in the list',
};

const NAMED = 12;

const listed = (names: readonly string[]) =>
  `${names.slice(0, NAMED).join(', ')}${names.length > NAMED ? ` and ${names.length - NAMED} more` : ''}`;

/** Whoever brings a newer list in may take its prices for those of the till. */
export const PRICES_STAY = 'Their prices and stock stay as they are: “Update prices” changes many at once.';

/** What of a list isn't added, by name: "Imported before: Gari 1kg, Matches." */
export function leftOutTexts(dropped: DraftMergePlan['dropped'], leftOut: readonly LeftOutLine[] = []): string[] {
  const named = (reason: string) => dropped.filter((line) => line.reason === reason).map(({ name }) => name);
  const groups = Object.entries(DROPPED).map(([reason, words]) => [words, named(reason)] as const);
  return ([['No products', leftOut.map(({ text }) => text)], ...groups] as const).flatMap(([words, names]) =>
    names.length ? [`${words}: ${listed(names)}.${words === DROPPED.imported ? ` ${PRICES_STAY}` : ''}`] : [],
  );
}
