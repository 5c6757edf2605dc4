/**
 * Words a refused permission as a sentence for the user, and decides when a refusal may be acted
 * on. A permission text is split at its colon, and the two tables turn the halves into words; if
 * either half is missing or empty, the general sentence is used. The guard check stands apart and
 * works on flags alone.
 */
const RESOURCE_LABELS: Readonly<Record<string, string>> = {
  product_media: 'the product image gallery',
  visits: 'field visits',
  roles: 'role packs',
  settings: 'store settings',
  stores: 'this store',
  warehouse: 'the warehouse',
  store_profile: 'the store profile',
  price_books: 'price books',
  agreed_prices: 'dynamic prices',
};

const ACTION_LABELS: Readonly<Record<string, string>> = {
  create: 'add',
  read: 'view',
  update: 'edit',
  transfer_in: 'receive',
  transfer_out: 'send',
  discount: 'apply discounts to',
  open_drawer: 'open the cash drawer for',
  payout: 'pay out',
  view_history: 'view the history of',
  view_sales: 'view sales',
  view_inventory: 'view inventory',
  view_financial: 'view financial',
  view_staff: 'view staff comparisons on',
  approve: 'set',
  assign_role: 'assign roles for',
};

/**
 * A word without an entry is shown with spaces for its underscores, so "cash_up" reads "cash up".
 */
const label = (labels: Readonly<Record<string, string>>, word: string) => labels[word] ?? word.replaceAll('_', ' ');

/** What somebody may not do, as a sentence. */
export function describePermission(resource?: string, action?: string): string {
  if (!resource || !action) return "You don't have permission to perform this action.";
  return `You don't have permission to ${label(ACTION_LABELS, action)} ${label(RESOURCE_LABELS, resource)}.`;
}

/** The parts of a permission such as "sales:void"; none for any other text. */
export function parsePermission(permission: string | null | undefined): { resource?: string; action?: string } {
  if (!permission?.includes(':')) return {};
  // Text after a second colon is dropped: "a:b:c" gives "a" and "b".
  const [resource, action] = permission.split(':');
  return { resource, action };
}

/** A guard stays silent while the answer isn't certain. */
export function shouldFirePermissionGuard(guard: {
  userId: string | null | undefined;
  loading: boolean;
  unresolved: boolean;
  allowed: boolean;
}): boolean {
  // A missing or empty user id also keeps the guard silent.
  return Boolean(guard.userId) && !guard.loading && !guard.unresolved && !guard.allowed;
}
