import { apiClient } from '@/services/api';

export interface AgreedPriceLine {
  id: string;
  product_name: string;
  prior_unit_price_cents: number;
  agreed_unit_price_cents: number;
  quantity: number;
  below_cost: boolean;
  customer_name: string | null;
  cashier_name?: string | null;
  approver_name?: string | null;
  created_at: string;
  given_away_cents: number;
}

export interface ListingException {
  id: string;
  kind?: string;
  created_at: string;
  exceptions?: readonly { timing?: string; reason?: string; product_name?: string }[];
}

export interface JobException {
  id: string;
  created_at: string;
  total_cents: number;
  role: string;
  /** False when their job had no selling in it. */
  sells?: boolean;
  /** Products whose agreed price nobody with the right to it had approved. */
  unapproved_prices?: readonly (string | null)[];
  /** What a coupon took off, though it gives less. */
  wrong_coupon_cents?: number | null;
  /** What a coupon took off that other tills had used up meanwhile. */
  used_up_coupon_cents?: number | null;
  person_name: string | null;
}

const outletPath = (storeId: string) => `/stores/${encodeURIComponent(storeId)}`;

/** `from` and `to` are days of the outlet, both included. */
export async function getAgreedPricesReport(storeId: string, { from, to }: { from?: string; to?: string } = {}) {
  const query = new URLSearchParams({ ...(from && { from }), ...(to && { to }) }).toString();
  const answer = await apiClient.get<{ data?: { lines?: AgreedPriceLine[] } | null } | undefined>(
    `${outletPath(storeId)}/agreed-prices/report${query && `?${query}`}`,
  );
  if (!answer?.data) throw new Error('Agreed prices report response was empty');
  return answer.data;
}

export async function listListingExceptions(storeId: string): Promise<ListingException[]> {
  const answer = await apiClient.get<{ rows?: ListingException[] } | undefined>(
    `${outletPath(storeId)}/listing-exceptions`,
  );
  return answer?.rows ?? [];
}

/** Sales that were kept although whoever made them had no right to sell when they arrived. */
export async function listJobExceptions(storeId: string): Promise<JobException[]> {
  const answer = await apiClient.get<{ rows?: JobException[] } | undefined>(`${outletPath(storeId)}/job-exceptions`);
  return answer?.rows ?? [];
}
