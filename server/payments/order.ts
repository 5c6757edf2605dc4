/*
 * Turns the sale sent along with a payment into one checked row, complete enough to make the sale
 * from later. `readOrder` reads the lines first, because their subtotals limit the total and yield
 * the discount; the tax and the place the stock leaves from follow. Input that breaks a rule
 * throws, so the caller gets a whole row or none.
 */
import { type AtOutlet, ownRow } from '../auth/access';
import { requireCoupon } from '../books/customers/partner-coupons';
import { vanOf } from '../books/field/vans';
import { isApprovedPrice } from '../books/money/job-exceptions';
import { floorOf } from '../books/stock/stock';
import type { Row } from '../data/rows';
import type { Store } from '../data/store';
import { badRequest, conflict } from '../http/errors';
import {
  asInput,
  type Input,
  optionalCents,
  optionalNumber,
  optionalText,
  requiredCents,
  requiredNumber,
} from '../http/input';

/**
 * The range for quantities and for the conversion factor, which leaves out zero and anything below
 * it.
 */
const ABOVE_ZERO = { min: 0.0001, max: 1e9 };

const LINE_TEXTS = [
  'selected_uom_id',
  'selected_uom_name',
  'selected_uom_abbreviation',
  'price_source',
  'agreed_approver_user_id',
  'agreed_approved_at',
];
/**
 * These may be missing and then become null, unlike `unit_price_cents`, without which a line is
 * refused.
 */
const LINE_PRICES = ['public_unit_price_cents', 'prior_unit_price_cents', 'unit_cost_cents'];

function readLine(store: Store, outlet: AtOutlet['outlet'], item: Input): Row {
  const product = ownRow(store, outlet, 'products', item.product_id, 'product');
  // An agreed price has to name its approver. Whether the price is approved is for
  // `isApprovedPrice` to say, which is asked about lines of any price source.
  if (item.price_source === 'agreed' && !optionalText(item, 'agreed_approver_user_id')) {
    throw badRequest('Dynamic pricing line is missing approval.');
  }
  if (!isApprovedPrice(store, outlet.id, item)) throw badRequest('This person cannot approve dynamic pricing here.');
  // The other quantities fall back on this one: a line with just `quantity` 3 gets 3 for selected
  // and base quantity, and a factor of 1.
  const quantity = requiredNumber(item, 'quantity', ABOVE_ZERO);
  return {
    ...Object.fromEntries(LINE_TEXTS.map((key) => [key, optionalText(item, key) ?? null])),
    ...Object.fromEntries(LINE_PRICES.map((key) => [key, optionalNumber(item, key, { min: 0 }) ?? null])),
    product_id: product.id,
    product_name: optionalText(item, 'product_name') ?? product.name,
    quantity,
    selected_quantity: optionalNumber(item, 'selected_quantity', ABOVE_ZERO) ?? quantity,
    base_quantity: optionalNumber(item, 'base_quantity', ABOVE_ZERO) ?? quantity,
    conversion_factor: optionalNumber(item, 'conversion_factor', ABOVE_ZERO) ?? 1,
    unit_price_cents: requiredCents(item, 'unit_price_cents'),
    subtotal_cents: requiredCents(item, 'subtotal_cents'),
    tax_cents: optionalCents(item, 'tax_cents') ?? 0,
    metadata: { ...asInput(item.metadata) },
  };
}

/** The sale that a payment is for, checked now and made once the money is there. */
export function readOrder(store: Store, at: AtOutlet, sale: Input, items: readonly unknown[], totalCents: number): Row {
  const lines = items.map((item) => readLine(store, at.outlet, asInput(item)));
  // Without any lines this is 0, and a total above 0 is refused.
  const gross = lines.reduce((sum, line) => sum + Number(line.subtotal_cents), 0);
  if (totalCents > gross) throw badRequest('The amount is more than the lines of the sale come to.');
  const validation = asInput(sale.pos_partner_benefit_validation);
  // The discount is worked out, not read from the sale. Lines of 600 and 400 with a total of 900
  // give 100, which needs a coupon; a total of 1000 needs none, and 1001 was refused above, so
  // this is never negative.
  const discountCents = gross - totalCents;
  if (discountCents > 0) {
    const claim = { storeId: at.outlet.id, customerId: sale.customer_id, validation, discountCents, totalCents };
    requireCoupon(store, claim);
  }
  // The tax is part of the total, so it can't exceed it. A total of 900 with a tax of 120 gives a
  // subtotal of 780, unless the sale states its own.
  const taxCents = optionalCents(sale, 'tax_cents') ?? 0;
  if (taxCents > totalCents) throw badRequest('The tax is more than the sale.');
  const visitId = optionalText(sale, 'visit_id') ?? null;
  const deliversLater = sale.fulfillment_mode === 'deliver_later';
  // Used for a delivery; a sale handed over now ignores the location it names.
  const asked = sale.fulfillment_source_type === 'warehouse' ? sale.fulfillment_source_location_id : null;
  // What leaves now leaves from where its seller stands; a delivery is packed where that was chosen.
  const warehouseId = warehouseOf(store, at, deliversLater ? asked : at.member.sells_from_location_id);
  // A later delivery has no `location_id`, just its warehouse, if any. Otherwise the seller's
  // warehouse comes first, and `stockSource` is asked when there is none, so a visit without a van
  // is no conflict for somebody who sells from a warehouse.
  return {
    lines,
    total_cents: totalCents,
    subtotal_cents: optionalCents(sale, 'subtotal_cents') ?? totalCents - taxCents,
    tax_cents: taxCents,
    discount_cents: discountCents,
    tax_breakdown: sale.tax_breakdown ?? null,
    partner_id: optionalText(sale, 'partner_id') ?? null,
    price_book_id: optionalText(sale, 'price_book_id') ?? null,
    coupon_code: optionalText(sale, 'coupon_code') ?? null,
    pos_partner_benefit_validation: { ...validation },
    notes: optionalText(sale, 'notes') ?? null,
    visit_id: visitId,
    delivers_later: deliversLater,
    warehouse_id: warehouseId,
    location_id: deliversLater ? null : (warehouseId ?? stockSource(store, at, visitId)),
  };
}

/** Null for any other place, and for another organisation's warehouse. */
function warehouseOf(store: Store, at: AtOutlet, locationId: unknown): string | null {
  // The id may come straight from the request, so its type is checked before the lookup.
  const place = typeof locationId === 'string' ? store.get('inventory_locations', locationId) : undefined;
  return place?.location_type === 'warehouse' && place.merchant_id === at.outlet.merchant_id ? String(place.id) : null;
}

/** Whoever has a van sells from it; on a visit nobody sells from the floor. */
function stockSource(store: Store, at: AtOutlet, visitId: string | null): string | null {
  const van = vanOf(store, at.outlet.id, at.user.id);
  if (visitId && !van) throw conflict('You don’t have Van Inventory assigned.');
  // A van counts on a visit or for an agent. Another member who has a van but is on no visit sells
  // from the floor, and gets null if the outlet has none.
  return van && (visitId || at.member.role === 'agent') ? String(van.id) : (floorOf(store, at.outlet.id) ?? null);
}
