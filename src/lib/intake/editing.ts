import { omit } from '@/lib/values/omit';
import { outerPackFactor } from './catalog-check';
import { applyNamePreference, type NameStyle } from './name-styles';
import { type BulkRowPackaging, formatPackagingText, parsePackaging } from './packaging';
import { clearNeedsSellingUnitWhenNamed } from './profile';
import { type BulkProductRow, type ExtractionState, isDefaultUom, type RowImage, rowImages } from './row';
import { inferNamePackaging } from './row-packaging';
import { type PackFields, repacked, say } from './said';

// How a draft row changes: by the merchant's hand, by its photos, and when an older draft is opened.

const DECISIONS = [
  'autoConfirmed',
  'names',
  'suggestedNames',
  'singleContent',
  'source',
  'confidence',
  'matchesPrices',
  'issues',
  'alternatives',
  'ai',
  'uncounted',
] as const;

/** The row's packaging with some fields changed. `reset` forgets what was decided about it. */
export function packagingWith(row: BulkProductRow, fields: Partial<PackFields>, reset = false): BulkRowPackaging {
  const before: BulkRowPackaging = row.packaging ?? {
    text: '',
    outerUnit: 'Carton',
    singleUnit: row.uom,
    confirmed: true,
  };
  if (!reset) return clearNeedsSellingUnitWhenNamed({ ...before, ...fields });
  return clearNeedsSellingUnitWhenNamed({ ...omit(before, ...DECISIONS), confirmed: false, ...fields });
}

export const isPhotoReading = ({ extraction }: BulkProductRow): boolean =>
  ['uploading', 'queued', 'processing', 'retry'].includes(extraction?.state ?? '');

/** A product that the row was matched to is no longer it once the row is called, coded or packed otherwise. */
function keepsMatch(row: BulkProductRow, next: BulkProductRow, changes: Partial<BulkProductRow>): boolean {
  if (!row.catalogMatch || 'catalogMatch' in changes) return true;
  const renamed = (['name', 'sku', 'barcode'] as const).some((field) => next[field].trim() !== row[field].trim());
  const repacked =
    changes.packaging && row.catalogMatch.by === 'name' && outerPackFactor(next) !== outerPackFactor(row);
  return !renamed && !repacked;
}

/** Every change by the merchant goes through here. A published row stays as it is. */
export function editIntakeRow(row: BulkProductRow, changes: Partial<BulkProductRow>): BulkProductRow {
  if (row.publishedProductId) return row;
  const { price, cost, stockQty, packaging, ...others } = changes;
  let next: BulkProductRow = { ...omit(row, 'publishError', 'retrying'), ...others, touched: true };
  if (row.extraction && !changes.extraction) {
    const editedFields = [...new Set([...row.extraction.editedFields, ...Object.keys(changes)])];
    next.extraction = { ...row.extraction, editedFields };
  }
  if (packaging) {
    const chosen = omit(packaging, 'generatedFromName', 'autoConfirmed', 'legacy', 'isWeighed');
    next = repacked(next, chosen.ai === 'pending' ? omit(chosen, 'ai') : chosen);
  }
  if (price !== undefined) next = say(next, 'price', { amount: price });
  if (cost !== undefined) next = say(next, 'cost', { amount: cost });
  if (stockQty !== undefined) next = say(next, 'stock', { amount: stockQty });
  if (!keepsMatch(row, next, changes)) next = omit(next, 'catalogMatch');
  if (row.libraryEntryId && next.barcode.trim() !== row.barcode.trim())
    next = { ...next, taxonomyLeafId: null, libraryEntryId: null, libraryCategory: null };
  return changes.name !== undefined && !changes.packaging ? inferNamePackaging(next) : next;
}

/** What the merchant had filled in before there were photos. */
const filledFields = (row: BulkProductRow): string[] => [
  ...(row.name.trim() ? ['name'] : []),
  ...(row.barcode.trim() ? ['barcode'] : []),
  ...(row.packaging?.text.trim() || row.packaging?.singleUnit?.trim() ? ['packaging'] : []),
];

export const mediaFields = (images: readonly RowImage[]) => ({
  mediaAssets: [...images],
  mediaAssetId: images[0]?.id ?? null,
  mediaThumbUrl: images[0]?.thumbnailUrl ?? null,
  mediaName: images[0]?.name ?? null,
});

/** Gives the row other photos, to be read anew. What an earlier reading wrote goes with its photos. */
export function stageRowImages(row: BulkProductRow, images: readonly RowImage[], requestId: string): BulkProductRow {
  if (images.length > 3 || new Set(images.map(({ id }) => id)).size < images.length)
    throw new Error('Each product supports up to three different photos.');
  if (row.publishedProductId || isPhotoReading(row))
    throw new Error('Wait for this product to finish before changing its photos.');
  const { extraction } = row;
  const editedFields = extraction?.editedFields ?? filledFields(row);
  const written = (field: 'name' | 'barcode', generated: string | undefined) =>
    editedFields.includes(field) || row[field] !== generated ? row[field] : '';
  const rereads = extraction?.applied && !editedFields.includes('packaging');
  const next: BulkProductRow = {
    ...omit(row, 'extraction'),
    ...mediaFields(images),
    name: written('name', extraction?.generatedName),
    barcode: written('barcode', extraction?.generatedBarcode),
  };
  const packed = rereads ? repacked(next, { text: '', outerUnit: 'Carton', confirmed: false }) : next;
  return images.length ? { ...packed, extraction: { requestId, state: 'staged', editedFields } } : packed;
}

/** The server's reading of one product's photos. */
export interface ExtractionJob {
  id: string;
  status: ExtractionState;
  error: string | null;
  next_attempt_at: string | null;
  media_asset_id: string;
  result?: {
    name: string | null;
    brand: string | null;
    item_content: string | null;
    barcode: string | null;
    packaging_text: string | null;
    /** Outermost first. */
    levels: { name: string; contains: number | null }[] | null;
    description: string | null;
    issues: string[] | null;
  } | null;
}

type Reading = NonNullable<ExtractionJob['result']>;

function readPhotoPackaging(reading: Reading): BulkRowPackaging {
  const text = reading.packaging_text ?? '';
  const levels = reading.levels ?? [];
  const outerUnit = levels[0]?.name || 'Carton';
  const packaging: BulkRowPackaging = { text, outerUnit, confirmed: false };
  const plan = parsePackaging(packaging);
  if (plan.levels.length && !plan.needsChoice && plan.levels.length === levels.length) {
    const names = plan.levels.map(({ key, name, provisional }, index) => [
      key,
      (provisional && levels[index]?.name) || name,
    ]);
    return { ...packaging, names: Object.fromEntries(names) };
  }
  const counted = plan.error ? formatPackagingText({ levels, content: reading.item_content }, { outerUnit }) : null;
  if (!counted) return packaging;
  const issue = `Label read as ${text || 'unreadable'}; counts taken from the photo’s breakdown.`;
  return { ...counted, confirmed: false, source: 'photo', issues: [issue] };
}

/** Takes over what a job reports, and once what it read; whatever the merchant set by hand stays. */
export function mergeExtraction(row: BulkProductRow, job: ExtractionJob, nameStyle: NameStyle): BulkProductRow {
  const { extraction } = row;
  if (!extraction || extraction.jobId !== job.id) return row;
  if (extraction.applied && extraction.state === 'completed' && job.status !== 'completed') return row;
  const reported = { ...extraction, state: job.status, error: job.error, retryAt: job.next_attempt_at };
  const { result } = job;
  if (job.status !== 'completed' || !result || extraction.applied) return { ...row, extraction: reported };

  const isFree = (field: string) => !extraction.editedFields.includes(field);
  const unit = result.levels?.at(-1)?.name || null;
  const barcode = isFree('barcode') && !row.barcode.trim() ? result.barcode : null;
  const packed = isFree('packaging') && !row.packaging?.text.trim() ? repacked(row, readPhotoPackaging(result)) : row;
  const next: BulkProductRow = {
    ...packed,
    ...(barcode && { barcode }),
    ...(isFree('uom') && isDefaultUom(row.uom) && unit && { uom: unit }),
    extraction: {
      ...reported,
      applied: true,
      error: null,
      evidence: [result.packaging_text, ...(result.issues ?? [])].filter(Boolean).join('\n'),
      description: result.description,
      nameSource: { name: result.name, brand: result.brand, item_content: result.item_content, unit },
      ...(barcode && { generatedBarcode: barcode }),
    },
  };
  return applyNamePreference(next, nameStyle);
}

export function healLegacyPublishError(row: BulkProductRow): BulkProductRow {
  const { publishError } = row;
  if (publishError?.message !== 'Could not complete the product intake request.') return row;
  const message = 'The server could not import this product. Check the row and try again.';
  return { ...row, publishError: { ...publishError, message } };
}

/** A row of a draft that was closed, perhaps in the middle of something. */
export function recoverIntakeRow(row: BulkProductRow): BulkProductRow {
  const next = omit(healLegacyPublishError(row), 'retrying');
  const { packaging, extraction } = next;
  if (packaging?.ai === 'pending') next.packaging = omit(packaging, 'ai');
  if (extraction?.state === 'uploading')
    next.extraction = { ...extraction, state: 'failed', error: 'Upload was interrupted. Select the photo again.' };
  if (extraction?.state === 'queued' && !extraction.jobId && rowImages(row).length)
    next.extraction = { ...extraction, state: 'staged', error: null };
  return next;
}

function sourceOf(row: BulkProductRow): BulkProductRow['source'] {
  if (row.source) return row.source;
  if (row.capture?.photos.length) return 'capture';
  if (row.extraction) return 'photo';
  if (row.libraryEntryId) return 'library';
  return row.originalName === undefined ? 'manual' : 'csv';
}

function wasTouched(row: BulkProductRow): boolean {
  const { packaging, extraction } = row;
  if (row.touched) return true;
  const decided =
    packaging?.confirmed && !packaging.autoConfirmed && packaging.singleUnit === undefined && packaging.text.trim();
  const renamed = row.originalName !== undefined && row.name !== (row.generatedName ?? row.originalName);
  return Boolean(decided || packaging?.names || packaging?.sellOverrides || renamed || extraction?.editedFields.length);
}

/** Brings a row that an older build saved to today's shape. */
export function migrateIntakeRow(row: BulkProductRow): BulkProductRow {
  const touched = wasTouched(row);
  const { packaging } = row;
  const isLegacy = packaging && !packaging.confirmed && !touched && !row.extraction && !row.capture?.photos.length;
  return {
    ...omit(row, 'sourceKey', 'touched'),
    source: sourceOf(row),
    ...(touched && { touched }),
    ...(isLegacy && { packaging: { ...packaging, legacy: true } }),
  };
}
