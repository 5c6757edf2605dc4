import { LEDGER_ADJUSTMENT_TYPES } from '@/lib/stock/adjustment-types';
import { localWarehouseLedgerActors } from '@/lib/stock/ledger-people';
import { filledText, numberOr, type ServerRow } from '@/lib/values/server-row';
import { apiClient } from '@/services/api';
import { requestSync } from '@/services/local-write';
import { localDataEvents } from '@/stores/local-data-events';
import { STOCK_TABLES } from './movements';
import { applyServerLocationBalance, recordInventoryAdjustmentLedger, type ServerLedgerRow } from './server-balance';

// Movements that the server makes itself. Its answer is copied here, so that screens needn't wait for the next pull.

export interface WarehouseAdjustment {
  product_id: string;
  store_id?: string | null;
  location_id?: string | null;
  location_type?: string;
  adjustment_type: string;
  /** In base units; below 0 goods leave. */
  quantity_change: number;
  reason?: string | null;
  adjusted_by?: string | null;
  counted_by?: string | null;
  /** Of a count: the figure that it was taken against. The server refuses it when the stock has moved since. */
  count_base_quantity?: number | null;
  /** When, by the server's clock, if that was before it is sent. */
  counted_at?: string;
  /** The count that its products have in common. */
  reference_id?: string;
  /** Sent again with its key, it moves nothing. */
  idempotency_key?: string;
}

export interface AdjustmentAnswer {
  adjustment?: {
    id?: string;
    adjusted_by?: string | null;
    counted_by?: string | null;
    quantity_before?: unknown;
    quantity_after?: unknown;
  };
  location_balance?: { store_id?: string | null; quantity_before?: unknown; quantity_after?: unknown } | null;
}

export async function adjustStock(request: WarehouseAdjustment): Promise<AdjustmentAnswer> {
  const repeats = request.idempotency_key ? ({ retry: 'idempotent' } as const) : {};
  const answer = await apiClient.post<AdjustmentAnswer>('/inventory/adjust', request, undefined, repeats);
  try {
    await mirrorAdjustment(request, answer);
  } catch (error) {
    // The stock has moved. Told of a failure, the person would move it again.
    console.warn('[warehouseService] ledger write failed', error);
    requestSync();
  }
  return answer;
}

const numberIn = (value: unknown) => (typeof value === 'number' ? value : undefined);

async function mirrorAdjustment(
  request: WarehouseAdjustment,
  { adjustment, location_balance }: AdjustmentAnswer,
): Promise<void> {
  const quantityAfter = numberOr(location_balance?.quantity_after, Number.NaN);
  if (!request.store_id || !request.location_id || Number.isNaN(quantityAfter)) return;
  await applyServerLocationBalance({
    adjustmentId: adjustment?.id,
    storeId: location_balance?.store_id || request.store_id,
    productId: request.product_id,
    locationId: request.location_id,
    quantityBefore: numberOr(location_balance?.quantity_before, 0),
    quantityAfter,
    heldBefore: numberIn(adjustment?.quantity_before),
    heldAfter: numberIn(adjustment?.quantity_after),
    quantityChange: request.quantity_change,
    adjustmentType: request.adjustment_type === 'recount' ? 'correction' : request.adjustment_type,
    reason: request.reason,
    ...(request.reference_id && { referenceType: 'count', referenceId: request.reference_id }),
    ...localWarehouseLedgerActors({
      serverAdjustedBy: adjustment?.adjusted_by,
      serverCountedBy: adjustment?.counted_by,
      payloadAdjustedBy: request.adjusted_by,
      payloadCountedBy: request.counted_by,
    }),
  });
  announceStockMoved([request.product_id]);
}

/** A row that can't be written is counted and left to the next pull. */
export async function applyReturnedLedgerAdjustments(
  rows: readonly ServerRow[] | null | undefined,
  actorId?: string | null,
): Promise<{ applied: number; failed: number }> {
  const movements = (rows ?? []).flatMap((row) => readLedgerRow(row, actorId) ?? []);
  const moved: string[] = [];
  for (const movement of movements) {
    const { id, locationId } = movement;
    try {
      if (locationId) await applyServerLocationBalance({ ...movement, adjustmentId: id, locationId });
      else await recordInventoryAdjustmentLedger(movement);
      moved.push(movement.productId);
    } catch (error) {
      console.warn('[warehouseService] ledger write failed', error);
    }
  }
  if (moved.length > 0) announceStockMoved(moved);
  if (moved.length < movements.length) requestSync();
  return { applied: moved.length, failed: movements.length - moved.length };
}

function readLedgerRow(row: ServerRow, adjustedBy?: string | null): ServerLedgerRow | null {
  const text = (key: string) => String(row[key] ?? '').trim();
  const movement = {
    id: text('id'),
    productId: text('product_id'),
    storeId: text('store_id'),
    locationId: text('location_id') || null,
    adjustmentType: text('adjustment_type').toLowerCase(),
    quantityBefore: numberOr(row.quantity_before, 0),
    quantityAfter: numberOr(row.quantity_after, 0),
    quantityChange: numberOr(row.quantity_change, 0),
    reason: filledText(row.reason),
    referenceType: filledText(row.reference_type),
    referenceId: filledText(row.reference_id),
    adjustedBy,
  };
  const isWhole = movement.id && movement.productId && movement.storeId;
  return isWhole && LEDGER_ADJUSTMENT_TYPES.includes(movement.adjustmentType) ? movement : null;
}

export function announceStockMoved(productIds: string[]): void {
  localDataEvents.emit({ source: 'local-write', reason: 'inventory-adjusted', tables: [...STOCK_TABLES], productIds });
}
