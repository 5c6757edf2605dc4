/*
 * Brings this device's stock figures for one product at one place into line with the server's. The
 * place's balance is set first, then the movement is logged as acknowledged, and only for a floor
 * location does the same figure go on to the outlet's inventory row and the product.
 * applyServerLocationBalance opens a transaction for this; a caller of writeServerLocationBalance
 * must bring its own, or a failure halfway would leave the tables disagreeing. One time stamp is
 * shared by all the rows written.
 */
import type { LocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { isFloorLocation } from '@/db/stock';
import { nowIso } from '@/lib/dates/time';
import { newId } from '@/lib/ids/index';

/** What the server says lies at a place after a movement. */
export interface ServerLocationBalance {
  /** The movement's id at the server. */
  adjustmentId?: string | null;
  storeId: string;
  productId: string;
  locationId: string;
  quantityBefore: number;
  quantityAfter: number;
  /**
   * Logged as it was sent. The balance is never computed from it: quantityAfter alone decides what
   * is stored.
   */
  quantityChange: number;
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
  const { storeId, productId, locationId, quantityAfter } = balance;
  // An empty time stamp counts as missing too, and the device's clock fills in.
  const time = balance.timestamp || nowIso();
  // The figure is set, not added: with 7 stored and a quantityAfter of 4 the row holds 4, and a
  // repeat of the same message still gives 4.
  await db.runAsync(
    `INSERT INTO inventory_balances (product_id, store_id, location_id, quantity_base, updated_at) VALUES (?, ?, ?, ?, ?)
     ON CONFLICT(product_id, store_id, location_id)
     DO UPDATE SET quantity_base = excluded.quantity_base, updated_at = excluded.updated_at`,
    [productId, storeId, locationId, quantityAfter, time],
  );
  // Has to come before the floor check, which returns early; otherwise movements at other places
  // would go unlogged.
  await writeAcknowledgedMovement(db, balance, time);
  if (!(await isFloorLocation(db, storeId, locationId))) return;
  await db.runAsync(
    `INSERT INTO inventory (product_id, store_id, quantity, updated_at) VALUES (?, ?, ?, ?)
     ON CONFLICT(product_id, store_id) DO UPDATE SET quantity = excluded.quantity, updated_at = excluded.updated_at`,
    [productId, storeId, quantityAfter, time],
  );
  await db.runAsync('UPDATE products SET stock_quantity = ?, updated_at = ? WHERE id = ?', [
    quantityAfter,
    time,
    productId,
  ]);
}

/** With `applies_balance` 0 the movement no longer counts for repairs that add up this device's own movements. */
async function writeAcknowledgedMovement(db: LocalDb, balance: ServerLocationBalance, time: string): Promise<void> {
  // With the server's id, a movement that is already logged under it is updated instead of added
  // once more. A fresh id can only add a row.
  const id = balance.adjustmentId || newId();
  // On a known id the type, product, outlet and reference keep what the first insert gave them,
  // and a null reason, adjuster or counter doesn't wipe a stored one.
  await db.runAsync(
    `INSERT INTO inventory_adjustments
       (id, product_id, store_id, location_id, quantity_before, quantity_after, quantity_change, adjustment_type, reason,
        adjusted_by, counted_by, reference_type, reference_id, applies_balance, created_at)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, 0, ?)
     ON CONFLICT(id) DO UPDATE SET location_id = excluded.location_id, quantity_before = excluded.quantity_before,
       quantity_after = excluded.quantity_after, quantity_change = excluded.quantity_change,
       reason = COALESCE(excluded.reason, reason), adjusted_by = COALESCE(excluded.adjusted_by, adjusted_by),
       counted_by = COALESCE(excluded.counted_by, counted_by), applies_balance = 0, created_at = excluded.created_at`,
    [
      id,
      balance.productId,
      balance.storeId,
      balance.locationId,
      balance.quantityBefore,
      balance.quantityAfter,
      balance.quantityChange,
      balance.adjustmentType,
      balance.reason ?? null,
      balance.adjustedBy ?? null,
      balance.countedBy ?? null,
      balance.referenceType || 'server_adjustment',
      balance.referenceId || id,
      time,
    ],
  );
}
