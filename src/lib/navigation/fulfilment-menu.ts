/** One person takes an order from start to finish ("tickets"), or the team shares lists ("assignment"). */
export type FulfilmentMode = 'tickets' | 'assignment';

export const isFulfilmentMode = (value: unknown): value is FulfilmentMode =>
  value === 'tickets' || value === 'assignment';

export const resolveFulfilmentMode = ({ override }: { override?: unknown }): FulfilmentMode =>
  isFulfilmentMode(override) ? override : 'tickets';

const ONLY_IN: Readonly<Record<string, FulfilmentMode>> = {
  'orders-serve': 'tickets',
  'orders-warehouse-list': 'assignment',
  'orders-packing-list': 'assignment',
  'orders-delivery-schedule': 'assignment',
};

export const isOrdersNavChildVisible = (key: string, mode: FulfilmentMode): boolean => (ONLY_IN[key] ?? mode) === mode;

export const filterOrdersNavChildren = <Entry extends { key: string }>(
  children: readonly Entry[],
  mode: FulfilmentMode,
): Entry[] => children.filter(({ key }) => isOrdersNavChildVisible(key, mode));

export const ordersParentMatchRoutes = (mode: FulfilmentMode): string[] => [
  '/(tabs)/orders',
  '/orders',
  '/order-history-report',
  ...(mode === 'tickets'
    ? ['/(tabs)/serve', '/serve', '/(tabs)/quick-serve', '/quick-serve']
    : ['/warehouse-list-report', '/packing-list-report', '/delivery-schedule-report']),
];
