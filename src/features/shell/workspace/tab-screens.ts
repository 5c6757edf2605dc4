/*
 * Decides which tabs the bar shows, in what order and how they look. The workspace mode picks an
 * order and one prominent tab; shownTabs matches that order against the routes that exist, while
 * titles and icons are looked up separately by name. The bar's tint depends on theme, connection
 * and solidity alone.
 */
import type { IconName } from '@/components/base/Icon';
import { FIELD_TAB_ORDER } from '@/lib/field/field-selling';
import type { WorkspaceMode } from '@/lib/session/workspace-mode';

interface TabScreen {
  title: string;
  icon: IconName;
}

/** The bar shows those of these whose screens exist; every other screen of the workspace is reached through them. */
const TAB_SCREENS: Readonly<Record<string, TabScreen>> = {
  home: { title: 'Home', icon: 'home-outline' },
  orders: { title: 'Orders', icon: 'receipt-outline' },
  store: { title: 'Till', icon: 'cart-outline' },
  customers: { title: 'Customers', icon: 'people-outline' },
  sales: { title: 'Sales', icon: 'stats-chart-outline' },
  'field-stock': { title: 'Van', icon: 'cube-outline' },
  drawer: { title: 'More', icon: 'menu-outline' },
};

const TAB_ORDER: Record<WorkspaceMode, readonly string[]> = {
  till: ['home', 'orders', 'store', 'customers', 'drawer'],
  field: FIELD_TAB_ORDER,
};

/** Drawn larger: where most of the work is done. */
const PROMINENT_TAB: Record<WorkspaceMode, string> = { till: 'store', field: 'customers' };

/**
 * Undefined for a name outside the table, so callers must handle a route that has no tab of its
 * own.
 */
export const tabScreenOf = (name: string): TabScreen | undefined => TAB_SCREENS[name];

export interface ShownTab<Route> {
  route: Route;
  isProminent: boolean;
  hideLabel: boolean;
}

export function shownTabs<Route extends { name: string }>(
  routes: readonly Route[],
  mode: WorkspaceMode,
): ShownTab<Route>[] {
  // Walks the mode's order and not the routes, so the routes' own order doesn't matter and a route
  // outside it, such as 'help', drops out. An empty array removes a tab whose route is missing.
  return TAB_ORDER[mode].flatMap((name) => {
    const route = routes.find((known) => known.name === name);
    if (!route) return [];
    return [{ route, isProminent: name === PROMINENT_TAB[mode], hideLabel: mode === 'till' && name === 'store' }];
  });
}

/** Offline, the bar itself takes a warm tint. */
export function tabBarFrostFill(look: { isDark: boolean; isOnline: boolean; solid: boolean }): string {
  const { isDark, isOnline, solid } = look;
  // Solid means 0.94 opacity in either case; otherwise the offline tint is a little denser, 0.82
  // against 0.78.
  if (isOnline)
    return isDark ? `rgba(31, 41, 55, ${solid ? 0.94 : 0.78})` : `rgba(255, 255, 255, ${solid ? 0.94 : 0.78})`;
  return isDark ? `rgba(41, 32, 22, ${solid ? 0.94 : 0.82})` : `rgba(255, 248, 240, ${solid ? 0.94 : 0.82})`;
}
