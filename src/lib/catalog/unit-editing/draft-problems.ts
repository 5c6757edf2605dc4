/*
 * Finds the first thing wrong with a units draft and words it for an alert. The base price is
 * checked first, then the units as a stack, then the volume tiers card by card, and a problem at
 * one stage keeps the later ones from running. Nothing is written here.
 */
import { parseRequiredPriceCents } from '@/lib/money/typed-amount';
import { groupBy } from '@/lib/values/group-by';
import { validateVolumeTierLadder } from '../volume-tiers/tier-draft';
import { checkTierMinValidity } from '../volume-tiers/tier-maths';
import { buildStackFromPayload, UomConfiguratorAdapterError } from './payload';
import { cheapPackProblem } from './stack-rules';
import { normalizeUnitKey } from './unit-choices';
import { cardFigures, cardsOf, payloadFromDraft, type UnitCardDraft, type UnitsDraft } from './units-draft';

/** Why a form can't go on, as its alert says it. */
export interface FormProblem {
  title: string;
  message: string;
}

export const BASE_PRICE_REQUIRED = {
  title: 'Base price required',
  message: 'Enter the retail price for one base unit.',
};

const LIMIT_MESSAGES = {
  ok: null,
  below_moq: 'A volume tier must begin above its unit minimum order.',
  above_max: 'A volume tier cannot begin above its unit maximum order.',
};

/** Asked before any unit is made or written. */
export function findDraftProblem(draft: UnitsDraft): FormProblem | null {
  if (parseRequiredPriceCents(draft.base.sellPrice) === null) return BASE_PRICE_REQUIRED;
  try {
    // No unit has an id yet, so the normalized name serves as one. Two cards whose names normalize
    // alike are then refused as listed twice.
    const stack = buildStackFromPayload(payloadFromDraft(draft, (card) => normalizeUnitKey(card.unit.name)));
    const message = cheapPackProblem(stack, draft.outletCents);
    if (message) return { title: 'Check the units', message };
  } catch (error) {
    if (error instanceof UomConfiguratorAdapterError) return { title: 'Check the units', message: error.message };
    // Only the adapter's own error carries words for the form; anything else goes on to the
    // caller.
    throw error;
  }
  const message = cardsOf(draft)
    .flatMap((card) => tierProblems(card, draft))
    .find(Boolean);
  return message ? { title: 'Invalid volume tier', message } : null;
}

/**
 * Gives null for what is in order, which the caller skips.
 */
function tierProblems(card: UnitCardDraft, draft: UnitsDraft): (string | null)[] {
  const { moq, maxOrder } = cardFigures(card, draft);
  const ofTiers = card.tiers.map(({ minQuantity, maxQuantity, unitPriceInputDraft }) => {
    if (unitPriceInputDraft !== undefined) return `${card.name}: enter the price from ${minQuantity}, such as 12.50.`;
    // Equal ends pass: 10 to 10 is a range of one quantity.
    if (maxQuantity !== null && maxQuantity < minQuantity)
      return `${card.name}: the range from ${minQuantity} ends before it begins.`;
    return LIMIT_MESSAGES[checkTierMinValidity(minQuantity, moq, maxOrder)];
  });
  // Tiers are checked as a ladder within their channel, so two channels may cover the same
  // quantities.
  const ladders = [...groupBy(card.tiers, (tier) => tier.channel).values()];
  return [...ofTiers, ...ladders.map((ladder) => validateVolumeTierLadder(ladder, card.name))];
}
