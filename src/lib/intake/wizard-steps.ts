import { applyNameStyle, applyNameStyleToRows, type NameStyle, storedNameStyle } from './name-styles';
import type { ProfileChoice } from './profile';
import { type BulkReview, countReasons, type ReviewOptions, type ReviewProblem, type ReviewReason } from './review';
import type { BulkProductRow } from './row';
import { CHECK_PACK_MESSAGE, type IntakeProfile, packagingRowProblem } from './row-problems';
import { canConfirmUnits } from './unit-fixes';
import type { WizardStage } from './wizard';

// What the stages of the guided way offer and ask.

export const INTAKE_PROFILES: readonly { value: IntakeProfile; title: string; hint: string }[] = [
  { value: 'single', title: 'Single items', hint: 'Phones, appliances, hardware — one price each.' },
  { value: 'packs', title: 'Packs and cartons', hint: 'FMCG — cartons, sachets, outer and inner units.' },
  { value: 'weighed', title: 'Weighed or measured', hint: 'Rice by kg, fabric by metre, fuel by litre.' },
  { value: 'mix', title: 'A mix', hint: 'Some singles and some packs in one upload.' },
];

export const NAME_PREVIEW_COUNT = 5;
export const CHECK_LIST_CAP = 50;

/**
 * The review for the stage that settles packs, which comes before the prices: a row without a price says there what its
 * pack needs. Confirming its units waits for the price, which shows what each of them will cost.
 */
export function reviewForUnits(review: BulkReview, options?: ReviewOptions): BulkReview {
  const reasons = review.reasons.map((reason): ReviewReason => {
    if (reason.code !== 'price' || reason.row.price.trim()) return reason;
    // Read from photos, a pack is confirmed row by row, for which nobody should have to come back.
    if (reason.row.extraction?.evidence && canConfirmUnits(reason.row))
      return { ...reason, code: 'units', message: 'Is this how it is packed?' };
    const pack = packagingRowProblem(reason.row, options);
    if (pack?.code === 'pack') return { ...reason, code: 'pack', message: pack.message };
    return pack?.code === 'names' ? { ...reason, code: 'units', message: pack.message } : reason;
  });
  return { ...review, reasons: reasons.map(withDoubt), buckets: countReasons(reasons) };
}

/** A reading against which the prices speak is asked about again, however often it is chosen: typed, it counts. */
function withDoubt(reason: ReviewReason): ReviewReason {
  if (reason.message !== CHECK_PACK_MESSAGE) return reason;
  const [doubt = ''] = reason.row.packaging?.issues ?? [];
  return { ...reason, message: `${doubt} Type the right pack size and press “Set”.`.trim() };
}

/** Weighed rows whose list doesn't say by what they are sold. */
export const idsNeedingSellingUnit = (rows: readonly BulkProductRow[]): string[] =>
  rows.filter(({ packaging }) => packaging?.needsSellingUnit).map(({ id }) => id);

const NAME_STYLE_OF: Record<IntakeProfile, NameStyle> = {
  single: 'original',
  packs: 'size',
  weighed: 'size',
  mix: 'size',
};

export const defaultNameStyleForProfile = (profile: ProfileChoice): NameStyle =>
  profile ? NAME_STYLE_OF[profile] : 'unit-size';

/** Nobody chose a style yet. */
export const shouldAutoApplyNameStyleForProfile = (style: NameStyle): boolean => style === storedNameStyle({});

export interface NameStylePreviewRow {
  row: BulkProductRow;
  before: string;
  after: string;
}

export const namedRows = (rows: readonly BulkProductRow[]): BulkProductRow[] =>
  rows.filter(({ publishedProductId, name }) => !publishedProductId && name.trim());

export const nameStylePreviewRows = (
  rows: readonly BulkProductRow[],
  style: NameStyle,
  count = NAME_PREVIEW_COUNT,
): NameStylePreviewRow[] =>
  namedRows(rows)
    .slice(0, count)
    .map((row) => ({ row, before: row.name.trim(), after: applyNameStyle(row, style).name.trim() }));

export const countNameStyleCollisions = (rows: readonly BulkProductRow[], style: NameStyle): number =>
  applyNameStyleToRows(rows, style).collisions;

/** Where somebody settles what is wrong with a row. */
export function wizardStageForReason({ code, message }: ReviewProblem): WizardStage {
  switch (code) {
    case 'photos':
      return 'add';
    case 'pack':
    case 'units':
      return 'units';
    case 'price':
      return 'prices';
    case 'failed':
      return 'import';
    case 'other': {
      const text = message.toLowerCase();
      // Only the editor and the table have a field for it.
      if (text.includes('as its unit')) return 'check';
      if (text.includes('inventory adjustment') || text.includes('opening stock')) return 'stock';
      return text.includes('product name') ? 'names' : 'check';
    }
    default:
      return 'check';
  }
}
