/*
 * Records which sales a customer's store credit settles, and lists those settlements again as
 * history. Each sale gets its own row, and all rows of one spend carry the same key, by which a
 * repeated spend is recognised and the history is grouped. Row, queue entry and touched table go
 * through the caller's write.
 */
import { withLocalDb } from '@/db';
import { insertOneRow } from '@/db/one-row';
import { nowIso } from '@/lib/dates/time';
import { newId } from '@/lib/ids';
import type { UseCreditHistoryGroup } from '@/lib/receivables/payment-wording';
import { usableLines } from '@/lib/receivables/settlement';
import type { AllocationLine } from '@/lib/sales/allocation/oldest-first';
import type { LocalWrite } from '@/services/local-write';

// Store credit that settles a sale moves no balance: the running total had set the two against each other already.

export interface CreditSpend {
  customerId: string;
  storeId: string;
  /**
   * Must stay the same when a spend is tried again; a new key would settle the same sales a second
   * time.
   */
  idempotencyKey: string;
  recordedBy?: string | null;
  lines: readonly AllocationLine[];
}

/** A sale that this key has paid already is passed over. */
export async function insertUseCreditAllocations(write: LocalWrite, spend: CreditSpend): Promise<void> {
  const now = nowIso();
  for (const { saleId, amountCents } of usableLines(spend.lines)) {
    // Looked up for each sale and not once for the key, so a spend can be completed: if the key
    // has paid sale A but not B, a repeat adds only B. A second line for the same sale is passed
    // over too, as the first is already in the table.
    const earlier = await write.db.getFirstAsync(
      'SELECT 1 FROM use_credit_allocations WHERE idempotency_key = ? AND sale_id = ? AND deleted_at IS NULL',
      [spend.idempotencyKey, saleId],
    );
    if (earlier) continue;
    const row = {
      id: newId(),
      store_id: spend.storeId,
      customer_id: spend.customerId,
      sale_id: saleId,
      amount_cents: amountCents,
      idempotency_key: spend.idempotencyKey,
      status: 'applied',
      recorded_by: spend.recordedBy ?? null,
      created_at: now,
      updated_at: now,
      deleted_at: null,
      version: 1,
    };
    await insertOneRow(write.db, 'use_credit_allocations', row);
    // The queued copy names the outlet as tenant_id as well, which the local table row doesn't
    // carry.
    const payload = { ...row, tenant_id: spend.storeId };
    await write.enqueue({ entityType: 'use_credit_allocations', entityId: row.id, operation: 'create', payload });
    write.touch(['use_credit_allocations']);
  }
}

/** One entry a settlement, oldest first. */
export const listUseCreditHistoryGroups = (customerId: string, storeId?: string | null) =>
  withLocalDb((db) =>
    db.getAllAsync<UseCreditHistoryGroup>(
      `SELECT TRIM(idempotency_key) AS idempotencyKey, SUM(MAX(0, amount_cents)) AS amountCents, COUNT(*) AS saleCount,
         MIN(created_at) AS createdAt FROM use_credit_allocations
       WHERE customer_id = ?1 AND (?2 IS NULL OR store_id = ?2) AND status = 'applied' AND deleted_at IS NULL
         AND TRIM(idempotency_key) <> '' GROUP BY 1 ORDER BY createdAt, MIN(rowid)`,
      [customerId, storeId || null],
    ),
  );
