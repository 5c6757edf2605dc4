import { withoutQuery } from './paths';

// Addresses that the drawer shares with the screens that link to one another.

export const CASH_UP_HREF = '/cash-up';

export const COLLECTIONS_ROUTES = {
  debts: '/payment-follow-up-report',
  cheques: '/cheques-report',
  debtors: '/debtors-report',
} as const;

export const collectionsParentMatchRoutes = (): string[] => Object.values(COLLECTIONS_ROUTES);

export const PAYOUTS_ROUTES = {
  holds: '/escrow-payout-report',
  history: '/escrow-history-report',
  attention: '/escrow-attention-report',
  activity: '/escrow-activity-report',
} as const;

export const PARTNERS_ROUTES = {
  home: '/partners',
  members: '/partners/members',
  invitations: '/partners/invitations',
  priceBooks: '/merchant/price-books',
  benefits: '/partners/benefits',
  approvals: '/partners/approvals',
  sales: '/partners/sales',
  orders: '/partners/orders',
  tillPreview: '/partners/till-preview',
} as const;

export const PRICE_BOOKS_SETUP_HREF = '/merchant/merchant-hub/assets?tab=price-books';

export const partnersModuleOpen = ({ canAccessPartners }: { canAccessPartners?: boolean }): boolean =>
  canAccessPartners === true;

const TILL_JOB_PATHS = ['store', 'orders', 'sales', 'customers', 'settings', 'serve'].flatMap((screen) => [
  `/${screen}`,
  `/(tabs)/${screen}`,
]);

/** Somebody on the team who has no job at the till yet has nothing to do on these screens. */
export const bareTeamMemberMustLeavePath = (path: string | null | undefined): boolean =>
  TILL_JOB_PATHS.includes(withoutQuery(path ?? ''));
