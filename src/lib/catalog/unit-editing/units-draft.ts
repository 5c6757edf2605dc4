import { newId } from '@/lib/ids';
import { isOutermostUnit } from '@/lib/intake/packaging-text';
import { dollarsToCents, formatCurrency, payableCents } from '@/lib/money';
import { parseOptionalCostCents, parsePositiveNumber, parseRequiredPriceCents } from '@/lib/money/typed-amount';
import { positiveQuantity } from '@/lib/quantities/typed';
import { followingCosts, type UnitCost } from '../following-costs';
import type { TierRecord } from '../tier-save';
import type { StackEntry } from '../unit-stack';
import { defaultFractionalForUnitType } from '../units';
import { persistedTier, tierBelongsToPack, type VolumeTierDraft } from '../volume-tiers/tier-draft';
import { quantityRange } from '../workspace/price-sources';
import { amountText, autoPackAmount } from './economics';
import { buildPayloadFromStack, type SellingUnit, type UomConfiguratorPayload } from './payload';
import type { UnitPreset } from './presets';
import { orderLimitOf } from './summaries';
import { type GlobalUnitChoice, normalizeUnitKey, unitChoiceNamed } from './unit-choices';

/** A product's units and volume prices as they are stored. */
export interface StoredUnits {
  productName: string;
  baseUomId: string | null;
  priceCents: number | null;
  costCents: number | null;
  stack: (StackEntry & { uom_name?: string | null })[];
  tiers: TierRecord[];
  /** By unit: what the open outlet charges instead of the catalog's price. */
  outletPrices: Map<string, number>;
}

/** One unit in the editor. Figures stay the text that was typed until they are saved. */
export interface UnitCardDraft {
  id: string;
  unit: GlobalUnitChoice;
  /** What the product calls it, which needn't be the shared unit's name. */
  name: string;
  /** Base units in one of this unit. */
  qty: string;
  /** Left empty, a pack takes price and cost from the base units that it holds. */
  sellPrice: string;
  buyCost: string;
  /** Somebody typed it since the editor was opened: it follows no other unit's. */
  costManual?: boolean;
  minSell: string;
  maxSell: string;
  allowBuying: boolean;
  allowSelling: boolean;
  isFractional: boolean;
  posEnabled: boolean;
  marketplaceEnabled: boolean;
  warehouseEnabled: boolean;
  tiers: VolumeTierDraft[];
}

export interface UnitsDraft {
  /** Of its prices: one that is worked out has to be one that can be paid. */
  currency?: string | null;
  base: UnitCardDraft;
  packs: UnitCardDraft[];
  defaults?: UomConfiguratorPayload['defaults'];
  /** What the open outlet charges for one base unit, where that is a price of its own. */
  outletCents?: number;
}

export const cardsOf = ({ base, packs }: UnitsDraft): UnitCardDraft[] => [base, ...packs];

/** What a scan of the product sells once it is saved so, as `clampDefaultFlag` leaves it. A draft may still lack figures. */
export function tillDefaultOf(draft: UnitsDraft, uomId = draft.defaults?.posUomId): UnitCardDraft | undefined {
  const sold = cardsOf(draft).filter((card) => card.allowSelling && card.posEnabled);
  return sold.find(({ unit }) => unit.id === uomId) ?? sold.find((card) => card === draft.base) ?? sold.at(-1);
}

export const fractionSettings = (isFractional: boolean) => ({ isFractional, minSell: isFractional ? '0.25' : '1' });

export function newUnitCard(unit: GlobalUnitChoice, more: Partial<UnitCardDraft> = {}): UnitCardDraft {
  return {
    id: newId(),
    unit,
    name: unit.name,
    qty: '',
    sellPrice: '',
    buyCost: '',
    maxSell: '',
    allowBuying: true,
    allowSelling: true,
    posEnabled: true,
    marketplaceEnabled: true,
    warehouseEnabled: true,
    tiers: [],
    ...fractionSettings(defaultFractionalForUnitType(unit.type)),
    ...more,
  };
}

/** What is added by hand. A dozen is 12 pieces, and of no use to whoever counts in cartons of 24. */
export function addedUnitCard(unit: GlobalUnitChoice, { base }: UnitsDraft): UnitCardDraft {
  const isTwelve = normalizeUnitKey(unit.name) === 'dozen' && !isOutermostUnit(base.unit.name);
  return newUnitCard(unit, { qty: isTwelve ? '12' : '' });
}

/** The card under another unit. It keeps its limits unless it changes between counted and measured. */
export function withUnit(card: UnitCardDraft, unit: GlobalUnitChoice): UnitCardDraft {
  const isFractional = defaultFractionalForUnitType(unit.type);
  return { ...card, unit, name: unit.name, ...(isFractional !== card.isFractional && fractionSettings(isFractional)) };
}

export function draftFromStored(stored: StoredUnits, pool: readonly GlobalUnitChoice[]): UnitsDraft {
  const payload = buildPayloadFromStack(stored.stack, stored.baseUomId);
  const cardOf = (selling: SellingUnit): UnitCardDraft => {
    const { uomId, displayName, conversionFactor, sellPriceCents, buyCostCents, ...rest } = selling;
    const { minSellQuantity, maxSellQuantity, ...switches } = rest;
    const storedName = stored.stack.find((row) => row.uom_id === uomId)?.uom_name;
    const unit = pool.find(({ id }) => id === uomId) ?? { id: uomId, name: storedName || 'Unit', abbr: '' };
    const card = newUnitCard(unit, {
      ...switches,
      name: displayName || unit.name,
      qty: String(conversionFactor),
      sellPrice: switches.allowSelling === false && !sellPriceCents ? '' : amountText(sellPriceCents),
      buyCost: amountText(buyCostCents),
      minSell: String(minSellQuantity ?? ''),
      maxSell: String(maxSellQuantity ?? ''),
    });
    card.tiers = stored.tiers
      .filter((tier) => tierBelongsToPack(tier.uomId || payload.baseUomId, { id: card.id, uomId }))
      .map((tier, position) => ({ displayOrder: position, ...tier, clientRowId: newId() }));
    return card;
  };
  const base = cardOf({
    ...payload.baseAdvanced,
    uomId: payload.baseUomId,
    displayName: payload.baseDisplayName,
    conversionFactor: 1,
    sellPriceCents: payload.basePriceCents || stored.priceCents || null,
    buyCostCents: payload.baseBuyCostCents ?? stored.costCents,
  });
  const outletCents = stored.outletPrices.get(payload.baseUomId);
  return { base, packs: payload.sellingUnits.map(cardOf), defaults: payload.defaults, outletCents };
}

export function draftFromPreset(preset: UnitPreset, pool: readonly GlobalUnitChoice[]): UnitsDraft {
  const card = (name: string, more: Partial<UnitCardDraft>) => newUnitCard(unitChoiceNamed(pool, name), more);
  const bought = { allowBuying: true, buyCost: amountText(preset.purchaseCostCents) };
  const packs = preset.sellingUnits.map(({ name, qty, priceCents, ...channels }) =>
    card(name, {
      ...channels,
      qty: String(qty),
      sellPrice: amountText(priceCents),
      ...(normalizeUnitKey(name) === normalizeUnitKey(preset.purchaseUnit) ? bought : { allowBuying: false }),
    }),
  );
  if (preset.purchaseUnit.trim() && !packs.some((pack) => pack.allowBuying)) {
    const onlyBought = { ...bought, qty: String(preset.purchaseQty), allowSelling: false, posEnabled: false };
    packs.unshift(card(preset.purchaseUnit, onlyBought));
  }
  return { base: card(preset.baseUnit, { qty: '1', sellPrice: amountText(preset.basePriceCents) }), packs };
}

/**
 * Adds the packs that the product lacks, outermost first; each takes its price from the base units in it. What is smaller
 * than the base unit is no pack: of 6 packs with 12 biscuits each, priced by the pack, the carton holds 6. What is priced by
 * the carton comes in nothing larger.
 */
export function withPacks(
  draft: UnitsDraft,
  packs: readonly { name: string; factor: number }[],
  pool: readonly GlobalUnitChoice[],
): UnitsDraft {
  if (isOutermostUnit(draft.base.unit.name)) return draft;
  const known = new Set(cardsOf(draft).map(({ unit }) => normalizeUnitKey(unit.name)));
  const baseKey = normalizeUnitKey(draft.base.unit.name);
  const baseFactor = packs.find(({ name }) => normalizeUnitKey(name) === baseKey)?.factor ?? 1;
  const added = packs
    .map(({ name, factor }) => ({ name, factor: factor / baseFactor }))
    .filter(({ name, factor }) => factor > 1 && !known.has(normalizeUnitKey(name)))
    .map(({ name, factor }) => newUnitCard(unitChoiceNamed(pool, name), { qty: String(factor) }));
  return added.length ? { ...draft, packs: [...draft.packs, ...added] } : draft;
}

/** What a card's texts come to, in major units. */
export function cardFigures(card: UnitCardDraft, { base, currency }: Pick<UnitsDraft, 'base' | 'currency'>) {
  const factor = card === base ? 1 : positiveQuantity(card.qty);
  const amount = (field: 'sellPrice' | 'buyCost') => {
    const typed = parseOptionalCostCents(card[field]).cents;
    if (typed !== null) return typed / 100;
    const amount = autoPackAmount(parsePositiveNumber(base[field]), factor);
    return amount === null || field === 'buyCost' ? amount : payableCents(dollarsToCents(amount), currency) / 100;
  };
  return {
    factor,
    sell: amount('sellPrice'),
    cost: amount('buyCost'),
    moq: orderLimitOf(card.minSell) ?? 1,
    maxOrder: orderLimitOf(card.maxSell),
  };
}

const costsOf = (draft: UnitsDraft): UnitCost[] =>
  cardsOf(draft).map((card) => ({
    id: card.id,
    factor: card === draft.base ? 1 : positiveQuantity(card.qty),
    cents: parseOptionalCostCents(card.buyCost).cents,
  }));

/** The draft with the costs that follow from those typed in it. Letter by letter they start from the opened ones again. */
export function withFollowingCosts(draft: UnitsDraft, opened: UnitsDraft): UnitsDraft {
  const typed = new Set(cardsOf(draft).flatMap(({ id, costManual }) => (costManual ? id : [])));
  const follows = followingCosts(costsOf(opened), costsOf(draft), typed);
  const settled = (card: UnitCardDraft): UnitCardDraft => {
    const before = cardsOf(opened).find(({ id }) => id === card.id);
    if (!before || card.costManual) return card;
    const cents = follows.get(card.id);
    return { ...card, buyCost: cents === undefined ? before.buyCost : amountText(cents) };
  };
  return { ...draft, base: settled(draft.base), packs: draft.packs.map(settled) };
}

/** Whether a unit that was there before sells for another price. */
export function hasNewPrices(before: UnitsDraft, now: UnitsDraft): boolean {
  const sellOf = (draft: UnitsDraft, card: UnitCardDraft) => cardFigures(card, draft).sell;
  return cardsOf(now).some((card) => {
    const known = cardsOf(before).find(({ unit }) => unit.id === card.unit.id);
    return known !== undefined && card.allowSelling && sellOf(before, known) !== sellOf(now, card);
  });
}

/** Bulk prices above the price of a single one, which may be slips. One that was so before is meant. */
export function dearerTiers(before: UnitsDraft, now: UnitsDraft): string[] {
  const dearerIn = (draft: UnitsDraft) =>
    cardsOf(draft).flatMap((card) => {
      const cents = dollarsToCents(cardFigures(card, draft).sell ?? 0);
      const dearer = card.allowSelling && cents > 0 ? card.tiers.filter((tier) => tier.unitPriceCents > cents) : [];
      return dearer.map((tier) => {
        const price = formatCurrency(tier.unitPriceCents, now.currency);
        return `${card.name} ${quantityRange(tier)}: ${price} each, more than a single one costs.`;
      });
    });
  const known = new Set(dearerIn(before));
  return dearerIn(now).filter((text) => !known.has(text));
}

/** The till charges the price of one base unit for a pack that is stored without a price. Saving the draft ends that. */
export function unpricedPacksOf(stored: UnitsDraft, outletPrices?: ReadonlyMap<string, number>) {
  const { base, packs } = stored;
  const chargedCents = outletPrices?.get(base.unit.id) ?? parseRequiredPriceCents(base.sellPrice) ?? 0;
  return packs
    .filter((pack) => pack.allowSelling && !pack.sellPrice && !outletPrices?.has(pack.unit.id))
    .map(({ name }) => ({ name, chargedCents }));
}

type UnitIdOf = (card: UnitCardDraft) => string;

export function payloadFromDraft(draft: UnitsDraft, unitIdOf: UnitIdOf): UomConfiguratorPayload {
  const sellingUnitOf = (card: UnitCardDraft): SellingUnit => {
    const { factor, sell, cost, maxOrder } = cardFigures(card, draft);
    const { posEnabled, marketplaceEnabled, warehouseEnabled, isFractional, allowBuying, allowSelling } = card;
    return {
      ...{ posEnabled, marketplaceEnabled, warehouseEnabled, isFractional, allowBuying, allowSelling },
      uomId: unitIdOf(card),
      displayName: card.name.trim(),
      unitType: card.unit.type ?? null,
      conversionFactor: factor ?? 0,
      sellPriceCents: allowSelling ? dollarsToCents(sell ?? 0) : null,
      // The cost that the card shows in grey is what a delivery of it is worth.
      buyCostCents: allowBuying && cost !== null ? dollarsToCents(cost) : parseOptionalCostCents(card.buyCost).cents,
      minSellQuantity: orderLimitOf(card.minSell),
      maxSellQuantity: maxOrder,
    };
  };
  const base = sellingUnitOf(draft.base);
  const tillDefault = tillDefaultOf(draft);
  return {
    baseUomId: base.uomId,
    baseUnitType: base.unitType,
    basePriceCents: parseRequiredPriceCents(draft.base.sellPrice) ?? 0,
    baseBuyCostCents: base.buyCostCents,
    baseDisplayName: base.displayName,
    baseAdvanced: base,
    // A pack that was just added may get its id only now.
    defaults: { ...draft.defaults, posUomId: tillDefault && unitIdOf(tillDefault) },
    // Each card says for itself whether it is bought.
    purchaseUnit: null,
    sellingUnits: draft.packs.map(sellingUnitOf),
  };
}

export const tiersFromDraft = (draft: UnitsDraft, unitIdOf: UnitIdOf): TierRecord[] =>
  cardsOf(draft).flatMap((card) => card.tiers.map((tier) => persistedTier({ ...tier, uomId: unitIdOf(card) })));
