import type { UnitStackRow } from '@/lib/quantities/packaging';
import { apiClient } from '@/services/api';
import { vanPath } from './field-stock';

export interface ExpectedLine {
  product_id: string;
  expected: number;
}

/** With what the manager's device may not know of an outlet that was never opened there. */
export interface SettledLine extends ExpectedLine {
  product_name: string | null;
  units: UnitStackRow[];
}

export interface VanSettlementPreview {
  lines: SettledLine[];
  cashExpectedCents: number;
  /** The rep's own count that still waits for its review; a settlement closes it. */
  pendingReviewId: string | null;
  /** The newest count or settlement of the van. Once there is another, these figures no longer hold. */
  lastCountId: string | null;
}

export async function previewVanSettlement(
  storeId: string,
  locationId: string,
  repUserId: string,
): Promise<VanSettlementPreview> {
  const answer = await apiClient.get<{
    lines: SettledLine[];
    cash_expected_cents: number;
    pending_review_id: string | null;
    last_count_id: string | null;
  }>(`${vanPath(storeId, locationId, 'settlement')}?rep_user_id=${encodeURIComponent(repUserId)}`);
  return {
    lines: answer.lines,
    cashExpectedCents: answer.cash_expected_cents,
    pendingReviewId: answer.pending_review_id,
    lastCountId: answer.last_count_id,
  };
}

export interface VanSettlement {
  /** Kept over a retry: after a lost answer the goods would reach the floor twice. */
  id: string;
  locationId: string;
  repUserId: string;
  cashCountedCents: number;
  countedByProduct: Readonly<Record<string, number>>;
  /** What was counted against: the server refuses when more has been loaded since. */
  lines: readonly { productId: string; expected: number }[];
  /** From the preview that was counted against. */
  lastCountId: string | null;
}

const bodyOf = (request: VanSettlement) => ({
  id: request.id,
  rep_user_id: request.repUserId,
  cash_counted_cents: request.cashCountedCents,
  counted_by_product: request.countedByProduct,
  expected_by_product: Object.fromEntries(request.lines.map(({ productId, expected }) => [productId, expected])),
  after_count_id: request.lastCountId,
});

/** What was counted goes back to the floor, and what is missing is written off. */
export async function settleVan(storeId: string, request: VanSettlement): Promise<void> {
  await apiClient.post(vanPath(storeId, request.locationId, 'settle'), bodyOf(request));
}

/** The same for a rep who can't come in: the van is then free. */
export async function forceReleaseVan(storeId: string, request: VanSettlement & { reason: string }): Promise<void> {
  const body = { ...bodyOf(request), reason: request.reason };
  await apiClient.post(vanPath(storeId, request.locationId, 'release'), body);
}
