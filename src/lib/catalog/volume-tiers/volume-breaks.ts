/*
 * Builds and edits price ranges whose ends are inclusive, in the same draft shape that the tier
 * editor uses. A null end means that the range is open. Ranges can be proposed from a pack's price
 * or added one by one, which closes the open ones. Ends that would only leave gaps for fractional
 * quantities can be taken off again.
 */
import { payableCents, unformatMoney } from '@/lib/money';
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

/**
 * An empty text opens the range. Text that isn't a positive number gives back the same range, so
 * the old end survives.
 */
export function withTypedEnd(range: VolumeTierDraft, typed: string): VolumeTierDraft {
  const text = unformatMoney(typed).trim();
  if (text === '') return { ...range, maxQuantity: null };
  return isPositive(Number(text)) ? { ...range, maxQuantity: Number(text) } : range;
}

/** Whoever takes a pack's worth pays the pack's rate. Null without a priced pack. */
export function suggestSmartVolumeBreaks(
  edited: BreakUnit,
  units: readonly BreakUnit[],
  ladder: Ladder,
  currency?: string | null,
) {
  // The first pack in the list's order that has a price and a size counts, which may be the edited
  // unit itself.
  const pack = units.find(
    (unit) => unit.isPack && isPositive(unit.sellPriceCents) && isPositive(unit.conversionFactor),
  );
  if (!pack?.sellPriceCents) return null;
  const isThePack = pack.uomId === edited.uomId;
  const factor = edited.isPack ? edited.conversionFactor : 1;
  // How many of the edited unit fill the pack: a crate of 24 is reached with 4 six-packs. At least
  // 2, so that the first range, which ends one below, still holds 1.
  const from = isThePack ? 2 : Math.max(2, Math.round(pack.conversionFactor / Math.max(1, factor)));
  // The pack itself gets 5% off from 2 on. Another unit pays its share: a crate of 24 at 10800
  // makes a six-pack 2700.
  const price = payableCents(
    isThePack ? pack.sellPriceCents * 0.95 : (pack.sellPriceCents / pack.conversionFactor) * factor,
    currency,
  );
  return [priceRange(ladder, 1, from - 1, edited.sellPriceCents ?? price), priceRange(ladder, from, null, price)];
}

export function addRange(ranges: readonly VolumeTierDraft[], edited: BreakUnit, ladder: Ladder): VolumeTierDraft[] {
  const last = ranges.at(-1);
  // An open last range gives up all but its first quantity: 10+ becomes 10–10 and the new range
  // starts at 11. The last one is taken by position, not by quantity.
  const start = last ? (last.maxQuantity ?? last.minQuantity) + 1 : 1;
  return [
    ...ranges.map((range) => ({ ...range, maxQuantity: range.maxQuantity ?? Math.max(range.minQuantity, start - 1) })),
    priceRange(ladder, start, null, edited.sellPriceCents ?? 0),
  ];
}

/**
 * A range that reaches the next one needs no end, where that has none either: the next one's price takes over. With an end
 * of its own, 4.5 kg would lie between 2–4 and 5.
 */
export function withoutNeedlessEnds(ranges: readonly VolumeTierDraft[]): VolumeTierDraft[] {
  // Goes from the highest range down and holds the start of the range just above, if that one is
  // endless. Infinity stands for nothing to run into, so a range below one with an end keeps its
  // own.
  let opensAt = Number.POSITIVE_INFINITY;
  const endless = new Set<VolumeTierDraft>();
  for (const range of [...ranges].sort((a, b) => b.minQuantity - a.minQuantity)) {
    // 2–4 below 5+ loses its end, since 4 reaches 5 - 1. 2–3 keeps it, and 4 stays uncovered.
    const isEndless = range.maxQuantity === null || range.maxQuantity >= opensAt - 1;
    if (isEndless) endless.add(range);
    opensAt = isEndless ? range.minQuantity : Number.POSITIVE_INFINITY;
  }
  return ranges.map((range) => (endless.has(range) ? { ...range, maxQuantity: null } : range));
}

export function rangeLegend(range: VolumeTierDraft, position: number, referenceCents: number): string {
  const { minQuantity, maxQuantity, unitPriceCents } = range;
  // A price at or above the reference shows no discount, which also keeps a reference of 0 from
  // being divided by.
  const off = referenceCents > unitPriceCents ? Math.round((1 - unitPriceCents / referenceCents) * 100) : 0;
  const quantities = maxQuantity === null ? `≥${minQuantity}` : `${minQuantity}–${maxQuantity}`;
  return `Tier ${position + 1} · ${quantities}${off > 0 ? ` · ${off}% off` : ''}`;
}
