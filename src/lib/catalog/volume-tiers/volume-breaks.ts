import { unformatMoney } from '@/lib/money';
import { isPositive } from '../unit-editing/economics';
import type { Ladder, VolumeTierDraft } from './tier-draft';

// One unit's prices as a ladder of ranges that starts at 1.

export interface BreakUnit {
  uomId: string;
  isPack: boolean;
  conversionFactor: number;
  sellPriceCents: number | null;
}

export function priceRange(
  { uomId, channel }: Ladder,
  minQuantity: number,
  maxQuantity: number | null,
  unitPriceCents: number,
): VolumeTierDraft {
  return { uomId, channel, minQuantity, maxQuantity, unitPriceCents, displayOrder: 0 };
}

export function withTypedEnd(range: VolumeTierDraft, typed: string): VolumeTierDraft {
  const text = unformatMoney(typed).trim();
  if (text === '') return { ...range, maxQuantity: null };
  return isPositive(Number(text)) ? { ...range, maxQuantity: Number(text) } : range;
}

/** Whoever takes a pack's worth pays the pack's rate. Null without a priced pack. */
export function suggestSmartVolumeBreaks(edited: BreakUnit, units: readonly BreakUnit[], ladder: Ladder) {
  const pack = units.find(
    (unit) => unit.isPack && isPositive(unit.sellPriceCents) && isPositive(unit.conversionFactor),
  );
  if (!pack?.sellPriceCents) return null;
  const isThePack = pack.uomId === edited.uomId;
  const factor = edited.isPack ? edited.conversionFactor : 1;
  const from = isThePack ? 2 : Math.max(2, Math.round(pack.conversionFactor / Math.max(1, factor)));
  const price = Math.round(
    isThePack ? pack.sellPriceCents * 0.95 : (pack.sellPriceCents / pack.conversionFactor) * factor,
  );
  return [priceRange(ladder, 1, from - 1, edited.sellPriceCents ?? price), priceRange(ladder, from, null, price)];
}

export function addRange(ranges: readonly VolumeTierDraft[], edited: BreakUnit, ladder: Ladder): VolumeTierDraft[] {
  const last = ranges.at(-1);
  const start = last ? (last.maxQuantity ?? last.minQuantity) + 1 : 1;
  return [
    ...ranges.map((range) => ({ ...range, maxQuantity: range.maxQuantity ?? Math.max(range.minQuantity, start - 1) })),
    priceRange(ladder, start, null, edited.sellPriceCents ?? 0),
  ];
}

export function rangeLegend(range: VolumeTierDraft, position: number, referenceCents: number): string {
  const { minQuantity, maxQuantity, unitPriceCents } = range;
  const off = referenceCents > unitPriceCents ? Math.round((1 - unitPriceCents / referenceCents) * 100) : 0;
  const quantities = maxQuantity === null ? `≥${minQuantity}` : `${minQuantity}–${maxQuantity}`;
  return `Tier ${position + 1} · ${quantities}${off > 0 ? ` · ${off}% off` : ''}`;
}
