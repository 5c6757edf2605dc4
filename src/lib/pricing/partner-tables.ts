/** Partners, who belongs to them, and what they pay. In the order in which they are written. */
export const PARTNER_PRICING_TABLES = [
  'price_books',
  'price_book_sell_options',
  'partners',
  'partner_members',
  'partner_outlets',
  'outlet_price_books',
] as const;

export type PartnerPricingTable = (typeof PARTNER_PRICING_TABLES)[number];
