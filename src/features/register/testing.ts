/*
 * Builds sell options and products for the register's tests out of plain defaults, so that a test
 * names just the fields that matter to it.
 */
import type { SellOption } from '@/lib/catalog/product';
import { searchTextOf } from '@/lib/catalog/product-search';
import type { RegisterProduct } from './catalog/register-product';

const NO_DISCOUNT = {
  discount_price_cents: null,
  discount_percentage: null,
  discount_start_date: null,
  discount_end_date: null,
};

/**
 * The price follows the factor, 100 cents a base unit: a pack of 6 costs 600. What is in `more`
 * comes last and wins.
 */
export const unitOf = (uom_id: string, conversion_factor: number, more: Partial<SellOption> = {}): SellOption => ({
  ...NO_DISCOUNT,
  uom_id,
  conversion_factor,
  uom_name: uom_id,
  uom_abbreviation: null,
  uom_type: null,
  display_name: null,
  display_order: 0,
  allow_selling: true,
  is_default_sell: false,
  is_default_pos: false,
  sell_price_cents: 100 * conversion_factor,
  pos_enabled: true,
  marketplace_enabled: false,
  is_fractional: false,
  min_sell_quantity: null,
  max_sell_quantity: null,
  ...more,
});

export function productOf(name: string, more: Partial<RegisterProduct> = {}): RegisterProduct {
  const product = {
    ...NO_DISCOUNT,
    id: name,
    name,
    price_cents: 100,
    stock_quantity: 10,
    base_uom_id: 'piece',

    sell_options_loaded: true,
    ...more,
  } as RegisterProduct;
  // Worked out after the merge, so that the search text fits the overridden fields.
  return { ...product, searchText: searchTextOf(product) };
}
