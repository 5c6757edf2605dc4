// No caller yet.

import { cartLinePartnerPriceLabel } from './partner-labels';
import type { CartLine, PartnerPricing } from './records';

/** The lines as a payment remembers them, whatever happens to the cart afterwards. */
export function mapCartItemsForPaymentSnapshot(lines: readonly CartLine[], book?: PartnerPricing | null) {
  return lines.map((line) => {
    // The label is worked out once per line and may be empty. In that case the spread below adds
    // no price_book_label key at all, rather than one holding null.
    const bookLabel = cartLinePartnerPriceLabel(line, book);
    // Both price fields carry the line's current price_cents. The prior price and the unit cost
    // become null when absent, so the snapshot doesn't tell a line that was never agreed from one
    // whose agreement has ended.
    return {
      product_id: line.product_id || line.id,
      product_name: line.name,
      quantity: line.quantity,
      selected_quantity: line.selected_quantity,
      base_quantity: line.base_quantity,
      conversion_factor: line.conversion_factor,
      selected_uom_id: line.selected_uom_id,
      selected_uom_name: line.selected_uom_name,
      selected_uom_abbreviation: line.selected_uom_abbreviation,
      unit_price_cents: line.price_cents,
      price_cents: line.price_cents,
      price_source: line.price_source,
      public_unit_price_cents: line.public_unit_price_cents,
      prior_unit_price_cents: line.prior_unit_price_cents ?? null,
      unit_cost_cents: line.unit_cost_cents ?? null,
      ...(bookLabel && { price_book_label: bookLabel }),
    };
  });
}
