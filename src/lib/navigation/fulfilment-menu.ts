/** One person takes an order from start to finish ("tickets"), or the team shares lists ("assignment"). */
export type FulfilmentMode = 'tickets' | 'assignment';

/**
 * Compares with the exact strings, so it can narrow a value of unknown origin.
 */
export const isFulfilmentMode = (value: unknown): value is FulfilmentMode =>
  value === 'tickets' || value === 'assignment';

export const FULFILMENT_MODE_OPTIONS = [
  { value: 'tickets', label: 'Solo', accessibilityLabel: 'Solo fulfilment, tickets' },
  { value: 'assignment', label: 'Team', accessibilityLabel: 'Team fulfilment, warehouse lists' },
] as const;

export const defaultFulfilmentMode = (): FulfilmentMode => 'tickets';

/**
 * An absent or unrecognised override falls back to the default without an error.
 */
export const resolveFulfilmentMode = ({ override }: { override?: unknown }): FulfilmentMode =>
  isFulfilmentMode(override) ? override : defaultFulfilmentMode();

/**
 * Entries not listed here belong to both modes.
 */
const ONLY_IN: Readonly<Record<string, FulfilmentMode>> = {
  'orders-serve': 'tickets',
  'orders-warehouse-list': 'assignment',
  'orders-packing-list': 'assignment',
  'orders-delivery-schedule': 'assignment',
};

/**
 * An unlisted key takes the current mode itself, so the comparison holds and the entry shows.
 * "orders-serve" in assignment mode compares "tickets" with "assignment" and is hidden.
 */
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

export const showsTicketActions = (mode: FulfilmentMode): boolean => mode === 'tickets';
export const showsAssignmentActions = (mode: FulfilmentMode): boolean => mode === 'assignment';

/**
 * The patterns below look at the end of a path, so "/serve?id=1" would not match with its query
 * on.
 */
const withoutQuery = (path: string) => path.split('?')[0] ?? '';

/**
 * The screen name must be a whole last segment: "/(tabs)/quick-serve/" matches, "/serve/12" and
 * "/observe" don't.
 */
export const isTicketsFulfilmentPath = (path: string): boolean => /(^|\/)(quick-)?serve\/?$/.test(withoutQuery(path));

/**
 * Report names match anywhere in the path, but "packing" only as a whole segment, as in
 * "/packing/7".
 */
export const isAssignmentFulfilmentPath = (path: string): boolean =>
  /(warehouse-list|packing-list|delivery-schedule)-report|(^|\/)packing(\/|$)/.test(withoutQuery(path));

/**
 * Each mode hides just the other's paths, so a shared one such as "/orders" stays open in both.
 */
export const isFulfilmentPathHidden = (path: string, mode: FulfilmentMode): boolean =>
  mode === 'assignment' ? isTicketsFulfilmentPath(path) : isAssignmentFulfilmentPath(path);
