/*
 * Translates between the editor's draft of units and a shorter form that holds plain typed text. A
 * form starts from an existing draft or from a preset, and quickPack makes further rows for it. On
 * the way back draftFromForm lays the answers over the earlier draft, matching units by normalized
 * name, and findFormProblem needs both the form and the draft built from it. Amounts stay text
 * until they are checked or calculated with, so a half-typed field is never rewritten here.
 */
import { BASE_PRICE_REQUIRED, type FormProblem, findDraftProblem } from '@/lib/catalog/unit-editing/draft-problems';
import { formatCents } from '@/lib/catalog/unit-editing/economics';
import { guessQuickAddUnit, type UnitPreset } from '@/lib/catalog/unit-editing/presets';
import { type GlobalUnitChoice, normalizeUnitKey, unitChoiceNamed } from '@/lib/catalog/unit-editing/unit-choices';
import {
  cardFigures,
  newUnitCard,
  type UnitCardDraft,
  type UnitsDraft,
  withFollowingCosts,
  withUnit,
} from '@/lib/catalog/unit-editing/units-draft';
import { newId } from '@/lib/ids';
import { isOutermostUnit, wrapperRank } from '@/lib/intake/packaging-text';
import { dollarsToCents, fieldAmount } from '@/lib/money';
import { parseOptionalCostCents, parseRequiredPriceCents } from '@/lib/money/typed-amount';
import { positiveQuantity } from '@/lib/quantities/typed';

// The guided setup asks less than the editor. It opens from the editor's draft and is saved as one.

export interface PackRow {
  id: string;
  name: string;
  /**
   * Text as typed, counted in base units; numberOf reads it.
   */
  qty: string;
  price: string;
  posEnabled: boolean;
  marketplaceEnabled: boolean;
}

/**
 * The purchase fields count only while hasPurchaseUnit holds, so stale text in them does no harm
 * once the purchase name is cleared or equals the base unit's.
 */
export interface GuidedForm {
  baseName: string;
  basePrice: string;
  purchaseName: string;
  purchaseQty: string;
  purchaseCost: string;
  packs: PackRow[];
}

export const isSameName = (a: string, b: string) => normalizeUnitKey(a) === normalizeUnitKey(b);
/**
 * Null means there is no usable amount, which callers keep apart from a price of 0.
 */
export const centsOf = (text: string) => parseOptionalCostCents(text).cents;
/**
 * Text that is no positive quantity becomes 0, so one test for "more than 1" also catches empty
 * and unreadable input.
 */
export const numberOf = (text: string) => positiveQuantity(text) ?? 0;

export const hasPurchaseUnit = ({ purchaseName, baseName }: GuidedForm): boolean =>
  purchaseName.trim() !== '' && !isSameName(purchaseName, baseName);

/**
 * Several packs may be bought, but the form has room for one: the largest wins. Sorting is done on
 * the array that filter made, so the draft's own order stays. The result is the draft's own
 * object, which draftFromForm relies on when it compares by identity, and undefined when nothing
 * is bought.
 */
const boughtPackOf = ({ packs }: UnitsDraft) =>
  packs.filter((pack) => pack.allowBuying).sort((a, b) => numberOf(b.qty) - numberOf(a.qty))[0];

/**
 * A pack that is both bought and sold appears twice, as the purchase and as a row. Packs that are
 * bought but not sold, other than the largest, do not show up at all; draftFromForm carries them
 * over.
 */
export function formFromDraft(draft: UnitsDraft): GuidedForm {
  const bought = boughtPackOf(draft);
  const cost = bought ? cardFigures(bought, draft).cost : null;
  return {
    baseName: draft.base.name,
    basePrice: draft.base.sellPrice,
    purchaseName: bought?.name ?? '',
    purchaseQty: bought?.qty ?? '',
    purchaseCost: cost === null ? '' : fieldAmount(dollarsToCents(cost), null),
    packs: draft.packs
      .filter((pack) => pack.allowSelling)
      .map(({ id, name, qty, sellPrice, posEnabled, marketplaceEnabled }) => ({
        id,
        name,
        qty,
        price: sellPrice,
        posEnabled,
        marketplaceEnabled,
      })),
  };
}

/** The examples have Ghana's prices. Elsewhere a bottle of water at 3 francs would be no example. */
export function formFromPreset(preset: UnitPreset, currency?: string | null): GuidedForm {
  // A missing currency is treated like GHS. With XOF the amounts come out empty while names and
  // quantities stay.
  const amount = (cents: number) => (currency && currency !== 'GHS' ? '' : formatCents(cents));
  return {
    baseName: preset.baseUnit,
    basePrice: amount(preset.basePriceCents),
    purchaseName: preset.purchaseUnit,
    purchaseQty: String(preset.purchaseQty),
    purchaseCost: amount(preset.purchaseCostCents),
    packs: preset.sellingUnits.map(({ qty, priceCents, ...pack }) => ({
      ...pack,
      id: newId(),
      qty: String(qty),
      price: amount(priceCents),
    })),
  };
}

/**
 * Unreadable form fields go into the guess as 0. A guess of 0 leaves the price empty, so
 * findFormProblem asks for one instead of accepting a free pack.
 */
export function quickPack(label: string, form: GuidedForm, currency?: string | null): PackRow {
  const { qty, priceCents } = guessQuickAddUnit(label, {
    basePriceCents: centsOf(form.basePrice) ?? 0,
    purchaseQty: numberOf(form.purchaseQty),
    purchaseCostCents: centsOf(form.purchaseCost) ?? 0,
    currency,
  });
  const price = priceCents > 0 ? formatCents(priceCents) : '';
  return { id: newId(), name: label, qty: String(qty), price, posEnabled: true, marketplaceEnabled: true };
}

/**
 * Reports the first problem found, from the base unit through the purchase to the rows, and looks
 * at the draft last. The draft must come from this same form, or the message may concern values
 * the user does not see.
 */
export function findFormProblem(form: GuidedForm, draft: UnitsDraft): FormProblem | null {
  const base = normalizeUnitKey(form.baseName);
  const purchase = normalizeUnitKey(form.purchaseName);
  const problem = (title: string, message: string) => ({ title, message });
  if (!base) return problem('Base unit required', 'Choose the smallest unit you sell.');
  if (parseRequiredPriceCents(form.basePrice) === null) return BASE_PRICE_REQUIRED;
  if (hasPurchaseUnit(form)) {
    if (numberOf(form.purchaseQty) <= 1)
      return problem('Purchase quantity', `Enter how many ${base}s are inside one ${purchase} (more than 1).`);
    if (centsOf(form.purchaseCost) === null) return problem('Purchase cost', `Enter the cost of one ${purchase}.`);
  }
  for (const { name, qty, price } of form.packs) {
    if (!name.trim()) return problem('Selling unit name', 'Every selling unit needs a name.');
    // Compared only when the base is itself an outer wrapper. With a carton as the base, a "Half
    // Crate" ranks lower, so the carton would hold it and a quantity above 1 would state the
    // relation backwards.
    if (isOutermostUnit(base) && wrapperRank(name) < wrapperRank(base))
      return problem('Selling unit size', `One ${base} holds several of "${name}". Add it under "All settings".`);
    if (numberOf(qty) <= 1) return problem('Selling unit size', `"${name}" must contain more than 1 ${base}.`);
    if (centsOf(price) === null) return problem('Selling unit price', `Set a sell price for "${name}".`);
    // One unit cannot have two sizes: a crate bought as 24 and sold as 12 is refused, since
    // draftFromForm merges both answers into a single pack.
    if (hasPurchaseUnit(form) && isSameName(name, purchase) && numberOf(qty) !== numberOf(form.purchaseQty))
      return problem('Selling unit size', `"${name}" must hold as many ${base}s as the one you buy.`);
  }
  // Half a loaf has no size here, and limits and bulk prices no field.
  const left = findDraftProblem(draft);
  // The extra sentence points to the full editor because the draft's rules may concern a value
  // that has no field in this form.
  return left && problem(left.title, `${left.message} What isn’t asked here is under "All settings".`);
}

/** A unit that the product has already keeps what this form doesn't ask: its limits, fractions and bulk prices. */
export function draftFromForm(form: GuidedForm, before: UnitsDraft, pool: readonly GlobalUnitChoice[]): UnitsDraft {
  // Gives back the earlier pack object itself when the name matches, so later identity checks
  // work. A new card starts as not bought; the purchase step turns buying on where needed.
  const cardNamed = (name: string): UnitCardDraft =>
    before.packs.find((pack) => isSameName(pack.name, name)) ??
    newUnitCard(unitChoiceNamed(pool, name), { allowBuying: false });
  // Tells a pack the user took out from one the form never showed. Sold packs, the largest bought
  // one and those named in a row were asked about, so if absent from the form they are dropped;
  // others are kept.
  const isAskedAbout = (pack: UnitCardDraft) =>
    pack.allowSelling || pack === boughtPackOf(before) || form.packs.some(({ name }) => isSameName(name, pack.name));
  const packs = [
    ...form.packs.map(({ id, name, price, ...row }) => {
      const card = cardNamed(name);
      // The former purchase pack loses its buying flag here and gets it back below if it is still
      // the purchase unit. Other bought packs keep theirs.
      const allowBuying = card.allowBuying && card !== boughtPackOf(before);
      // The row's id and name are left out, so the card's own stay. What remains in row is the
      // quantity and the two channel flags, and it must come after the card to win.
      return { ...card, ...row, sellPrice: price, allowSelling: true, allowBuying };
    }),
    ...before.packs.filter((pack) => !isAskedAbout(pack)),
  ];
  // With an unchanged name the base card is kept whole; with a new one withUnit puts the chosen
  // unit on it.
  const known = isSameName(form.baseName, before.base.name);
  const base = {
    ...(known ? before.base : withUnit(before.base, unitChoiceNamed(pool, form.baseName))),
    sellPrice: form.basePrice,
  };
  // Without a purchase there is no cost to spread, so neither costOfOne nor withFollowingCosts
  // comes into play.
  if (!hasPurchaseUnit(form)) return { ...before, base, packs };

  const bought = { qty: form.purchaseQty, buyCost: form.purchaseCost, costManual: true, allowBuying: true };
  // Searched in the new list, so a purchase unit that is also sold gets its cost in place.
  // Otherwise a card is appended that is bought but not sold.
  const listed = packs.find((pack) => isSameName(pack.name, form.purchaseName));
  // Rounded to whole cents: 96.00 for 24 gives 9600 / 24 = 400. The quantity must be above 0 for
  // this; findFormProblem reports 1 or less before it looks at the draft.
  const costOfOne = formatCents(Math.round((centsOf(bought.buyCost) ?? 0) / numberOf(bought.qty)));
  const draft = {
    ...before,
    base: { ...base, buyCost: costOfOne, costManual: true },
    packs: listed
      ? packs.map((pack) => (pack === listed ? { ...pack, ...bought } : pack))
      : [...packs, { ...cardNamed(form.purchaseName), ...bought, allowSelling: false }],
  };
  return withFollowingCosts(draft, before);
}
