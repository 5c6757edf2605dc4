/*
 * Holds the wording and routes for the rep customers list, along with the small rules that turn a
 * row's values into labels. The rules are plain functions without state or hooks, so table and
 * cards can both call them and agree.
 */
import { CUSTOMER_COVER_BADGE } from '@/lib/customers/owner-book';
import { coveringLine, STORE_POOL_LABEL } from '@/lib/rep-books/book';
import { formatCount } from '@/lib/text/count';
import { type BadgeTone, KIT_WIDE_BREAKPOINT } from '@/theme/kit-tokens';

export const REP_CUSTOMERS_TITLE = 'Rep Customers';
export const REP_CUSTOMERS_SUBTITLE =
  'Manager book of Sales Rep customers. Cover and store-pool stay on this grid — not the Customers tab.';
export const REP_CUSTOMERS_SEARCH_PLACEHOLDER = 'Search customer, phone, area…';
export const REP_CUSTOMERS_EMPTY_COPY = 'No customers yet.';
export const REP_CUSTOMERS_FILTERED_EMPTY_COPY = 'No customers match.';
export const REP_CUSTOMERS_PHONE_HINT = 'Tap a row to open the customer';
export const REP_CUSTOMERS_HINT = 'Primary owner, cover, and territory';
export const REP_CUSTOMERS_DENIED_COPY = 'The Field Activities book needs the Sales Reps manage permission.';
export const REP_CUSTOMERS_SALES_REP_LABEL = 'Sales Rep';
export const REP_CUSTOMERS_PAID_LABEL = 'Paid';
export const REP_CUSTOMERS_DUE_LABEL = 'Due';

export const ASSIGNMENT_ROUTE = '/store/cover-customers';
export const FIELD_ACTIVITIES_ROUTE = '/store/field-plan';
export const SHELF_PHOTOS_ROUTE = '/field-merchandising-gallery';
export const CUSTOMERS_TAB_ROUTE = '/(tabs)/customers';

export const REP_CUSTOMERS_TABLE_BREAK = KIT_WIDE_BREAKPOINT;
/**
 * The break itself belongs to the table: cards are for widths strictly below it.
 */
export const shouldUseRepCustomersListCards = (width: number): boolean => width < REP_CUSTOMERS_TABLE_BREAK;

/**
 * Undefined and not an empty text, so that callers can drop it when they join a line.
 */
export const repCustomersCoverBadge = (isCovered: boolean): string | undefined =>
  isCovered ? CUSTOMER_COVER_BADGE : undefined;

export function repCustomersOwnerLabel(ownerName: string, ownerUserId: string | null): string {
  // The id decides, not the name: without an id the customer belongs to the store pool, even if a
  // name is given. With an id, a name of spaces falls back to "Sales Rep".
  return ownerUserId ? ownerName.trim() || REP_CUSTOMERS_SALES_REP_LABEL : STORE_POOL_LABEL;
}

export const repCustomersCoverLine = coveringLine;

export const repCustomersDueTone = (cents: number): BadgeTone => (cents > 0 ? 'danger' : 'neutral');

/**
 * Only exactly 1 is singular; 0 gives the plural.
 */
export const repCustomersMetaTitle = (count: number): string =>
  count === 1 ? '1 CUSTOMER' : `${formatCount(count)} CUSTOMERS`;
