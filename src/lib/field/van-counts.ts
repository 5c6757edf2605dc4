import { parseCountedCents } from '@/lib/cash-up/summary';
import { fromParts, inParts, roundBaseQuantity } from '@/lib/quantities/base';
import { enteredQuantity } from '@/lib/quantities/entry';
import type { LooseUnit } from '@/lib/quantities/packaging';

// The weekly count of a sales rep's van, and the settlement that empties it.

export type VanCountStatus = 'draft' | 'pending_review' | 'returned' | 'confirmed' | 'superseded';

/** A count of the van and the cash, as the sales rep saves it. */
export interface OwnVanCount {
  /** Kept when the same count is made again. */
  id: string;
  storeId: string;
  locationId: string;
  repUserId: string;
  cutoff: string;
  cashCountedCents: number;
  /** In base units, by product. */
  countedByProduct: Readonly<Record<string, number>>;
  lines: readonly { productId: string; expected: number }[];
  notes?: string | null;
}

export const vanCountPushPayload = (count: OwnVanCount) => ({
  id: count.id,
  store_id: count.storeId,
  location_id: count.locationId,
  rep_user_id: count.repUserId,
  count_cutoff: count.cutoff,
  cash_counted_cents: count.cashCountedCents,
  counted_by_product: count.countedByProduct,
  notes: count.notes || null,
  mode: 'keep',
});

export interface VanCountRow {
  id: string;
  status: string | null;
  return_reason: string | null;
  count_cutoff: string | null;
  location_id: string | null;
  updated_at: string | null;
}

/** "uploading" is a count whose change is still on its way to the server. */
type VanCountPhase = 'none' | 'uploading' | VanCountStatus;

export interface FieldHomeVanCount {
  phase: VanCountPhase;
  row: VanCountRow | null;
}

const CLOSED = ['returned', 'confirmed', 'superseded'] as const;

/** The count that the rep's home tells of. `rows` come newest first; one that is under way goes before a newer one. */
export function pickFieldHomeCount(
  rows: readonly VanCountRow[],
  stillSendingIds: ReadonlySet<string>,
): FieldHomeVanCount {
  const sending = rows.find((row) => stillSendingIds.has(row.id));
  if (sending) return { phase: 'uploading', row: sending };
  for (const phase of ['pending_review', 'draft'] as const) {
    const row = rows.find(({ status }) => status === phase);
    if (row) return { phase, row };
  }
  for (const row of rows) {
    const phase = CLOSED.find((status) => status === row.status);
    if (phase) return { phase, row };
  }
  return { phase: 'none', row: null };
}

/** The rep's own count; or a manager takes the goods back, from a rep who is there or from one who can't come. */
export type VanSettleMode = 'weekly' | 'settle' | 'force_release';

export interface VanSettleLine {
  productId: string;
  name: string;
  expected: number;
  /** In what it is counted, where the stock unit is broken down. */
  loose?: LooseUnit;
  /** " (15 ctns)": whoever loads by the carton would count cartons. */
  packs?: string;
  /** Sold by weight or length, in which a comma may be the decimal sign. */
  takesParts?: boolean;
}

export interface VanSettleDraft {
  vanId: string;
  vanName: string;
  lines: VanSettleLine[];
  /** Null without a connection: this device doesn't know what was taken on others. */
  cashExpectedCents: number | null;
  pendingReviewId: string | null;
  lastCountId: string | null;
}

/** What was loaded since the lines were read, or below 0 has left: by product, in what it is counted in. */
export function movedSince(before: readonly VanSettleLine[], now: readonly VanSettleLine[]): Map<string, number> {
  const inVan = (lines: readonly VanSettleLine[], id: string) => {
    const line = lines.find(({ productId }) => productId === id);
    return line ? inParts(line.expected, line.loose?.part) : 0;
  };
  const ids = new Set([...before, ...now].map((line) => line.productId));
  const moved = [...ids].map((id) => [id, roundBaseQuantity(inVan(now, id) - inVan(before, id))] as const);
  return new Map(moved.filter(([, quantity]) => quantity !== 0));
}

export interface TypedVanCount {
  /** By product. A field that was never filled in has no entry. */
  quantities: Readonly<Record<string, string>>;
  /** In major units. */
  cash?: string;
  reason: string;
}

export interface VanFigures {
  cashCountedCents: number;
  countedByProduct: Record<string, number>;
}

/** The figures of the sheet, or why they can't be taken. */
export function readTypedVanCount(
  mode: VanSettleMode,
  { lines }: Pick<VanSettleDraft, 'lines'>,
  { quantities, cash, reason }: TypedVanCount,
): VanFigures | { problem: string } {
  const isWeekly = mode === 'weekly';
  const countedByProduct: Record<string, number> = {};
  for (const { productId, name, expected, loose } of lines) {
    const typed = quantities[productId];
    const quantity = typed === undefined ? null : enteredQuantity(typed.trim() || (isWeekly ? '' : '0'));
    if (quantity === null || quantity < 0) {
      return { problem: isWeekly ? `Enter how many ${name} you counted.` : `Enter how many ${name} came back.` };
    }
    countedByProduct[productId] = fromParts(quantity, expected, loose?.part);
  }
  const cashCountedCents = cash === undefined ? null : parseCountedCents(cash);
  if (cashCountedCents === null || cashCountedCents < 0) return { problem: 'Enter the cash you counted.' };
  if (mode === 'force_release' && !reason.trim()) return { problem: 'Say why you are force-releasing this van.' };
  return { cashCountedCents, countedByProduct };
}
