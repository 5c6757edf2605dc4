import type { IconName } from '@/components/base/Icon';
import { pathsMatch, withoutTrailingSlashes } from '@/lib/navigation/paths';

/** A place that the drawer leads to, or a group of them. */
export interface DrawerOption {
  /** Stays the same when the drawer is built anew. */
  key: string;
  label: string;
  icon: IconName;
  href?: string;
  description?: string;
  /** The option is also the current one wherever one of these is part of the path. */
  matchRoutes?: readonly string[];
  children?: readonly DrawerOption[];
  badgeCount?: number;
  subLabel?: string;
  subLabelPlacement?: 'inline-end';
  /** Drawn as the current one wherever the person is. */
  pinnedActive?: boolean;
  flushHighlight?: boolean;
  /** The label is a name, and not that of a screen. */
  staticLabel?: boolean;
}

export interface DrawerSection {
  title: string | null;
  tightTop?: boolean;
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

const withDescendants = (option: DrawerOption): DrawerOption[] => [
  option,
  ...(option.children ?? []).flatMap(withDescendants),
];

/** In drawing order, each before its children. */
export const allDrawerOptions = (sections: readonly DrawerSection[]): DrawerOption[] =>
  sections.flatMap(({ options }) => options.flatMap(withDescendants));

export const findRetailDrawerOption = (sections: readonly DrawerSection[], key: string): DrawerOption | undefined =>
  allDrawerOptions(sections).find((option) => option.key === key);

export const isInventoryAlertNavKey = (key: string): boolean => key === 'inventory' || key === 'stockloom-low-stock';

export function isRetailSectionHomeRoute(route: string, section: string): boolean {
  const name = ['inventory', 'warehouse', 'stockloom'].includes(section) ? section : 'reports';
  return [`/${name}`, `/(tabs)/${name}`].includes(withoutTrailingSlashes(route));
}

const isIn = (path: string, ...parts: string[]) => parts.some((part) => path.includes(part));

const SUPPLIERS = '/warehouse/suppliers';

const CURRENT_WHEN: Readonly<Record<string, (path: string) => boolean>> = {
  home: (path) => path.endsWith('/home'),
  // The pages below "/store" are the team's.
  store: (path) => ['/store', '/(tabs)/store', '/(tabs)'].includes(withoutTrailingSlashes(path)),
  products: (path) => isIn(path, '/products', '/product/'),
  inventory: (path) =>
    isIn(
      path,
      '/(tabs)/inventory',
      '/inventory-low-stock',
      '/inventory-reports',
      '/inventory-returns',
      '/stockloom',
      SUPPLIERS,
      '/(tabs)/products',
    ),
  'inventory-home': (path) => path.includes('/(tabs)/products') || withoutTrailingSlashes(path) === '/products',
  warehouse: (path) => path.includes('/warehouse') && !path.includes(SUPPLIERS),
  'warehouse-home': (path) => isRetailSectionHomeRoute(path, 'warehouse'),
  'reports-home': (path) => isRetailSectionHomeRoute(path, 'reports'),
  'warehouse-stock': (path) => path.includes('/warehouse/inventory'),
  'stockloom-stock': (path) => isRetailSectionHomeRoute(path, 'stockloom'),
  stockloom: (path) => path.includes('/stockloom'),
};

/** Whether the person is at the option's place, or at one below it. */
export function isDrawerOptionActive(option: DrawerOption, path: string | null | undefined): boolean {
  if (!path) return false;
  const { key, href, matchRoutes = [], children = [] } = option;
  if (href && pathsMatch(href, path)) return true;
  // Suppliers have their screens below the warehouse, but belong to the inventory.
  const isSuppliersOfWarehouse = key === 'warehouse' && path.includes(SUPPLIERS);
  if (!isSuppliersOfWarehouse && isIn(path, ...matchRoutes)) return true;
  const isCurrent = Object.hasOwn(CURRENT_WHEN, key) ? CURRENT_WHEN[key]?.(path) : path.includes(key);
  return isCurrent || children.some((child) => isDrawerOptionActive(child, path));
}
