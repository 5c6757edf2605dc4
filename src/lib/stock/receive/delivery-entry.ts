import { dollarsToCents, unformatMoney } from '@/lib/money';
import { addBaseQuantities, roundBaseQuantity } from '@/lib/quantities/base';
import { baseUom, type DraftLine, type StockloomProduct } from '@/lib/stock/workspace';
import type { ReceiveFlatLine } from './lines';

// A delivery whose costs are typed, one buying unit a line.

/** One unit of a product's stack. */
export interface BuyingUnit {
  uom_id: string;
  uom_name?: string | null;
  uom_abbr?: string | null;
  display_name?: string | null;
  conversion_factor?: number | null;
  allow_buying?: boolean;
  is_default_buy?: boolean;
  is_fractional?: boolean;
  /** Of one of this unit. */
  buy_cost_cents?: number | null;
  deleted_at?: string | null;
}

export interface DeliveryLine extends DraftLine {
  units: readonly BuyingUnit[];
  /** The unit in which the line is bought; its quantity is the only one in `qtyByUom`. */
  uomId: string;
  /** Of one of the unit, as typed. Empty when nobody has said. */
  cost: string;
}

type Costed = Pick<StockloomProduct, 'unitCostGhs' | 'unitPriceGhs'>;

/** Where no cost is known, the goods are taken to cost this share of their price. */
const COST_OF_PRICE = 0.7;

export const factorOf = (unit?: BuyingUnit): number => Number(unit?.conversion_factor) || 1;

export const buyingUnitLabel = (unit: BuyingUnit | undefined): string =>
  unit?.display_name || unit?.uom_name || unit?.uom_abbr || 'Unit';

/** A product that is bought in none of its units is bought in its base unit. */
export function buyingUnitsOf(product: Pick<StockloomProduct, 'uoms'>, stack: readonly BuyingUnit[]): BuyingUnit[] {
  const bought = stack.filter((unit) => unit.allow_buying !== false && !unit.deleted_at);
  if (bought.length > 0) return bought;
  const { id, isFractional } = baseUom(product);
  return [
    {
      uom_id: id,
      uom_name: 'Base Unit',
      uom_abbr: 'base',
      conversion_factor: 1,
      is_default_buy: true,
      is_fractional: isFractional,
    },
  ];
}

export const defaultBuyingUnit = (units: readonly BuyingUnit[]): BuyingUnit | undefined =>
  units.find((unit) => unit.is_default_buy) ?? units.find((unit) => factorOf(unit) === 1) ?? units[0];

/** What one of the unit costs, in cents: its own cost, else worked out from another unit's, the product's or its price. */
export function resolveUnitCostCents(
  unit: BuyingUnit | undefined,
  units: readonly BuyingUnit[],
  { unitCostGhs, unitPriceGhs }: Costed,
): number {
  const costOf = ({ buy_cost_cents }: BuyingUnit) => Math.max(0, buy_cost_cents ?? 0);
  if (unit && costOf(unit) > 0) return Math.round(costOf(unit));
  const factor = factorOf(unit);
  const known = unit && units.find((other) => costOf(other) > 0 && Number(other.conversion_factor) > 0);
  if (known) return Math.round((costOf(known) / factorOf(known)) * factor);
  if (unitCostGhs > 0) return Math.round(unitCostGhs * 100 * factor);
  return unitPriceGhs > 0 ? Math.round(dollarsToCents(unitPriceGhs) * COST_OF_PRICE * factor) : 0;
}

/** An unknown cost stays empty: 0 would say that the goods were a present. */
export function unitCostText(...from: Parameters<typeof resolveUnitCostCents>): string {
  const cents = resolveUnitCostCents(...from);
  return cents > 0 ? (cents / 100).toFixed(2) : '';
}

/** In cents; null when nothing is typed, and not a number when it is none. */
function typedCostCents(text: string): number | null {
  const plain = unformatMoney(text).trim();
  if (plain === '') return null;
  return /^\d*\.?\d*$/.test(plain) ? dollarsToCents(Number(plain)) : Number.NaN;
}

export const deliveryUnit = (line: DeliveryLine): BuyingUnit | undefined =>
  line.units.find((unit) => unit.uom_id === line.uomId) ?? line.units[0];

export const deliveryQty = (line: DeliveryLine): number => line.qtyByUom[line.uomId] ?? 0;

export const deliveryBaseQty = (line: DeliveryLine): number =>
  Math.max(0, roundBaseQuantity(deliveryQty(line) * factorOf(deliveryUnit(line))));

/** In cents; null while its cost is unknown. */
export function deliveryLineCents(line: DeliveryLine): number | null {
  const cents = (typedCostCents(line.cost) ?? Number.NaN) * deliveryQty(line);
  return Number.isNaN(cents) ? null : Math.round(cents);
}

/** Of the lines whose cost is known. */
export const deliveryTotalCents = (lines: readonly DeliveryLine[]): number =>
  addBaseQuantities(lines.map(deliveryLineCents));

/** Also those whose quantity their unit will refuse. */
export const usableDeliveryLines = (lines: readonly DeliveryLine[]): DeliveryLine[] =>
  lines.filter((line) => line.productId !== '' && deliveryQty(line) !== 0);

export function firstDeliveryError(delivery: {
  supplierId: string;
  placeId: string;
  lines: readonly DeliveryLine[];
}): string | null {
  if (!delivery.supplierId) return 'Please select a supplier';
  if (!delivery.placeId) return 'Please select a destination warehouse';
  const usable = usableDeliveryLines(delivery.lines);
  if (usable.length === 0) return 'Please add at least one valid item';
  if (usable.some((line) => !deliveryUnit(line))) return 'Items missing UOM or Product ID';
  const isWrong = usable.some((line) => Number.isNaN(typedCostCents(line.cost)));
  return isWrong ? 'Enter each cost as a number, such as 12.50' : null;
}

/** Without `showsCosts` nothing is said of what the goods cost. */
export const flattenDelivery = (
  { supplierId, placeId, lines }: { supplierId: string; placeId: string; lines: readonly DeliveryLine[] },
  showsCosts: boolean,
): ReceiveFlatLine[] =>
  usableDeliveryLines(lines).map((line) => {
    const cents = showsCosts ? typedCostCents(line.cost) : null;
    const total = showsCosts ? deliveryLineCents(line) : null;
    return {
      supplierId,
      placeId,
      productId: line.productId,
      uomId: line.uomId,
      qty: deliveryQty(line),
      unitCostGhs: cents === null ? null : cents / 100,
      lineTotalGhs: total === null ? null : total / 100,
    };
  });

const STATUS_LABELS = new Map([
  ['received', 'Received'],
  ['cancelled', 'Cancelled'],
  ['draft', 'Pending'],
  ['ordered', 'Pending'],
  ['', 'Pending'],
]);

export const isDeliveryPosted = (status: string | null | undefined): boolean => status?.toLowerCase() === 'received';

export const deliveryStatusLabel = (status: string | null | undefined): string =>
  STATUS_LABELS.get(status?.toLowerCase() ?? '') ?? String(status).toUpperCase();
