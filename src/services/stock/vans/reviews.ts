import type { VanCountStatus } from '@/lib/field/van-counts';
import { inParts } from '@/lib/quantities/base';
import { inPacksToo, unitsPart } from '@/lib/quantities/packaging';
import { apiClient } from '@/services/api';
import { getPackagingToCountIn } from '@/services/catalog/units/packaging';

/** A rep's count as its manager checks it; or a settlement, which nobody has to check any more. */
export interface VanCountReview {
  id: string;
  rep_user_id: string;
  rep_name: string | null;
  van_name: string | null;
  /** "keep": the weekly count, whose goods stay in the van. "return": the van was settled. */
  mode: 'keep' | 'return';
  status: VanCountStatus;
  count_cutoff: string;
  cash_expected_cents: number;
  cash_counted_cents: number;
  notes: string | null;
  return_reason: string | null;
  settled_by_name: string | null;
  /** In pieces where the stock unit is broken down, as they were counted. */
  lines: { product_id: string; product_name: string | null; expected: number; counted: number; packs?: string }[];
}

const countsPath = (storeId: string, ...parts: string[]): string =>
  ['/stores', encodeURIComponent(storeId), 'van-counts', ...parts.map(encodeURIComponent)].join('/');

/** Those that wait come first. */
export async function listVanCounts(storeId: string): Promise<VanCountReview[]> {
  const { counts } = await apiClient.get<{ counts: VanCountReview[] }>(countsPath(storeId));
  const packs = await getPackagingToCountIn(counts.flatMap(({ lines }) => lines.map((line) => line.product_id)));
  return counts.map((count) => ({
    ...count,
    lines: count.lines.map((line) => {
      const units = packs.get(line.product_id) ?? [];
      const part = unitsPart(units);
      const figures = { expected: inParts(line.expected, part), counted: inParts(line.counted, part) };
      return { ...line, ...figures, packs: inPacksToo(line.expected, units) };
    }),
  }));
}

/** Refused when the rep has counted again since these figures were read. */
export async function approveVanCount(storeId: string, { id, count_cutoff }: VanCountReview): Promise<void> {
  await apiClient.post(countsPath(storeId, id, 'approve'), { count_cutoff });
}

export async function sendVanCountBack(
  storeId: string,
  { id, count_cutoff }: VanCountReview,
  reason: string,
): Promise<void> {
  await apiClient.post(countsPath(storeId, id, 'send-back'), { count_cutoff, reason });
}
