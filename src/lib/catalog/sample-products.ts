import { DEFAULT_LOW_STOCK_THRESHOLD } from '@/lib/stock/low-stock';

/**
 * Under a new name a sample is the merchant's own product, and stays when the samples are cleared. Its stock was worth
 * nothing, and nobody had to order more: neither is true of the merchant's. Null for any other product or change.
 */
export function endOfSample(
  product: { is_demo?: unknown; name?: unknown; low_stock_threshold?: unknown; cost_cents?: unknown } | undefined,
  name: unknown,
): { low_stock_threshold?: number; cost_cents?: null } | null {
  if (!product?.is_demo || !name || name === product.name) return null;
  return {
    ...(product.low_stock_threshold === 0 && { low_stock_threshold: DEFAULT_LOW_STOCK_THRESHOLD }),
    ...(product.cost_cents === 0 && { cost_cents: null }),
  };
}

/** Everyday goods to try an empty outlet with. */
export const SAMPLE_PRODUCTS = [
  {
    name: 'Long-grain rice 5 kg',
    description: 'A bag of white rice',
    category: 'Staples',
    price_cents: 12000,
    stock_quantity: 20,
    barcode: '2000000000015',
  },
  {
    name: 'Cooking oil 1 L',
    description: 'Vegetable oil in a bottle',
    category: 'Staples',
    price_cents: 3800,
    stock_quantity: 24,
  },
  {
    name: 'Tomato paste 210 g',
    description: 'A tin of tomato paste',
    category: 'Tins',
    price_cents: 950,
    stock_quantity: 48,
  },
  {
    name: 'Drinking water 1.5 L',
    description: 'Still water in a bottle',
    category: 'Drinks',
    price_cents: 600,
    stock_quantity: 60,
  },
  {
    name: 'Washing powder 500 g',
    description: 'For washing by hand',
    category: 'Household',
    price_cents: 1500,
    stock_quantity: 30,
  },
] as const;
