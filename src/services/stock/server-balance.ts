import type { LocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { isFloorLocation } from '@/db/stock';
import { nowIso } from '@/lib/dates/time';
import { newId } from '@/lib/ids/index';
import { floorFigures, placeBalance } from './figures';

/** What the server says lies at a place after a movement. */
export interface ServerLocationBalance {
  /** The movement's id at the server. */
  adjustmentId?: string | null;
  storeId: string;
  productId: string;
  locationId: string;
  quantityBefore: number;
  quantityAfter: number;
  quantityChange: number;
  /** What lay at the place before and after, where other outlets have goods there too. The ledger tells of that. */
  heldBefore?: number;
  heldAfter?: number;
  adjustmentType: string;
  reason?: string | null;
  adjustedBy?: string | null;
  countedBy?: string | null;
  referenceType?: string | null;
  referenceId?: string | null;
  timestamp?: string | null;
}

export async function applyServerLocationBalance(balance: ServerLocationBalance): Promise<void> {
  const label = `inventory:server-location:${balance.productId}:${balance.locationId}`;
  await withDbTransaction((db) => writeServerLocationBalance(db, balance), label);
}

/** The same inside the caller's transaction. The server's figure replaces this device's, whatever it was. */
export async function writeServerLocationBalance(db: LocalDb, balance: ServerLocationBalance): Promise<void> {
  const { storeId, locationId, quantityAfter } = balance;
  const time = balance.timestamp || nowIso();
  const ofFloor = (await isFloorLocation(db, storeId, locationId)) ? floorFigures(balance, quantityAfter, time) : [];
  await db.runManyAsync([placeBalance(balance, quantityAfter, time), ...ofFloor]);
  await writeAcknowledgedMovement(db, balance, time);
}

/** With `applies_balance` 0 the movement no longer counts for repairs that add up this device's own movements. */
async function writeAcknowledgedMovement(db: LocalDb, balance: ServerLocationBalance, time: string): Promise<void> {
  const id = balance.adjustmentId || newId();
  const reference = {
    referenceType: balance.referenceType || 'server_adjustment',
    referenceId: balance.referenceId || id,
  };
  await db.runAsync(
    `${INSERT_SERVER_MOVEMENT}, reason = COALESCE(excluded.reason, reason),
       adjusted_by = COALESCE(excluded.adjusted_by, adjusted_by), counted_by = COALESCE(excluded.counted_by, counted_by)`,
    movementValues(id, { ...balance, ...reference }, time),
  );
}

const INSERT_SERVER_MOVEMENT = `
  INSERT INTO inventory_adjustments
    (id, product_id, store_id, location_id, quantity_before, quantity_after, quantity_change, adjustment_type, reason,
     adjusted_by, counted_by, reference_type, reference_id, applies_balance, created_at)
  VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, 0, ?)
  ON CONFLICT(id) DO UPDATE SET location_id = excluded.location_id, quantity_before = excluded.quantity_before,
    quantity_after = excluded.quantity_after, quantity_change = excluded.quantity_change, applies_balance = 0,
    created_at = excluded.created_at`;

const movementValues = (id: string, row: ServerLedgerRow, time: string) => [
  id,
  row.productId,
  row.storeId,
  row.locationId ?? null,
  row.heldBefore ?? row.quantityBefore,
  row.heldAfter ?? row.quantityAfter,
  row.quantityChange,
  row.adjustmentType,
  row.reason ?? null,
  row.adjustedBy ?? null,
  row.countedBy ?? null,
  row.referenceType ?? null,
  row.referenceId ?? null,
  time,
];

export interface ServerLedgerRow extends Omit<ServerLocationBalance, 'adjustmentId' | 'locationId'> {
  id?: string | null;
  locationId?: string | null;
}

/** Keeps a movement that the server made, and moves no figure. Gives the row's id. */
export async function recordInventoryAdjustmentLedger(row: ServerLedgerRow, db?: LocalDb): Promise<string> {
  if (!db)
    return withDbTransaction((own) => recordInventoryAdjustmentLedger(row, own), `inventory:ledger:${row.productId}`);
  const id = row.id || newId();
  await db.runAsync(
    `${INSERT_SERVER_MOVEMENT}, reason = excluded.reason, adjusted_by = excluded.adjusted_by, counted_by = excluded.counted_by,
       reference_type = excluded.reference_type, reference_id = excluded.reference_id`,
    movementValues(id, row, row.timestamp || nowIso()),
  );
  return id;
}
