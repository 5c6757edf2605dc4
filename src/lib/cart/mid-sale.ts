/*
 * Decides from the path, the number of lines and the payment whether a sale is going on, and
 * whether its customer may be changed. Paths are normalized before they are compared.
 */
import { normalizeNavPath } from '@/lib/navigation/paths';

/** The register, and the pages of its sale. */
const SALE_ROUTES = ['/store', '/cart', '/checkout'];

/**
 * Only these exact pages count; pages below them don't, unlike in `isPosRoute`.
 */
export const isSaleInFront = (path: string | null | undefined): boolean =>
  SALE_ROUTES.includes(normalizePosPathname(path));

const POS_ROUTES = ['/store', '/home', '/cart', '/checkout', '/serve', '/quick-serve', '/walk-up-sale'];

export const CUSTOMER_CHANGE_BLOCKED_MESSAGE =
  'Customer can’t be changed while a payment is in progress. Wait for it to finish, then change the customer.';

export const normalizePosPathname = (path: string | null | undefined): string => normalizeNavPath(path ?? '');

/** A screen on which a cart with lines has a cashier in front of it. */
export function isPosRoute(path: string | null | undefined): boolean {
  const normalized = normalizePosPathname(path);
  // The slash keeps "/storefront" from passing for "/store", while "/store/x" matches.
  return POS_ROUTES.some((route) => normalized === route || normalized.startsWith(`${route}/`));
}

export const hasSaleWork = (lineCount: number, paymentProcessing: boolean): boolean =>
  paymentProcessing || lineCount > 0;

export function customerChangeBlockReason(change: {
  paymentProcessing: boolean;
  currentCustomerId?: string | null;
  nextCustomerId?: string | null;
}): string | null {
  // Null and undefined both mean no customer, so going from one to the other is no change.
  // Removing the customer is one.
  const isChange = (change.currentCustomerId ?? null) !== (change.nextCustomerId ?? null);
  return change.paymentProcessing && isChange ? CUSTOMER_CHANGE_BLOCKED_MESSAGE : null;
}
