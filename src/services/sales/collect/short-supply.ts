/*
 * Keeps one ledger row per order that credits the customer with booked goods that never came. The
 * plan gives the credit wanted and the credit already there, and applyShortSupply writes the
 * difference to the row, the balance and the sync queue together. Collection calls it inside its
 * own write, while the other entry point opens one just when something has to move.
 */
import { withLocalDb } from '@/db';
import { nowIso } from '@/lib/dates/time';
import { COD_SHORT_SUPPLY_NOTE } from '@/lib/sales/cod';
import { type LocalWrite, writeLocally } from '@/services/local-write';
import { planShortSupply } from '@/services/receivables/cod-booking';

/** Credits the customer with goods that were booked and not delivered. Gives the cents by which that credit moved. */
export async function reconcileCodShortSupplyCredit(saleId: string): Promise<number> {
  // A first look avoids opening a write for nothing. The plan is made again inside the write,
  // since the figures may have moved in between.
  const plan = await withLocalDb((db) => planShortSupply(db, saleId));
  if (!plan || plan.targetCents === plan.currentCents) return 0;
  const label = `reconcileCodShortSupplyCredit:${saleId}`;
  return writeLocally({ reason: 'cod-short-supply', tables: [], label }, (write) => applyShortSupply(write, saleId));
}

/** An order has one such row on every device, which is changed in place. */
export async function applyShortSupply(write: LocalWrite, saleId: string): Promise<number> {
  const plan = await planShortSupply(write.db, saleId);
  if (!plan || plan.targetCents === plan.currentCents) return 0;
  // Going from a credit of 3000 to 1000 gives -2000: the row becomes -1000 and the customer owes
  // 2000 more.
  const movedCents = plan.targetCents - plan.currentCents;
  const now = nowIso();
  // The insert takes its columns and values from this object, so its nine keys must match the nine
  // placeholders. Subtracting from 0 avoids a negative zero when the credit is withdrawn.
  const row = {
    id: plan.id,
    customer_id: plan.customerId,
    store_id: plan.storeId,
    transaction_id: saleId,
    amount_cents: 0 - plan.targetCents,
    type: 'adjustment',
    notes: COD_SHORT_SUPPLY_NOTE,
    created_at: plan.existing?.created_at ?? now,
    updated_at: now,
  };
  // Row and balance go in one batch. The row takes the whole new credit but the balance just the
  // move, or earlier credit would count twice.
  await write.db.runManyAsync([
    {
      sql: `INSERT INTO credit_transactions (${Object.keys(row).join(', ')}) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)
            ON CONFLICT(id) DO UPDATE SET amount_cents = excluded.amount_cents, updated_at = excluded.updated_at, deleted_at = NULL`,
      params: Object.values(row),
    },
    balanceChange(plan.customerId, -movedCents, now),
  ]);
  // The server gets the full row, not the move, so its amount replaces the earlier one.
  await write.enqueue({
    entityType: 'credit_transactions',
    entityId: row.id,
    operation: plan.existing ? 'update' : 'create',
    payload: row,
  });
  write.touch(['credit_transactions', 'customers']);
  return movedCents;
}

/**
 * Adds to the stored balance, with null counting as 0. Negative cents lower what the customer
 * owes.
 */
export const balanceChange = (customerId: string, cents: number, at: string) => ({
  sql: 'UPDATE customers SET credit_balance_cents = COALESCE(credit_balance_cents, 0) + ?, updated_at = ? WHERE id = ?',
  params: [cents, at, customerId],
});
