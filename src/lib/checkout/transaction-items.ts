import { cartLinePartnerPriceLabel } from '@/lib/cart/partner-labels';
import type { CartLine, PartnerPricing } from '@/lib/cart/records';
import { numberInName } from '@/lib/catalog/product-codes';
import { lineTotalCents } from '@/lib/money/line-total';
import {
  buildTaxBreakdownSnapshot,
  componentsOrSingleRate,
  decomposeInclusiveFlat,
  mergeComponentAmounts,
  type TaxComponent,
} from '@/lib/tax/components';

interface TaxRule {
  components: readonly TaxComponent[];
  /** Of an outlet that has no components. */
  taxRate?: number;
  taxEnabled: boolean;
}

/** A cart line as it is sold, with the tax that is inside its price. */
export function toTransactionItem(
  line: CartLine,
  tax: TaxRule,
  partnerPricing: PartnerPricing | null,
  currencyCode: string,
) {
  const subtotalCents = lineTotalCents(line.price_cents, line.quantity, currencyCode);
  const taxExempt = Boolean(line.tax_exempt);
  const components = tax.taxEnabled ? componentsOrSingleRate(tax.components, tax.taxRate) : tax.components;
  const inside = decomposeInclusiveFlat(subtotalCents, components, { taxEnabled: tax.taxEnabled, taxExempt });
  const priceBookLabel = cartLinePartnerPriceLabel(line, partnerPricing);
  return {
    product_id: line.product_id || line.id,
    product_name: line.name,
    quantity: line.quantity,
    selected_quantity: line.selected_quantity ?? line.quantity,
    base_quantity: line.base_quantity ?? line.quantity,
    conversion_factor: line.conversion_factor ?? 1,
    selected_uom_id: line.selected_uom_id,
    selected_uom_name: line.selected_uom_name,
    selected_uom_abbreviation: line.selected_uom_abbreviation,
    measure: line.measure,
    unit_price_cents: line.price_cents,
    subtotal_cents: subtotalCents,
    tax_cents: inside.taxAmount,
    tax_exempt: taxExempt,
    price_source: line.price_source ?? null,
    public_unit_price_cents: line.public_unit_price_cents ?? null,
    prior_unit_price_cents: line.prior_unit_price_cents ?? null,
    unit_cost_cents: line.unit_cost_cents ?? null,
    agreed_approver_user_id: line.agreed_approver_user_id ?? null,
    agreed_approved_at: line.agreed_approved_at ?? null,
    metadata: {
      tax_components: inside.components,
      tax_exempt: taxExempt,
      ...(priceBookLabel && { price_book_label: priceBookLabel }),
      // What tells it from others of its name, which a receipt mustn't cut.
      sku: numberInName(line),
    },
  };
}

export type TransactionItem = ReturnType<typeof toTransactionItem>;

export const itemsTotalCents = (items: readonly TransactionItem[]): number =>
  items.reduce((sum, item) => sum + item.subtotal_cents, 0);

/** A coupon lowers each tax in the same proportion as the price, and the tax is what those come to. */
export function saleTotals(items: readonly TransactionItem[], chargeCents: number) {
  const totalCents = itemsTotalCents(items) || 1;
  const components = mergeComponentAmounts(...items.map((item) => item.metadata.tax_components)).map((component) => ({
    ...component,
    cents: Math.round((component.cents * chargeCents) / totalCents),
  }));
  const taxCents = components.reduce((sum, { cents }) => sum + cents, 0);
  return {
    subtotal_cents: chargeCents - taxCents,
    tax_cents: taxCents,
    total_cents: chargeCents,
    tax_breakdown: buildTaxBreakdownSnapshot(components),
  };
}
