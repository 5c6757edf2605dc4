/*
 * Answers whether a role may do an action on a resource, from a table of jobs kept here. The
 * space-separated words of the table are expanded once, when the module loads, into a list of
 * permission keys for each job, and roleCan looks up the requested key there. Owners and
 * administrators bypass the table: owners are granted everything, administrators whatever
 * orgAdminCan doesn't refuse.
 */
import { permissionKey } from '@/lib/access/field-ops-grants';

/** What each job may do, by resource. Owners and administrators aren't here: they are refused next to nothing. */
export const JOB_ACTIONS = {
  manager: {
    products: 'create read update delete import export',
    product_media: 'read create update delete',
    inventory: 'read update adjust transfer count',
    orders: 'create read read_all update cancel refund fulfill',
    customers: 'create read update delete import',
    sales: 'create read read_all void discount open_drawer',
    agents: 'read manage loadout',
    visits: 'create read read_all',
    reports: 'view_sales view_inventory view_financial view_staff export',
    staff: 'create read update',
    roles: 'manage',
    settings: 'read',
    promotions: 'create read update delete activate',
    warehouse: 'read update transfer_in transfer_out',
    store_profile: 'read',
    payments: 'process refund view_history',
    agreed_prices: 'read approve',
    devices: 'register manage',
    partners: 'read create update delete',
    price_books: 'read update',
  },
  supervisor: {
    products: 'read',
    inventory: 'read adjust',
    orders: 'read read_all refund',
    customers: 'create read update',
    sales: 'create read read_all void discount open_drawer',
    reports: 'view_sales view_inventory view_staff',
    staff: 'read',
    payments: 'process refund view_history',
    cash_up: 'confirm',
  },
  cashier: {
    products: 'read',
    inventory: 'read',
    orders: 'read',
    customers: 'read',
    sales: 'create read open_drawer',
    payments: 'process',
  },
  agent: {
    products: 'read',
    inventory: 'read',
    orders: 'create read update cancel fulfill',
    customers: 'read create update',
    sales: 'create read open_drawer',
    payments: 'process',
    agents: 'read',
    visits: 'create read',
  },
  storekeeper: {
    products: 'read',
    inventory: 'read update adjust count',
    warehouse: 'read update transfer_in transfer_out',
  },
};

/** As permissions such as "sales:void". */
export const permissionsOfActions = (actions: Readonly<Record<string, string>>): string[] =>
  Object.entries(actions).flatMap(([resource, words]) => words.split(' ').map((word) => permissionKey(resource, word)));

/** While the server's own list isn't at hand. */
const FALLBACK_BY_ROLE: ReadonlyMap<string, readonly string[]> = new Map(
  Object.entries(JOB_ACTIONS).map(([job, actions]) => [job, permissionsOfActions(actions)]),
);

/** Closing an outlet is for its owner alone. */
export function orgAdminCan(resource: string, action: string): boolean {
  // This names the one refusal, so a resource or action that is new to the app is granted to
  // administrators without a change here.
  return !(resource === 'stores' && action === 'close');
}

/**
 * For example, " Cashier " becomes "cashier", whose sales words are create, read and open_drawer,
 * so voiding a sale is refused; a supervisor's include void, so there it is granted.
 */
export function roleCan(role: string | null | undefined, resource: string, action: string): boolean {
  const job = role?.trim().toLowerCase();
  // A missing or blank role ends here, before the branches that grant something.
  if (!job) return false;
  if (job === 'owner') return true;
  if (job === 'admin' || job === 'merchant_admin') return orgAdminCan(resource, action);
  // A job outside the table yields undefined and so false. The key has to come from the same
  // permissionKey as the lists, or nothing would match. Being a Map, the table finds no inherited
  // name, such as "constructor", as a role.
  return FALLBACK_BY_ROLE.get(job)?.includes(permissionKey(resource, action)) ?? false;
}
