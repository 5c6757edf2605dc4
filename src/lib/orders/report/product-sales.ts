/*
 * Breaks report rows into lines of goods and sums them by product, for sales value and for the
 * warehouse. buildLineItemRows leaves out cancelled sales and writes each line's computed value
 * into its subtotal, with the currency known. aggregateLineItemsByProduct values its lines once
 * more but without a currency; a subtotal that is already non-zero passes through that second step
 * unchanged. Both summaries group by the same product key.
 */
import { isCfaFranc, payableCents } from '@/lib/money';
import { sumCents, wholeCents } from '@/lib/sales/cents';
import { groupBy } from '@/lib/values/group-by';
import { addQuantities, type OrderReportItem, type OrderReportRow } from './row';
import { unitLabelOf } from './wording';

/** The line of a return has no subtotal of its own; its goods come off the sales value. */
export function productSalesLineValueCents(
  { metadata, quantity, subtotalCents, unitPriceCents }: OrderReportItem,
  currencyCode?: string | null,
): number {
  // All four signs are needed: a refund of a charged line, or any line with a subtotal, keeps the
  // subtotal it has. Otherwise a quantity of -2 at 1500 passes -3000 to payableCents.
  const isUndone =
    metadata?.undo === true && metadata.chargedLineRefund !== true && quantity < 0 && subtotalCents === 0;
  if (!isUndone || !unitPriceCents) return subtotalCents;
  const valueCents = payableCents(quantity * unitPriceCents, currencyCode);
  // Of weighed goods that come back in parts, each part takes the francs that the others leave.
  const givenCents = 0 - wholeCents(metadata.valueCents);
  // The value noted in the metadata is positive, so it was negated above. It wins only within 100
  // cents: computed -33300 and noted 33400 give -33400, while noted 33500 leaves -33300.
  return isCfaFranc(currencyCode) && Math.abs(givenCents - valueCents) <= 100 ? givenCents : valueCents;
}

export type OrderReportLineRow = OrderReportItem & { rowKey: string; order: OrderReportRow };

/** Goods of a cancelled sale were never sold. */
export const buildLineItemRows = (
  orders: readonly OrderReportRow[],
  currencyCode?: string | null,
): OrderReportLineRow[] =>
  orders
    .filter(({ displayStatusKey }) => displayStatusKey !== 'cancelled')
    .sort((a, b) => (a.id < b.id ? -1 : 1))
    .flatMap((order) =>
      order.items.map((item) => ({
        ...item,
        order,
        rowKey: `${order.id}:${item.id}`,
        subtotalCents: productSalesLineValueCents(item, currencyCode),
      })),
    );

/**
 * `||` also passes over an empty id, so lines without one are merged when their names are equal.
 */
export const productSalesGroupKey = (line: OrderReportItem): string => line.productId || line.productName;

export function aggregateLineItemsByProduct(soldLines: readonly OrderReportItem[]) {
  const products = [...groupBy(soldLines, productSalesGroupKey)].map(([key, lines]) => {
    // A line of the till names its unit only where there is a choice.
    const base = lines.find((line) => line.conversionFactor === 1 && unitLabelOf(line));
    // Lines without a unit join the named unit of factor 1, if there is one, rather than forming a
    // group of their own. Larger units come first, judged by the first line of each group: factor
    // 12 before factor 1.
    const units = [...groupBy(lines, (line) => unitLabelOf(line) || (base ? unitLabelOf(base) : ''))].sort(
      ([, [a]], [, [b]]) => (b?.conversionFactor ?? 1) - (a?.conversionFactor ?? 1),
    );
    const prices = [...new Set(lines.map((line) => line.unitPriceCents))];
    const quantity = addQuantities(lines);
    const mixedUom = units.length > 1;
    return {
      key,
      productName: lines[0]?.productName ?? '',
      productSku: lines.find((line) => line.productSku)?.productSku ?? null,
      quantity,
      qtyLabel: mixedUom
        ? units.map(([unit, sold]) => `${addQuantities(sold)} ${unit}`.trim()).join(' · ')
        : `${quantity}`,
      uomLabel: mixedUom ? 'Mixed' : (units[0]?.[0] ?? ''),
      /** Null when it was sold at several prices. */
      unitPriceCents: prices.length > 1 ? null : (prices[0] ?? null),
      salesCents: sumCents(lines, (line) => productSalesLineValueCents(line)),
      orderCount: new Set(lines.map((line) => line.orderId)).size,
      lineCount: lines.length,
    };
  });
  // Best sellers by value come first; equal values are ordered by name.
  return products.sort((a, b) => b.salesCents - a.salesCents || a.productName.localeCompare(b.productName));
}

export type ProductSalesRow = ReturnType<typeof aggregateLineItemsByProduct>[number];

/**
 * Each order passed in counts here, whatever its status, so the caller chooses which orders
 * belong.
 */
export function buildWarehouseProductRows(orders: readonly OrderReportRow[]) {
  const lines = orders.flatMap((order) => order.items.map((item) => ({ ...item, order })));
  // An empty array in flatMap adds nothing, which removes null and empty names before the Set
  // removes duplicates.
  const distinct = (names: (string | null)[]) => [...new Set(names.flatMap((name) => name || []))];
  return [...groupBy(lines, productSalesGroupKey)]
    .map(([key, sold]) => ({
      key,
      productName: sold[0]?.productName ?? '',
      quantity: addQuantities(sold),
      orderCount: sold.length,
      institutions: distinct(sold.map(({ order }) => order.institutionName)),
      orderReferences: distinct(sold.map(({ order }) => order.id)),
      customerNames: distinct(sold.map(({ order }) => order.customerName)),
    }))
    .sort((a, b) => b.quantity - a.quantity);
}

export type WarehouseProductRow = ReturnType<typeof buildWarehouseProductRows>[number];

export const canOpenLegacySalesRecords = (can: (resource: string, action: string) => boolean) =>
  can('settings', 'read');
