import { textSearch } from '@/lib/values/fold';

export const PARTNER_KINDS = ['university', 'hotel', 'school', 'company', 'shop', 'other'] as const;

export type PartnerKind = (typeof PARTNER_KINDS)[number];

export const PARTNER_KIND_LABELS: Record<PartnerKind, string> = {
  university: 'University',
  hotel: 'Hotel',
  school: 'School',
  company: 'Company',
  shop: 'Shop',
  other: 'Other',
};

/** Where the organisation's price books are made. */
export const PARTNERS_PRICE_BOOKS_MENU_PATH = 'Setup → Price books';

/** When a partner's orders are brought, and where to. */
export interface PartnerDelivery {
  /** 1 Monday to 7 Sunday, ascending. */
  weekdays: number[];
  interval_weeks: number;
  /** "YYYY-MM-DD" of one delivery. */
  anchor_date: string;
  cutoff_days_before: number;
  /** "17:00"; the server may add seconds. */
  cutoff_time: string;
  address_line1: string | null;
  address_line2: string | null;
  city: string | null;
  region: string | null;
  digital_address: string | null;
  latitude: number | null;
  longitude: number | null;
}

export type PriceBookState = 'inactive' | 'not_started' | 'expired';

/** A group whose members buy at prices of its own, as the server describes it to one outlet. */
export interface PartnerRecord {
  id: string;
  name: string;
  kind: PartnerKind;
  notes?: string | null;
  /** What the till shows for its members. */
  notices?: string | null;
  minimum_order_cents?: number | null;
  /** False once it is archived. */
  is_active: boolean;
  active_at_outlet: boolean;
  parent_partner_id?: string | null;
  parent_name?: string | null;
  uses_parent_book?: boolean;
  member_count: number;
  sub_partner_count: number;
  price_book_id?: string | null;
  outlet_price_book_id?: string | null;
  /** The book that applies at the outlet: its own, or the parent's. */
  effective_price_book_id?: string | null;
  /** False when that book can't price sales at the outlet. */
  book_usable_at_outlet?: boolean;
  /** Why it prices nothing today. */
  price_book_state?: PriceBookState | null;
  price_book_catalog_id?: string | null;
  price_book_catalog_name?: string | null;
  outlet_catalog_id?: string | null;
  outlet_catalog_name?: string | null;
  delivery?: PartnerDelivery | null;
  /** The outlet's. */
  currency_code?: string | null;
}

export const partnerMemberCountLabel = (count: unknown): string =>
  String(Math.max(0, Math.trunc(Number(count ?? 0)) || 0));

export const sortPartnersForList = <Partner extends { name: string }>(partners: readonly Partner[]): Partner[] =>
  partners.toSorted((a, b) => a.name.localeCompare(b.name));

export function filterPartnersByName<Partner extends { name: string }>(
  partners: readonly Partner[],
  query: string,
): readonly Partner[] {
  return query.trim() ? partners.filter(({ name }) => textSearch(query)(name)) : partners;
}

/** The sale in the order history. */
export const partnerSaleHistoryHref = (saleId: string): string =>
  `/(tabs)/order-history-report?saleId=${encodeURIComponent(saleId)}`;

export function partnerErrorMessage(error: unknown, fallback: string): string {
  return (error instanceof Error && error.message.trim()) || fallback;
}
