/*
 * Defines a sale line in the form the sale writer works with, and maps it to the snake_case row
 * that goes to the server. The mapping fills gaps in the optional fields, so callers may leave
 * them out.
 */
import { roundBaseQuantity } from '@/lib/quantities/base';

/** One line as the sale writer takes it. */
export interface SaleLineInput {
  id?: string | null;
  productId?: string | null;
  productName: string;
  quantity: number;
  /** In the unit that was sold. */
  selectedQuantity?: number;
  /** In the product's base unit: what leaves the shelf. */
  baseQuantity?: number;
  conversionFactor?: number;
  selectedUomId?: string | null;
  selectedUomName?: string | null;
  selectedUomAbbreviation?: string | null;
  unitPriceCents: number;
  subtotalCents: number;
  taxCents?: number;
  priceSource?: 'price_book' | 'public' | 'agreed' | null;
  publicUnitPriceCents?: number;
  priorUnitPriceCents?: number;
  unitCostCents?: number;
  agreedApproverUserId?: string | null;
  agreedApprovedAt?: string | null;
  metadata?: Readonly<Record<string, unknown>> | null;
}

/** A line by the names of its table, as it goes to the server. */
export function serializeItem(line: SaleLineInput & { id: string }) {
  // The line's own id stands in for a missing product id. A missing base quantity falls back to
  // the plain quantity without applying the conversion factor, so a line sold in a larger unit has
  // to bring its baseQuantity. The sku and barcode are lifted out of the metadata and stay
  // undefined when it has none.
  return {
    id: line.id,
    product_id: line.productId ?? line.id,
    product_name: line.productName,
    quantity: line.quantity,
    selected_quantity: line.selectedQuantity ?? line.quantity,
    base_quantity: roundBaseQuantity(line.baseQuantity ?? line.quantity),
    conversion_factor: line.conversionFactor ?? 1,
    selected_uom_id: line.selectedUomId ?? null,
    selected_uom_name: line.selectedUomName ?? null,
    selected_uom_abbreviation: line.selectedUomAbbreviation ?? null,
    unit_price_cents: line.unitPriceCents,
    subtotal_cents: line.subtotalCents,
    tax_cents: line.taxCents ?? 0,
    price_source: line.priceSource ?? null,
    public_unit_price_cents: line.publicUnitPriceCents ?? null,
    prior_unit_price_cents: line.priorUnitPriceCents ?? null,
    unit_cost_cents: line.unitCostCents ?? null,
    agreed_approver_user_id: line.agreedApproverUserId ?? null,
    agreed_approved_at: line.agreedApprovedAt ?? null,
    metadata: line.metadata ?? undefined,
    sku: line.metadata?.sku,
    barcode: line.metadata?.barcode,
  };
}

/**
 * Derived from the function, so a field added there reaches this type as well.
 */
export type SerializedLine = ReturnType<typeof serializeItem>;
