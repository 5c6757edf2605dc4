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
