import type { PriceTier } from '@/lib/catalog/product';

export type PriceSource = 'public' | 'price_book' | 'agreed';

/** One product in one sell unit. Prices include tax; quantities are in the line's unit unless named base. */
export interface CartLine {
  /** "<product id>:<unit id>", or ":base" without any unit. */
  id: string;
  product_id: string;
  name: string;
  price_cents: number;
  /** Always `price_cents`. */
  selected_unit_price_cents: number;
  quantity: number;
  /** Always `quantity`. */
  selected_quantity: number;
  base_quantity: number;
  conversion_factor: number;
  min_sell_quantity: number | null;
  max_sell_quantity: number | null;
  is_fractional: boolean;
  is_weighed?: boolean;
  selected_uom_id: string | null;
  /** The three names are null where the unit goes without saying. */
  selected_uom_name: string | null;
  selected_uom_abbreviation: string | null;
  selected_uom_label: string | null;
  /** For the receipt, where "1.2" says little without its "kg". Not stored with the sale. */
  measure?: string | null;
  price_source: PriceSource;
  /** Without book or agreement, at the line's quantity. */
  public_unit_price_cents: number;
  /** The same before quantity tiers. */
  public_base_unit_price_cents: number;
  /** The price before tiers is a running discount: only a tier below it counts. */
  is_discounted?: boolean;
  price_tiers: PriceTier[];
  base_uom_id: string | null;
  sku: string | null;
  barcode: string | null;
  /** Where the till sells from, in base units. */
  stock_quantity: number | null;
  image_url: string | null;
  image_path: string | null;
  tax_exempt: boolean;
  /** Such a line can't be paid for. */
  unavailable_reason?: string;
  /** From here on: absent on a line that was never agreed, null once the agreement has ended. */
  prior_unit_price_cents?: number | null;
  prior_price_source?: Exclude<PriceSource, 'agreed'> | null;
  unit_cost_cents?: number | null;
  agreed_approver_user_id?: string | null;
  agreed_approved_at?: string | null;
  agreed_approved_quantity?: number | null;
}

export interface CartCheckout {
  customerId: string | null;
  customerName: string | null;
  customerPhone: string | null;
  fulfillmentMode: 'take_now' | 'deliver_later';
  fulfillSourceType: 'floor' | 'warehouse';
  fulfillSourceLocationId: string | null;
}

export const EMPTY_CART_CHECKOUT: Readonly<CartCheckout> = {
  customerId: null,
  customerName: null,
  customerPhone: null,
  fulfillmentMode: 'take_now',
  fulfillSourceType: 'floor',
  fulfillSourceLocationId: null,
};

/** There while the till builds a delivery order. */
export interface PendingOrder {
  customerId?: string;
  customerName?: string;
}

export interface ActiveVisit {
  visitId: string;
  customerId: string;
  customerName?: string;
  startedAt: string;
  /** The sales rep's van. */
  bagLocationId: string | null;
  /** "take_order" books for later; anything else sells from the van. */
  hubAction?: string;
  /** How the register was opened. A resumed sale may go the other way, and leaves this one to the next. */
  openedAs?: string;
  ownerUserId: string | null;
}

export interface AgreedPriceApproval {
  approverUserId: string;
  approverName: string;
  approvedAt: string;
}

export interface PriceUpdateNotice {
  /** Lines whose price changed. */
  count: number;
  /** Tells a new notice from an old one with the same count. */
  seq: number;
  /** All of them had been agreed. */
  endsAgreement?: boolean;
}

/** The price book and terms of the partnership that prices a customer's sale. */
export interface PartnerPricing {
  customerId: string;
  partnerId: string;
  partnerName: string;
  priceBookId: string;
  priceBookName: string | null;
  usesParentBook: boolean;
  effectiveMinimumOrderCents: number;
  effectiveNotices: string | null;
  usesParentMinimumOrder: boolean;
  usesParentNotices: boolean;
  /** Cents by "<product id>:<unit id>". */
  prices: Readonly<Record<string, number>>;
}

export interface TillPartnerChoice {
  partnerId: string;
  partnerName: string;
}

export function effectiveCartCustomerId(cart: {
  checkout: Pick<CartCheckout, 'customerId'>;
  activeVisit: Pick<ActiveVisit, 'customerId'> | null;
  pendingOrder: PendingOrder | null;
}): string | null {
  return cart.checkout.customerId || cart.activeVisit?.customerId || cart.pendingOrder?.customerId || null;
}
