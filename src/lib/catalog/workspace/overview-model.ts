/*
 * Turns a product's data into what its overview shows: an entry for each live unit, a sentence on
 * packaging and a banner. Prices are built once for the whole product and then shared out by
 * uom_id, while labels, switches and fraction rules are worked out unit by unit. The kind of view
 * decides whether a listing is looked up, and with it which switches and banner apply.
 */
import { countInOne } from '@/lib/quantities/base';
import { pluralUnit } from '@/lib/quantities/packaging';
import {
  isBaseUnit,
  liveUnits,
  type ProductWorkspaceData,
  type UnitRules,
  unitLabelOf,
  type WorkspaceUnit,
} from './data';
import { buildPriceSources, isForEverySale, listingOf, type PriceSource } from './price-sources';
import { allowsFractions, catalogSwitches, type OverviewSwitch, outletSwitches, REASON } from './switches';

export interface OverviewUnit {
  uomId: string;
  label: string;
  factor: number;
  isBase: boolean;
  sold: boolean;
  fractionLabel: string;
  /** The one in force. */
  price: PriceSource | null;
  extraPrices: PriceSource[];
  switches: OverviewSwitch[];
}

export interface ProductOverviewModel {
  packaging: string | null;
  units: OverviewUnit[];
  banner: string | null;
}

export interface OverviewOptions {
  kind: 'store' | 'catalog';
  storeId?: string | null;
  /** Null when they weren't loaded. */
  rules: UnitRules | null;
  online: boolean;
  canEdit: boolean | null;
  canEditFractions?: boolean;
  now?: Date;
}

const factorOf = (unit: WorkspaceUnit) => unit.conversion_factor ?? 0;

/** "1 Carton = 12 Packs, 1 Pack = 6 Pieces" */
export function packagingChain(units: readonly WorkspaceUnit[]): string | null {
  // Reversing the ascending sort puts the later of two units with equal factors first.
  const falling = liveUnits(units)
    .sort((a, b) => factorOf(a) - factorOf(b))
    .reverse();
  const steps = falling.flatMap((larger, at) => {
    const smaller = falling[at + 1];
    // The smallest unit has no partner, and a factor of zero or less can't divide. Factors 12, 6,
    // 6 and 1 give two steps, 12 to 6 and 6 to 1, since the equal pair is skipped.
    if (!smaller || factorOf(smaller) <= 0 || factorOf(smaller) === factorOf(larger)) return [];
    const ratio = countInOne(factorOf(larger), factorOf(smaller));
    return `1 ${unitLabelOf(larger)} = ${ratio} ${pluralUnit(unitLabelOf(smaller), ratio)}`;
  });
  return steps.join(', ') || null;
}

export const fractionRuleLabel = (...of: Parameters<typeof allowsFractions>): string =>
  allowsFractions(...of) ? 'Fractions allowed' : 'Whole only';

export function buildOverviewModel(data: ProductWorkspaceData, options: OverviewOptions): ProductOverviewModel {
  const { kind, rules, now } = options;
  // Without a storeId, an outlet's view takes the first listing.
  const listing = kind === 'store' ? listingOf(data, options.storeId ?? data.listings[0]?.store_id) : undefined;
  const sources = buildPriceSources(data, { storeId: listing?.store_id, now });
  const productActive = data.product.is_active;

  const units = liveUnits(data.units).map((unit): OverviewUnit => {
    const rule = rules?.get(unit.uom_id);
    const setting = { ...options, unit, rule, productActive };
    const prices = sources.filter(({ uomId }) => uomId === unit.uom_id);
    // buildPriceSources gives a sold unit one price that holds for every sale; a unit that isn't
    // sold has no sources and ends up with null.
    const price = prices.find(isForEverySale) ?? null;
    return {
      uomId: unit.uom_id,
      label: unitLabelOf(unit),
      factor: factorOf(unit),
      isBase: isBaseUnit(unit, data.product.base_uom_id),
      sold: unit.allow_selling !== false,
      fractionLabel: fractionRuleLabel(unit, rule),
      price,
      extraPrices: prices.filter((other) => other !== price),
      switches: kind === 'store' ? outletSwitches(setting, listing) : catalogSwitches(setting),
    };
  });
  const paused = productActive ? null : REASON.paused;
  // Not being listed at the outlet is told before a paused product, as there is room for one
  // banner.
  return {
    packaging: packagingChain(data.units),
    units,
    banner: listing?.listed === false ? REASON.notListed : paused,
  };
}
