/*
 * Converts volume prices between the editor's records and the server's rows, and tells whether a
 * server's answer holds what was saved. For that check, rows become records first, then both sides
 * become sorted text keys that are compared pair by pair.
 */
import { numberOr, type ServerRow } from '@/lib/values/server-row';
import type { TierChannel } from './product';

export const TIER_SAVE_QUEUED_OFFLINE_MSG = 'Saved on this device. Waiting to sync to the server.';

/** A volume price as the editor holds it. */
export interface TierRecord {
  id?: string;
  uomId: string;
  minQuantity: number;
  /** Null is open-ended. */
  maxQuantity: number | null;
  unitPriceCents: number;
  channel: TierChannel;
  displayOrder?: number;
}

export type TierSaveResult =
  { status: 'confirmed' } | { status: 'queued_offline' } | { status: 'rejected'; message: string };

export function tierRecordFromRow(row: ServerRow, position = 0): Required<TierRecord> {
  // Case and outer spaces don't count, so " Both " is read as "both"; a missing or unknown channel
  // ends as "b2b".
  const channel = String(row.channel ?? '')
    .trim()
    .toLowerCase();
  return {
    id: String(row.id ?? ''),
    uomId: String(row.uom_id ?? '').trim(),
    minQuantity: numberOr(row.min_quantity, 0),
    maxQuantity: row.max_quantity == null || row.max_quantity === '' ? null : Number(row.max_quantity),
    unitPriceCents: numberOr(row.unit_price_cents, 0),
    channel: channel === 'b2c' || channel === 'both' ? channel : 'b2b',
    displayOrder: numberOr(row.display_order, position),
  };
}

/**
 * An empty id becomes undefined, so JSON leaves it out.
 */
export function tierColumns(tier: TierRecord, position: number) {
  return {
    id: tier.id || undefined,
    uom_id: tier.uomId,
    min_quantity: tier.minQuantity,
    max_quantity: tier.maxQuantity ?? null,
    unit_price_cents: tier.unitPriceCents,
    channel: tier.channel,
    display_order: tier.displayOrder ?? position,
  };
}

export function normalizeTiersForCompare(tiers: readonly TierRecord[]): string[] {
  // An open end is written as "null", as in "ctn|12|null|950|b2b|0". The id is left out, since a
  // new tier may not have one yet.
  return tiers
    .map((tier) =>
      [
        tier.uomId,
        tier.minQuantity,
        tier.maxQuantity ?? 'null',
        tier.unitPriceCents,
        tier.channel,
        tier.displayOrder ?? 0,
      ].join('|'),
    )
    .sort();
}

/** Whether the server holds the tiers that were saved, whatever their ids and their order in its answer. */
export function serverTierRowsMatchExpected(
  saved: readonly TierRecord[],
  serverRows: readonly ServerRow[] | null | undefined,
): boolean {
  // Positions are filled in as they are for rows; otherwise a second tier without an order would
  // count as 0.
  const expected = normalizeTiersForCompare(
    saved.map((tier, position) => ({ ...tier, displayOrder: tier.displayOrder ?? position })),
  );
  // A missing answer counts as no rows, which matches only an empty save.
  const held = normalizeTiersForCompare((serverRows ?? []).map(tierRecordFromRow).filter((tier) => tier.uomId));
  return expected.length === held.length && expected.every((key, index) => key === held[index]);
}
