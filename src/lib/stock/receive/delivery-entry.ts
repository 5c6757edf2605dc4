import { dollarsToCents, unformatMoney } from '@/lib/money';
import { addBaseQuantities, roundBaseQuantity } from '@/lib/quantities/base';
import {
  baseUom,
  type DraftLine,
  isFilled,
  onlyQty,
  type ProductsById,
  type StockloomProduct,
  type StockloomUom,
  uomById,
  uomQtyToBase,
} from '@/lib/stock/workspace';
import type { ReceiveFlatLine } from './lines';

// A delivery whose costs are typed, one buying unit a line.

export interface DeliveryLine extends DraftLine {
  /** Of one of the unit, as typed. Until then it is what the unit usually costs. */
  cost?: string;
}

type Costed = Pick<StockloomProduct, 'unitCostGhs' | 'unitPriceGhs'>;

/** Where no cost is known, the goods are taken to cost this share of their price. */
const COST_OF_PRICE = 0.7;

/** The product with the units in which it is bought, else with its base unit. */
export function inBuyingUnits(product: StockloomProduct): StockloomProduct {
  const bought = product.uoms.flatMap((unit) => (unit.buying ? [{ ...unit, label: unit.buying.name }] : []));
  const [first = { ...baseUom(product), label: 'Base Unit' }, ...others] = bought;
  return { ...product, uoms: [first, ...others] };
}

/** Of a product in its buying units, as all that follows. */
export const defaultBuyingUnit = ({ uoms }: Pick<StockloomProduct, 'uoms'>): StockloomUom =>
  uoms.find((unit) => unit.buying?.isUsual) ?? uoms.find((unit) => unit.factor === 1) ?? uoms[0];

/** What one of the unit costs, in cents: its own cost, else worked out from another unit's, the product's or its price. */
export function resolveUnitCostCents(
  unit: StockloomUom,
  units: readonly StockloomUom[],
  { unitCostGhs, unitPriceGhs }: Costed,
): number {
  const costOf = ({ buying }: StockloomUom) => Math.max(0, buying?.costCents ?? 0);
  if (costOf(unit) > 0) return Math.round(costOf(unit));
  const known = units.find((other) => costOf(other) > 0);
  if (known) return Math.round((costOf(known) / known.factor) * unit.factor);
  if (unitCostGhs > 0) return Math.round(unitCostGhs * 100 * unit.factor);
  return unitPriceGhs > 0 ? Math.round(dollarsToCents(unitPriceGhs) * COST_OF_PRICE * unit.factor) : 0;
}

/** In cents; null when nothing is typed, and not a number when it is none. */
function typedCostCents(text: string): number | null {
  const plain = unformatMoney(text).trim();
  if (plain === '') return null;
  return /^\d*\.?\d*$/.test(plain) ? dollarsToCents(Number(plain)) : Number.NaN;
}

export const deliveryUnit = (product: StockloomProduct, { uomId = '' }: DeliveryLine): StockloomUom =>
  uomById(product, uomId) ?? defaultBuyingUnit(product);

/** An unknown cost stays empty: 0 would say that the goods were a present. */
export function deliveryCostText(product: StockloomProduct, line: DeliveryLine): string {
  if (line.cost !== undefined) return line.cost;
  const cents = resolveUnitCostCents(deliveryUnit(product, line), product.uoms, product);
  return cents > 0 ? (cents / 100).toFixed(2) : '';
}

export const deliveryBaseQty = (product: StockloomProduct, line: DeliveryLine): number =>
  Math.max(0, roundBaseQuantity(onlyQty(line) * deliveryUnit(product, line).factor));

/** What one of the unit costs, in cents; null when that is unknown, and not a number when none was typed. */
export const deliveryCostCents = (product: StockloomProduct, line: DeliveryLine): number | null =>
  typedCostCents(deliveryCostText(product, line));

/** In cents; null while its cost is unknown. */
export function deliveryLineCents(product: StockloomProduct, line: DeliveryLine): number | null {
  const cents = (deliveryCostCents(product, line) ?? Number.NaN) * onlyQty(line);
  return Number.isNaN(cents) ? null : Math.round(cents);
}

/** Of the lines whose cost is known. */
export const deliveryTotalCents = (lines: readonly DeliveryLine[], products: ProductsById): number =>
  addBaseQuantities(
    lines.map((line) => {
      const product = products.get(line.productId);
      return product ? deliveryLineCents(product, line) : null;
    }),
  );

interface Delivery {
  supplierId: string;
  placeId: string;
  lines: readonly DeliveryLine[];
}

export function firstDeliveryError({ supplierId, placeId, lines }: Delivery, products: ProductsById): string | null {
  if (!supplierId) return 'Please select a supplier';
  if (!placeId) return 'Please select a destination warehouse';
  const usable = lines.filter(isFilled);
  if (usable.length === 0) return 'Please add at least one valid item';
  for (const { productId, qtyByUom } of usable) {
    const product = products.get(productId);
    if (!product) return 'Items missing UOM or Product ID';
    const quantity = uomQtyToBase(product, qtyByUom);
    if (!quantity.ok) return quantity.message;
  }
  const isWrong = usable.some(({ cost }) => cost !== undefined && Number.isNaN(typedCostCents(cost)));
  return isWrong ? 'Enter each cost as a number, such as 12.50' : null;
}

/** Without `showsCosts` nothing is said of what the goods cost. */
export const flattenDelivery = (
  { supplierId, placeId, lines }: Delivery,
  products: ProductsById,
  showsCosts: boolean,
): ReceiveFlatLine[] =>
  lines.filter(isFilled).flatMap((line) => {
    const product = products.get(line.productId);
    if (!product) return [];
    const cents = showsCosts ? deliveryCostCents(product, line) : null;
    const total = showsCosts ? deliveryLineCents(product, line) : null;
    return {
      supplierId,
      placeId,
      productId: line.productId,
      uomId: deliveryUnit(product, line).id,
      qty: onlyQty(line),
      unitCostGhs: cents === null ? null : cents / 100,
      lineTotalGhs: total === null ? null : total / 100,
    };
  });

/** A delivery leaves the product's cost as it is. Where another was typed, somebody should know, once for each unit. */
export function keptCosts(lines: readonly DeliveryLine[], products: ProductsById) {
  const kept = lines.filter(isFilled).flatMap((line) => {
    const whole = products.get(line.productId);
    const typed = typedCostCents(line.cost ?? '');
    // Goods that came free leave the cost of the others.
    if (!whole || !typed) return [];
    const product = inBuyingUnits(whole);
    const { id, name, uoms } = product;
    const unit = deliveryUnit(product, line);
    const cents = resolveUnitCostCents(unit, uoms, { ...product, unitPriceGhs: 0 });
    if (cents === 0 || cents === typed) return [];
    const held = [unit, ...uoms].find(({ buying }) => buying?.costCents) ?? baseUom(whole);
    const unitName = uoms.length > 1 || unit.factor !== 1 ? `${name} (${unit.label})` : name;
    const cost = {
      kind: 'cost' as const,
      productId: id,
      uomId: unit.id,
      unitName,
      label: `the cost of ${unitName}`,
      cents,
      newCents: typed,
      /** The unit's own cost, or that from which it is worked out. */
      held: { uomId: held.id, cents: held.buying?.costCents || Math.round(product.unitCostGhs * 100) },
    };
    return [[`${id}:${unit.id}`, cost] as const];
  });
  return [...new Map(kept).values()];
}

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
