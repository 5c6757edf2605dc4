/*
 * Makes cart lines from catalogue products and prices them again when the quantity, the partner's
 * book, an agreement or the catalogue changes. `price_source` says where a line's price comes
 * from: an agreement stands above the book, and the book above the public price. The public price,
 * its base and the tiers are kept on the line as well, so it can be priced without its product.
 * Lines are copied, not changed in place, and the repricing functions hand back the same record
 * when nothing differs, so callers can compare by identity.
 */
import type { CatalogProduct, PriceTier, SellOption } from '@/lib/catalog/product';
import { bookPriceForLine } from '@/lib/pricing/partner-book';
import { resolvePosUnitPriceCents, tierPriceCents, tiersBeside } from '@/lib/pricing/unit-price';
import { roundBaseQuantity } from '@/lib/quantities/base';
import type { AgreedPriceApproval, CartLine, PartnerPricing } from './records';
import { getMinSellQuantity } from './sell-quantity';
import { isMeasureUnit } from './unit-quantity';

const NO_LONGER_SOLD_REASON = 'No longer sold here';

/** "authoritative": what the catalogue lacks isn't sold any more. "none": there is no catalogue to tell. */
export type CatalogRepriceMode = 'authoritative' | 'none';

export interface AgreedPriceLine {
  id: string;
  unitPriceCents: number;
  /**
   * What the line goes back to when the agreement ends. It also becomes the public price of a line
   * that carries none.
   */
  priorUnitPriceCents: number;
  unitCostCents: number | null;
}

/**
 * One id for each product and unit, so the same product by the piece and by the box makes two
 * lines. Without a unit it ends in ":base".
 */
const cartLineId = (productId: string, uomId: string | null | undefined): string => `${productId}:${uomId ?? 'base'}`;

/**
 * Both fields hold the same unit price and have to move together, so prices are set through here.
 */
const priced = (cents: number) => ({ price_cents: cents, selected_unit_price_cents: cents });

const publicBaseOf = (line: CartLine): number =>
  line.public_base_unit_price_cents ?? line.public_unit_price_cents ?? line.price_cents;

/** By the same order as the catalogue's: a line has one price, whichever of the two was asked last. */
const ownPublicPrice = (line: CartLine, quantity: number): number =>
  tierPriceCents(tiersBeside(line.is_discounted ? publicBaseOf(line) : null, line.price_tiers), quantity) ??
  publicBaseOf(line);

/**
 * Tiers belong to one unit: what ten pieces cost says nothing about ten boxes.
 */
const tiersOfUnit = (tiers: readonly PriceTier[], uomId: string | null) =>
  tiers.filter((tier) => tier.uom_id === uomId);

/** The line that the product would make in this unit, at its least quantity. */
export function newCartLine(
  product: CatalogProduct,
  sellOption: SellOption | null,
  pricing: PartnerPricing | null,
): CartLine {
  const uomId = sellOption?.uom_id ?? product.base_uom_id ?? null;
  // The unit's names stay null where naming it would tell the cashier nothing; the unit's id is
  // stored either way.
  const named = sellOption && needsNaming(product, sellOption) ? sellOption : null;
  const quantity = getMinSellQuantity(sellOption);
  const priceTiers = tiersOfUnit(product.price_tiers ?? [], uomId);
  // The public price is asked for at the least quantity, with the unit's tiers. The base below is
  // asked for without either, and `ownPublicPrice` falls back on it when no tier applies.
  const publicPrice = resolvePosUnitPriceCents({ product, sellOption, quantity, priceTiers }).unitPriceCents;
  const base = resolvePosUnitPriceCents({ product, sellOption });
  // Null means that the book has no price for this product and unit. A book price of 0 is a price
  // and is kept.
  const bookPrice = bookPriceForLine(pricing, product.id, uomId);
  const unit = unitRulesOf(product, sellOption);
  return {
    id: cartLineId(product.id, uomId),
    product_id: product.id,
    name: product.name,
    ...priced(bookPrice ?? publicPrice),
    ...counted(unit, quantity),
    ...unit,
    selected_uom_id: uomId,
    selected_uom_name: named?.uom_name ?? null,
    selected_uom_abbreviation: named?.uom_abbreviation ?? null,
    selected_uom_label: named?.display_name || named?.uom_name || null,
    measure: isMeasureUnit(sellOption) ? sellOption?.uom_abbreviation : null,
    price_source: bookPrice === null ? 'public' : 'price_book',
    public_unit_price_cents: publicPrice,
    public_base_unit_price_cents: base.unitPriceCents,
    is_discounted: base.isDiscount,
    price_tiers: priceTiers,
    base_uom_id: product.base_uom_id ?? null,
    sku: product.sku ?? null,
    barcode: product.barcode ?? null,
    stock_quantity: product.stock_quantity ?? null,
    image_url: product.image_url ?? null,
    image_path: product.image_path ?? null,
  };
}

/**
 * Without an option the unit counts as one base unit, with no limits and no fractions. The tax
 * exemption comes from the product, and both 1 and true count as exempt.
 */
const unitRulesOf = (product: CatalogProduct, option: Partial<SellOption> | null) => ({
  conversion_factor: option?.conversion_factor ?? 1,
  min_sell_quantity: option?.min_sell_quantity ?? null,
  max_sell_quantity: option?.max_sell_quantity ?? null,
  is_fractional: option?.is_fractional ?? false,
  is_weighed: option?.is_weighed,
  tax_exempt: Number(product.tax_exempt) === 1,
});

/** The same record when the unit is as it was. */
function inUnit(line: CartLine, unit: ReturnType<typeof unitRulesOf>): CartLine {
  // When a rule differs, the base quantity is counted anew too: two boxes go from 24 to 20 if the
  // factor drops from 12 to 10.
  const isAsBefore = UNIT_RULES.every((field) => unit[field] === line[field]);
  return isAsBefore ? line : { ...line, ...unit, ...counted(unit, line.quantity) };
}

/**
 * Has to name every field that `unitRulesOf` returns. The type check refuses unknown names but
 * doesn't notice a missing one, and a change in that field alone would then be passed over.
 */
const UNIT_RULES = [
  'conversion_factor',
  'min_sell_quantity',
  'max_sell_quantity',
  'is_fractional',
  'is_weighed',
  'tax_exempt',
] as const satisfies readonly (keyof ReturnType<typeof unitRulesOf>)[];

/**
 * One option, in the base unit, with factor 1 and at the product's own price needs no name. Any
 * one difference is enough to need one.
 */
function needsNaming(product: CatalogProduct, option: SellOption): boolean {
  return (
    (product.sell_options?.length ?? 0) > 1 ||
    (Boolean(product.base_uom_id) && option.uom_id !== product.base_uom_id) ||
    (option.conversion_factor ?? 1) !== 1 ||
    (option.sell_price_cents ?? product.price_cents) !== product.price_cents
  );
}

/**
 * Three boxes of 12 give a quantity of 3 and a base quantity of 36. A missing factor counts as 1.
 */
const counted = (line: Pick<CartLine, 'conversion_factor'>, quantity: number) => ({
  quantity,
  selected_quantity: quantity,
  base_quantity: roundBaseQuantity(quantity * (line.conversion_factor ?? 1)),
});

/** Sets the quantity and picks the price anew. An agreement covers no more than the quantity that it was made for. */
export function applyQuantityToCartLine(line: CartLine, quantity: number): CartLine {
  if (line.price_source === 'agreed') {
    // An agreement made for 10 still holds at 8 and ends at 12. Without an approved quantity it
    // covers any.
    const isCovered = quantity <= (line.agreed_approved_quantity ?? quantity);
    // Clearing puts back the source from before the agreement, which `agreePriceOnLine` doesn't
    // record as "agreed", so the second call takes the path below.
    return isCovered
      ? { ...line, ...counted(line, quantity) }
      : applyQuantityToCartLine(clearAgreedFieldsOnLine(line), quantity);
  }
  const publicPrice = ownPublicPrice(line, quantity);
  // A book price doesn't move with the quantity, while a public one follows its tiers. The public
  // price is brought up to date in both cases, so it is right when the book no longer applies.
  const price = line.price_source === 'price_book' ? line.price_cents : publicPrice;
  return { ...line, ...counted(line, quantity), ...priced(price), public_unit_price_cents: publicPrice };
}

/**
 * Agreeing a second time keeps the source from before the first agreement: a book line agreed
 * twice still goes back to "price_book". The agreement is tied to the quantity that the line has
 * now, so set the quantity first.
 */
export function agreePriceOnLine(line: CartLine, entry: AgreedPriceLine, approval: AgreedPriceApproval): CartLine {
  return {
    ...line,
    ...priced(entry.unitPriceCents),
    price_source: 'agreed',
    prior_unit_price_cents: entry.priorUnitPriceCents,
    prior_price_source: (line.price_source === 'agreed' ? line.prior_price_source : line.price_source) ?? 'public',
    unit_cost_cents: entry.unitCostCents,
    public_unit_price_cents: line.public_unit_price_cents ?? entry.priorUnitPriceCents,
    agreed_approver_user_id: approval.approverUserId,
    agreed_approved_at: approval.approvedAt,
    agreed_approved_quantity: line.quantity,
  };
}

/** Back to the price before, unless that was picked for another quantity: two pieces don't get the price of ten. */
export function clearAgreedFieldsOnLine(line: CartLine): CartLine {
  if (line.price_source !== 'agreed') return line;
  // The earlier source becomes null here, not undefined, and `hasLostAgreement` depends on that.
  const cleared: CartLine = {
    ...line,
    ...priced(line.prior_unit_price_cents ?? line.public_unit_price_cents ?? line.price_cents),
    price_source: line.prior_price_source ?? 'public',
    prior_unit_price_cents: null,
    prior_price_source: null,
    unit_cost_cents: null,
    agreed_approver_user_id: null,
    agreed_approved_at: null,
    agreed_approved_quantity: null,
  };
  // Agreed at 10 and now at 2, a public line is priced anew for 2, because the earlier price may
  // be the tier for 10. With no approved quantity on record, the earlier price stands.
  const hasSameQuantity = (line.agreed_approved_quantity ?? line.quantity) === line.quantity;
  return hasSameQuantity ? cleared : applyQuantityToCartLine(cleared, line.quantity);
}

/**
 * Null is left behind by a cleared agreement; on a line from `newCartLine` the field is undefined.
 * Loosening this to a check for "empty" would report lines that never had an agreement.
 */
export const hasLostAgreement = (line: CartLine): boolean =>
  line.price_source !== 'agreed' && line.prior_price_source === null;

/** A line whose agreement ends with this quantity gets the book of now, which may not be the one that it had before. */
export function changeLineQuantity(line: CartLine, quantity: number, pricing: PartnerPricing | null): CartLine {
  const next = applyQuantityToCartLine(line, quantity);
  // A line that wasn't agreed keeps the book price it has; only the end of an agreement asks the
  // book again.
  if (line.price_source !== 'agreed') return next;
  // If the agreement still covers the new quantity, the line is still "agreed" and comes back from
  // here as it is.
  return priceLineWithBook(next, next.public_unit_price_cents, pricing, publicBaseOf(next));
}

/** The same record when none of its prices and tiers changes. An agreed line never does. */
export function priceLineWithBook(
  line: CartLine,
  publicPrice: number,
  pricing: PartnerPricing | null,
  publicBase = publicPrice,
  { tiers = line.price_tiers, isDiscounted = line.is_discounted ?? false } = {},
): CartLine {
  if (line.price_source === 'agreed') return line;
  const bookPrice = bookPriceForLine(pricing, line.product_id || line.id, line.selected_uom_id);
  const next: CartLine = {
    ...line,
    ...priced(bookPrice ?? publicPrice),
    price_source: bookPrice === null ? 'public' : 'price_book',
    public_unit_price_cents: publicPrice,
    public_base_unit_price_cents: publicBase,
    is_discounted: isDiscounted,
    price_tiers: tiers,
  };
  // A tier that the line hasn't reached yet counts too: the next tap may reach it.
  const hasSameTiers = JSON.stringify(tiers) === JSON.stringify(line.price_tiers);
  // A missing discount flag equals false, so older lines don't count as changed for lacking it.
  const isAsBefore = hasSameTiers && isDiscounted === (line.is_discounted ?? false);
  return isAsBefore && PRICE_FIELDS.every((field) => next[field] === line[field]) ? line : next;
}

/**
 * The price fields that `priceLineWithBook` writes. Tiers and the discount flag are compared
 * separately there, since an array and a missing flag can't be compared with a plain `===`.
 */
const PRICE_FIELDS = [
  'price_cents',
  'selected_unit_price_cents',
  'price_source',
  'public_unit_price_cents',
  'public_base_unit_price_cents',
] as const;

/** The same list when no line changes. */
export function repriceCartItems(
  lines: CartLine[],
  catalog: readonly CatalogProduct[],
  pricing: PartnerPricing | null = null,
  { catalog: mode = 'authoritative' }: { catalog?: CatalogRepriceMode } = {},
): { items: CartLine[]; changed: CartLine[] } {
  const wanted = new Set(lines.map((line) => line.product_id || line.id));
  // Only products in the cart go into the map, however large the catalogue is.
  const products = new Map(catalog.filter(({ id }) => wanted.has(id)).map((product) => [product.id, product]));
  const repriced = lines.map((line) => {
    const product = products.get(line.product_id || line.id);
    const isSold = product !== undefined && sellsUnitOf(product, line);
    // A line whose product or unit isn't found is priced from its own stored tiers and public
    // base, so a change of book still reaches it.
    const next = isSold
      ? priceFromCatalog(line, product, pricing)
      : priceLineWithBook(line, ownPublicPrice(line, line.quantity), pricing, publicBaseOf(line));
    // With mode "none" a reason already on the line is neither set nor removed.
    return mode === 'authoritative' ? marked(next, isSold) : next;
  });
  return {
    items: repriced.every((line, index) => line === lines[index]) ? lines : repriced,
    changed: repriced.filter((line, index) => line.price_cents !== lines[index]?.price_cents),
  };
}

const optionOf = (product: CatalogProduct, line: CartLine) =>
  product.sell_options?.find(({ uom_id }) => uom_id === line.selected_uom_id);

/**
 * The base unit, or no unit at all, counts as sold whenever the product is there, even if no
 * option lists it.
 */
const sellsUnitOf = (product: CatalogProduct, line: CartLine): boolean =>
  !line.selected_uom_id || line.selected_uom_id === product.base_uom_id || optionOf(product, line) !== undefined;

function priceFromCatalog(stored: CartLine, product: CatalogProduct, pricing: PartnerPricing | null): CartLine {
  // Unit rules come first and prices second. An agreed line therefore takes new limits and a new
  // factor, while `priceLineWithBook` leaves its price alone.
  const unit = { product, sellOption: optionOf(product, stored) };
  // A base unit that the till has stopped selling is sold on here, as it was rung up.
  const line = inUnit(stored, unitRulesOf(product, unit.sellOption ?? { ...stored, conversion_factor: 1 }));
  // An empty list from the catalogue clears the line's tiers; only a missing one falls back on
  // those it has.
  const priceTiers = tiersOfUnit(
    product.price_tiers ?? line.price_tiers ?? [],
    line.selected_uom_id ?? product.base_uom_id,
  );
  const publicPrice = resolvePosUnitPriceCents({ ...unit, quantity: line.quantity, priceTiers }).unitPriceCents;
  // Without a usable price the line keeps its old one, but with the new unit rules.
  if (!Number.isFinite(publicPrice)) return line;
  const base = resolvePosUnitPriceCents(unit);
  return priceLineWithBook(line, publicPrice, pricing, base.unitPriceCents, {
    tiers: priceTiers,
    isDiscounted: base.isDiscount,
  });
}

function marked(line: CartLine, isSold: boolean): CartLine {
  // Already marked as it should be: the same record goes back, which lets the whole list stay the
  // same.
  if (isSold === !line.unavailable_reason) return line;
  // The field is taken out rather than set to undefined, so a line that is sold again has no trace
  // of it.
  const { unavailable_reason: _back, ...available } = line;
  return isSold ? available : { ...line, unavailable_reason: NO_LONGER_SOLD_REASON };
}
