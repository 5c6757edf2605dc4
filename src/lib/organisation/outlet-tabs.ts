/** The icons are Ionicons. */
export const OUTLET_TABS = [
  { key: 'general', label: 'General', icon: 'options-outline' },
  { key: 'catalog', label: 'Catalog', icon: 'bag-handle-outline' },
  { key: 'warehouses', label: 'Warehouses', icon: 'business-outline' },
  { key: 'suppliers', label: 'Suppliers', icon: 'car-outline' },
  { key: 'price_books', label: 'Price books', icon: 'pricetag-outline' },
  { key: 'partnership', label: 'Partnership', icon: 'people-outline' },
  { key: 'payments', label: 'Payments', icon: 'card-outline' },
  { key: 'shipping', label: 'Shipping', icon: 'boat-outline' },
  { key: 'tax', label: 'Tax', icon: 'receipt-outline' },
  { key: 'storefront', label: 'Storefront', icon: 'globe-outline' },
] as const;

/**
 * Follows from the list, so a tab added there is a valid key here at once. It needs the list's 'as
 * const': without it each key would be a plain string and any text would pass.
 */
export type OutletTabKey = (typeof OUTLET_TABS)[number]['key'];
