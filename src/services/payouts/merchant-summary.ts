/*
 * Fetches a merchant's payout summary and wraps it in a result that is either data or a message to
 * show. A refusal inside the answer and a thrown request error both end as the second kind.
 */
import type { MerchantPayoutSummary } from '@/lib/payouts/merchant-summary';
import { refusalOf } from '@/services/sales/online-payments/answers';
import { apiClient } from '../api';

const FALLBACK = 'Could not load payout summary';

type Answer = Partial<MerchantPayoutSummary> & { success?: boolean; error?: string };

/** A failure is told, never thrown. */
export async function fetchMerchantPayoutSummary(
  merchantId: string,
): Promise<{ success: true; data: MerchantPayoutSummary } | { success: false; message: string }> {
  try {
    const answer = await apiClient.get<Answer>(`/merchants/${encodeURIComponent(merchantId)}/payout-summary`);
    if (answer.success === false) return { success: false, message: answer.error || FALLBACK };
    // Defaults fill in for absent fields, so an answer without outlets gives an empty list; a null
    // would pass through unchanged.
    const { outlets = [], other_currencies = [], outlets_not_shown = 0, currency_code } = answer;
    return { success: true, data: { outlets, other_currencies, outlets_not_shown, currency_code } };
  } catch (error) {
    return { success: false, message: refusalOf(error, FALLBACK).message };
  }
}
