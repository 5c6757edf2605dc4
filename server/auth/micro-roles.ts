/** What can be stacked into a role pack: a few rights that belong together, on top of any job. */
const MICRO_ROLES: Readonly<Record<string, { name: string; rights: string }>> = {
  till: {
    name: 'Sell at the till',
    rights: 'sales:create sales:read sales:open_drawer payments:process products:read customers:read',
  },
  discounts: { name: 'Give discounts', rights: 'sales:discount agreed_prices:approve' },
  returns: {
    name: 'Returns and voids',
    rights: 'orders:read orders:read_all orders:refund sales:read sales:read_all sales:void payments:refund',
  },
  cash_checks: { name: 'Check cash-ups', rights: 'cash_up:confirm reports:view_staff' },
  orders: { name: 'Pack and send orders', rights: 'orders:read orders:read_all orders:update orders:fulfill' },
  counts: { name: 'Count stock', rights: 'inventory:read inventory:count inventory:adjust' },
  deliveries: {
    name: 'Deliveries and transfers',
    rights:
      'inventory:read inventory:transfer warehouse:read warehouse:update warehouse:transfer_in warehouse:transfer_out',
  },
  products: {
    name: 'Edit products',
    rights:
      'inventory:read products:read products:create products:update product_media:read product_media:create product_media:update',
  },
  customers: { name: 'Keep customers', rights: 'customers:read customers:create customers:update' },
  reports: { name: 'Sales and stock reports', rights: 'reports:view_sales reports:view_inventory' },
  money_reports: { name: 'Money reports', rights: 'reports:view_financial payments:view_history reports:export' },
  field_team: { name: 'Run the sales team', rights: 'agents:read agents:manage agents:settle visits:read_all' },
};

/**
 * Looks at own keys only, so an inherited name such as 'toString' is no micro role, as it would be
 * with `in`.
 */
export const isMicroRole = (key: string): boolean => Object.hasOwn(MICRO_ROLES, key);

/**
 * Splits at each single space: 'discounts' gives 'sales:discount' and 'agreed_prices:approve', and
 * a doubled space in the table would add an empty right. An unknown key gives an empty list.
 */
export const rightsOfMicroRole = (key: string): string[] => MICRO_ROLES[key]?.rights.split(' ') ?? [];

/**
 * The order comes from the table itself, counted from 1: till gets 1, discounts 2, field_team 12.
 * An entry put in between moves all later ones up by one, and a key that looks like a whole number
 * would come first wherever it is written. The key is also the record's id, so renaming one makes
 * a different record. Rights are left out here; `rightsOfMicroRole` gives them.
 */
export const microRoleRecords = () =>
  Object.entries(MICRO_ROLES).map(([key, { name }], index) => ({
    id: key,
    role_key: key,
    display_name: name,
    role_kind: 'micro',
    sort_order: index + 1,
  }));
