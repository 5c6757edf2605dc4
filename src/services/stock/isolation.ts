/*
 * Reads what lies in an outlet's isolation depot from the server, and writes it off or releases it
 * there. The server moves the stock first; its answer is then copied into the device's ledger and
 * balances and announced. A failed copy doesn't fail the call, whereas a failed request does reach
 * the caller and leaves the local figures alone.
 */
import { unitsPart } from '@/lib/quantities/packaging';
import { numberOr } from '@/lib/values/server-row';
import { apiClient } from '@/services/api';
import { getPackagingToCountIn } from '@/services/catalog/units/packaging';
import { requestSync } from '@/services/local-write';
import { announceStockMoved } from './server-adjustments';
import { applyServerLocationBalance } from './server-balance';

// The isolation depot: damaged and expired goods wait there, off the Floor, until they are written off or released.

export interface IsolationBalanceRow {
  product_id: string;
  product_name: string;
  sku: string | null;
  barcode: string | null;
  quantity_base: number;
  packaging_type: string | null;
  units_per_package: number | null;
  /** Of a stock unit that is broken down: what lies there is counted in it. */
  part: number | null;
  /** Sold by weight or length. */
  takesParts: boolean;
}

export interface IsolationRelease {
  product_id: string;
  quantity_base: number;
  notes?: string;
  /** Sent again with its key, it moves nothing. */
  idempotency_key?: string;
}

export interface IsolationWriteOff extends IsolationRelease {
  reason_type: string;
}

/**
 * Quantities may arrive as text, so they pass through numberOr before they are stored.
 */
interface ServerAdjustment {
  id: string;
  product_id: string;
  location_id: string;
  quantity_before: number | string;
  quantity_after: number | string;
  quantity_change: number | string;
  adjustment_type: string;
  reason: string | null;
  adjusted_by: string | null;
  created_at: string;
}

const depotPath = (storeId: string) => `/stores/${encodeURIComponent(storeId)}/isolation`;

export async function getIsolationBalances(storeId: string): Promise<IsolationBalanceRow[]> {
  // The last two fields aren't in the answer; they are worked out below from the device's
  // packaging.
  const { data } = await apiClient.get<{ data: Omit<IsolationBalanceRow, 'part' | 'takesParts'>[] }>(
    depotPath(storeId),
  );
  const packs = await getPackagingToCountIn(data.map((row) => row.product_id));
  return data.map((row) => {
    // A product without known packaging gets an empty list, and so takesParts is false.
    const units = packs.get(row.product_id) ?? [];
    return { ...row, part: unitsPart(units), takesParts: units.some(({ isFractional }) => isFractional) };
  });
}

export async function writeOffIsolationStock(storeId: string, body: IsolationWriteOff) {
  const answer = await apiClient.post<{ adjustment?: ServerAdjustment }>(`${depotPath(storeId)}/write-off`, body);
  await mirror(storeId, 'isolation_write_off', [answer.adjustment]);
  return answer;
}

export async function releaseIsolationStock(storeId: string, body: IsolationRelease) {
  // A release answers with two movements, one for the depot and one for the Floor, and each has to
  // be mirrored for both places to be right.
  const answer = await apiClient.post<{ isolation_adjustment?: ServerAdjustment; floor_adjustment?: ServerAdjustment }>(
    `${depotPath(storeId)}/release`,
    body,
  );
  await mirror(storeId, 'isolation_release', [answer.isolation_adjustment, answer.floor_adjustment]);
  return answer;
}

async function mirror(storeId: string, referenceType: string, answered: readonly (ServerAdjustment | undefined)[]) {
  // Drops adjustments that the answer left out, as both are optional.
  const rows = answered.flatMap((row) => row ?? []);
  try {
    // One after the other. If a later row fails, the earlier ones have already been handed over,
    // and the announcement is skipped for all of them.
    for (const row of rows) {
      // The server's own id is passed on as the adjustment's, so the local ledger row can be
      // matched to the server's.
      await applyServerLocationBalance({
        adjustmentId: row.id,
        storeId,
        productId: row.product_id,
        locationId: row.location_id,
        quantityBefore: numberOr(row.quantity_before, 0),
        quantityAfter: numberOr(row.quantity_after, 0),
        quantityChange: numberOr(row.quantity_change, 0),
        adjustmentType: row.adjustment_type,
        reason: row.reason,
        adjustedBy: row.adjusted_by,
        referenceType,
        referenceId: row.id,
        timestamp: row.created_at,
      });
    }
    announceStockMoved(rows.map((row) => row.product_id));
  } catch (error) {
    // The stock has moved. Told of a failure, the person would move it again.
    console.warn('[isolation] ledger write failed', error);
    // Asks for a sync, as the device's figures may now lack a movement that the server has made.
    requestSync();
  }
}
