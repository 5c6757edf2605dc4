import type { IconName } from '@/components/base/Icon';
import { withoutTrailingSlashes } from '@/lib/navigation/paths';

/** A place that the drawer leads to. */
export interface DrawerOption {
  /** Stays the same when the drawer is built anew. */
  key: string;
  label: string;
  icon: IconName;
  /** The option is the current one wherever one of these is part of the path. */
  matchRoutes?: readonly string[];
  children?: readonly DrawerOption[];
}

export interface DrawerSection {
  title: string | null;
  options: readonly DrawerOption[];
}

/** Something that the drawer does in place. */
export interface UtilityOption {
  key: string;
  label: string;
  description?: string;
  icon: IconName;
  isLoading?: boolean;
  destructive?: boolean;
}

const isAt = (path: string, ...places: string[]) => places.includes(withoutTrailingSlashes(path));
const isIn = (path: string, ...parts: string[]) => parts.some((part) => path.includes(part));

const SUPPLIERS = '/warehouse/suppliers';

const CURRENT_WHEN: Readonly<Record<string, (path: string) => boolean>> = {
  home: (path) => path.endsWith('/home'),
  store: (path) => path.includes('/store') || path === '/(tabs)' || path === '/(tabs)/',
  products: (path) => isIn(path, '/products', '/product/'),
  inventory: (path) =>
    isIn(
      path,
      '/(tabs)/inventory',
      '/inventory-adjust',
      '/inventory-low-stock',
      '/inventory-reports',
      '/inventory-returns',
      '/inventory-isolation',
      '/merchant/add-product',
      '/product/create',
      '/stockloom',
      SUPPLIERS,
      '/(tabs)/products',
    ),
  'inventory-home': (path) => path.includes('/(tabs)/products') || isAt(path, '/products'),
  warehouse: (path) => path.includes('/warehouse') && !path.includes(SUPPLIERS),
  'warehouse-home': (path) => isAt(path, '/warehouse', '/(tabs)/warehouse'),
  'reports-home': (path) => isAt(path, '/reports', '/(tabs)/reports'),
  'warehouse-stock': (path) => path.includes('/warehouse/inventory'),
  'stockloom-stock': (path) => isAt(path, '/stockloom', '/(tabs)/stockloom'),
};

/** Whether the person is at the option's place, or at one below it. */
export function isWorkspaceOptionActive(option: DrawerOption, path: string | null | undefined): boolean {
  if (!path) return false;
  const { key, matchRoutes = [], children = [] } = option;
  // Suppliers have their screens below the warehouse, but belong to the inventory.
  const isSuppliersOfWarehouse = key === 'warehouse' && path.includes(SUPPLIERS);
  if (!isSuppliersOfWarehouse && isIn(path, ...matchRoutes)) return true;
  const isCurrent = Object.hasOwn(CURRENT_WHEN, key) ? CURRENT_WHEN[key]?.(path) : path.includes(key);
  return isCurrent || children.some((child) => isWorkspaceOptionActive(child, path));
}
