/*
 * Adds, suggests and reprices the volume tiers of one unit, and returns a new list each time.
 * Quantities and discounts are worked out in major units, then turned into drafts in cents. Each
 * result passes through finishTiers, which renumbers the rows and puts them on the unit's own id
 * and channel.
 */
import { buildVolumeTierDraft, finishTiers, type Ladder, type VolumeTierDraft, withTypedPrice } from './tier-draft';
import {
  calculateTierPrice,
  enforceFirstTierMinAboveMoq,
  mergeSuggestedTierRows,
  nextTierMinQuantity,
  suggestVolumeTiers,
  type TierDiscountRule,
} from './tier-maths';

// What the buttons of one unit's bulk prices do to its tiers.

export interface BulkPricing extends Ladder {
  moq: number;
  maxOrder: number | null;
  /** In major units. */
  unitListPrice: number;
  currency?: string | null;
  rule: TierDiscountRule;
}

type Tiers = readonly VolumeTierDraft[];

export const minimumsOf = (tiers: Tiers) => tiers.map(({ minQuantity }) => minQuantity);

function finishAboveMoq(tiers: Tiers, unit: BulkPricing): VolumeTierDraft[] {
  const mins = enforceFirstTierMinAboveMoq(minimumsOf(tiers), unit.moq);
  return finishTiers(
    tiers.map((tier, position) => ({ ...tier, minQuantity: mins[position] ?? tier.minQuantity })),
    unit,
  );
}

/** One discount step cheaper than the tier before it. */
export function addTier(tiers: Tiers, unit: BulkPricing): VolumeTierDraft[] {
  const last = tiers.at(-1);
  const minQuantity = nextTierMinQuantity(minimumsOf(tiers), unit.moq);
  // The discount goes on from the last row's price, so fixed steps of 1 from 10 give 9, 8 and 7.
  const unitPrice = calculateTierPrice(last ? last.unitPriceCents / 100 : unit.unitListPrice, unit.rule);
  return finishAboveMoq([...tiers, buildVolumeTierDraft({ ...unit, minQuantity, unitPrice })], unit);
}

/**
 * Rows that exist win over a suggestion with the same minimum. Suggestions are figured from the
 * list price, so a first tier typed as 9.50 is still followed by 4+ at 8.00.
 */
export function applySuggestedTiers(tiers: Tiers, unit: BulkPricing): VolumeTierDraft[] {
  const suggested = suggestVolumeTiers(unit.unitListPrice, unit.rule, unit.moq, unit.maxOrder).map((tier) =>
    buildVolumeTierDraft({ ...unit, ...tier }),
  );
  return finishTiers(mergeSuggestedTierRows(tiers, suggested), unit);
}

export const commitTierPriceFromText = (tiers: Tiers, row: number, text: string, unit: BulkPricing) =>
  finishAboveMoq(
    tiers.map((tier, position) => (position === row ? withTypedPrice(tier, text) : tier)),
    unit,
  );
