import { readMoney } from './money';
import {
  type BulkRowPackaging,
  formatPackagingText,
  type PackagingDraft,
  type PackagingLevel,
  type PackagingPlan,
  type PackagingSource,
  type PackagingSuggestion,
  type PackStructure,
  parsePackaging,
} from './packaging';
import { formatSize, readPackagingText, unitHint } from './packaging-text';
import type { BulkProductRow } from './row';

// How a pack is described, and what speaks for a reading of it.

/** As an alternative's label names them. */
export const EVIDENCE_SOURCE_NAMES: Record<PackagingSource, string> = {
  column: 'packaging column',
  name: 'name',
  prices: 'prices',
  ai: 'AI',
  photo: 'photo',
};

export const EVIDENCE_LABELS: Record<PackagingSource, string> = {
  column: 'from packaging column',
  name: 'from name',
  prices: 'from prices',
  ai: 'AI suggestion',
  photo: 'from photo',
};

const plural = (word: string) => (word.endsWith('s') ? word : `${word}${/(x|ch|sh)$/.test(word) ? 'es' : 's'}`);

type DescribedPackaging = Partial<PackagingDraft & Pick<BulkRowPackaging, 'names'>>;

const descriptions = new WeakMap<DescribedPackaging, string>();

/** "12 × 1L", "6 × 10 pieces", "1 piece · 500g". */
export function describePackaging(packaging: DescribedPackaging): string {
  const known = descriptions.get(packaging);
  if (known !== undefined) return known;
  const description = descriptionOf(packaging);
  descriptions.set(packaging, description);
  return description;
}

function descriptionOf(packaging: DescribedPackaging): string {
  const text = packaging.text ?? '';
  const plan = parsePackaging({ ...packaging, text, outerUnit: packaging.outerUnit ?? 'Carton' });
  const base = plan.levels.at(-1);
  if (plan.error || !base) return text || packaging.singleUnit || '';
  const size = plan.content && formatSize(plan.content);
  const unit = base.name.toLowerCase();
  if (plan.levels.length === 1) return `1 ${unit}${size ? ` · ${size}` : ''}`;
  const counts = plan.levels.slice(0, -1).map(({ factor }, index) => factor / (plan.levels[index + 1]?.factor ?? 1));
  return `${counts.join(' × ')}${size ? ` × ${size}` : ` ${(counts.at(-1) ?? 1) > 1 ? plural(unit) : unit}`}`;
}

/** How many units a price is for, by the price of one; null where that is no whole number. */
export function priceRatio(price?: string | null, unitPrice?: string | null): number | null {
  const ratio = (readMoney(price ?? '') ?? 0) / (readMoney(unitPrice ?? '') ?? 0);
  const count = Math.round(ratio);
  return Number.isFinite(ratio) && count >= 1 && Math.abs(ratio - count) <= count * 0.005 ? count : null;
}

/** A pack costs up to a third less than its pieces one by one. */
export const isPriceOfPack = (price: string, unitPrice: string, count: number): boolean => {
  const times = (readMoney(price) ?? 0) / (readMoney(unitPrice) ?? 0);
  return times <= count * 1.005 && times >= (count * 2) / 3;
};

/** The level of which the outermost holds `ratio`. */
export const levelForRatio = ({ levels }: PackagingPlan, ratio: number): PackagingLevel | null =>
  levels.slice(1).find(({ factor }) => (levels[0]?.factor ?? 0) / factor === ratio) ?? null;

/** Whether a reading agrees with the row's prices; undefined where these say nothing. */
export function fitsPrices(plan: PackagingPlan, price?: string | null, unitPrice?: string | null): boolean | undefined {
  const ratio = priceRatio(price, unitPrice);
  if (ratio === null) return undefined;
  return ratio === 1 ? plan.levels.length === 1 : levelForRatio(plan, ratio) !== null;
}

/** Two readings with one signature say the same. */
export const planSignature = ({ levels, content }: PackagingPlan): string =>
  `${levels.map(({ factor }) => factor).join('/')}|${content ?? ''}`;

const labelled = (draft: PackagingDraft & { source: PackagingSource }): PackagingSuggestion => ({
  ...draft,
  label: describePackaging(draft),
});

/** Readings to offer for a packaging that can't be read as it stands. */
export function suggestPackaging({ packaging, uom }: BulkProductRow): PackagingSuggestion[] {
  if (!packaging || packaging.confirmed) return [];
  const text = packaging.singleUnit ?? packaging.text;
  if (!/\d/.test(text)) return [];
  if (packaging.singleUnit === undefined && !parsePackaging(packaging).error) return [];
  const unit = unitHint(uom) ?? 'Piece';
  const outerUnit = packaging.outerUnit || 'Carton';
  const { candidates, single } = readPackagingText(text, { unit, outerUnit });
  const drafts = candidates.map(({ structure: _, ...draft }) => draft);
  const one = single ? [{ text: '', outerUnit, singleUnit: unit, singleContent: formatSize(single) }] : [];
  return [...drafts, ...one].slice(0, 2).map((draft) => labelled({ ...draft, source: 'column' }));
}

const isDoubtful = ({ confidence }: BulkRowPackaging) => confidence === 'conflict' || confidence === 'none';

/** The line beside a row's packaging: "from name · ✓ matches prices". */
export function packagingEvidence(packaging: BulkRowPackaging): string {
  const { source, confirmed, matchesPrices, uncounted } = packaging;
  // Nobody has said yet how it is packed.
  if (uncounted) return '';
  if (!source) return packaging.generatedFromName ? EVIDENCE_LABELS.name : '';
  if (confirmed && packaging.autoConfirmed && packaging.confidence === 'high' && matchesPrices)
    return `✓ ${EVIDENCE_SOURCE_NAMES[source]} + prices`;
  const doubtful = isDoubtful(packaging);
  return [
    EVIDENCE_LABELS[source],
    matchesPrices && !doubtful && '✓ matches prices',
    !confirmed && doubtful && '⚠ check',
  ]
    .filter(Boolean)
    .join(' · ');
}

/** For the new-product wizard. */
export interface PackagingPlanSummary {
  levels: { name: string; factor: number }[];
  label: string;
  content?: string;
}

function summarised(draft: Pick<PackagingDraft, 'text' | 'outerUnit' | 'suggestedNames'> | null | undefined) {
  const plan = draft && parsePackaging(draft);
  if (!plan || plan.error || plan.needsChoice || plan.levels.length < 2) return null;
  return {
    levels: plan.levels.map(({ name, factor }) => ({ name, factor })),
    label: describePackaging(draft),
    ...(plan.content && { content: formatSize(plan.content) }),
  };
}

export const typedPackagingPlan = (text: string, unit?: string | null): PackagingPlanSummary | null =>
  summarised(readPackagingText(text, { unit: unitHint(unit) ?? 'Piece' }).candidates[0]);

export const structuredPackagingPlan = (
  levels: PackStructure['levels'],
  content?: string | null,
  unit?: string | null,
): PackagingPlanSummary | null =>
  summarised(formatPackagingText({ levels, content }, { unit: unitHint(unit) ?? 'Piece' }));
