import type { LocalDb } from '@/db';
import { bindMappedRow, mapRows } from '@/db/mapped-row';
import { nowIso } from '@/lib/dates/time';
import type { ServerRow } from '@/lib/values/server-row';
import { moveCustomerRows } from '@/services/customers/move-rows';
import { getTill } from '@/stores/till';

export interface CustomerMerge {
  loserId: string | null | undefined;
  /** The surviving customer as the server sent it. */
  winner: ServerRow;
}

const SURVIVOR = mapRows('customers', {
  defaults: {
    name: 'Unknown Customer',
    total_purchases_cents: 0,
    credit_balance_cents: 0,
    total_visits: 0,
    party_type: 'person',
    version: 1,
  },
  skipOnUpdate: ['store_id', 'created_at'],
});

/**
 * The server merged a customer of this till into another one: the survivor is stored, everything that named the other
 * moves to it, and the other goes. The survivor's figures are the server's; nothing is added to them. Runs in the
 * caller's transaction.
 */
export async function adoptMergedCustomerInDb(
  db: Pick<LocalDb, 'runAsync'>,
  { loserId, winner }: CustomerMerge,
): Promise<void> {
  const winnerId = winner.id ? String(winner.id) : null;
  if (!loserId || !winnerId || loserId === winnerId) return;
  const storeId = winner.store_id || winner.tenant_id;
  if (storeId) await db.runAsync(SURVIVOR.upsertSql, bindMappedRow(SURVIVOR, survivorRow(winner, storeId), nowIso()));
  await moveCustomerRows(db, loserId, winnerId);
}

/** Empty texts say nothing, and the server spells its flags in several ways. */
function survivorRow(winner: ServerRow, storeId: unknown): ServerRow {
  const filled = Object.entries(winner).filter(([, value]) => value !== '');
  const isDefault = [true, 1, '1', 't', 'true'].some((yes) => yes === winner.is_default);
  return { ...Object.fromEntries(filled), store_id: storeId, is_default: isDefault };
}

/** Moves the open sale and the parked ones to the surviving customer. */
export function repointLiveCartAndParked(
  loserId: string | null | undefined,
  winnerId: string | null | undefined,
): void {
  if (loserId && winnerId && loserId !== winnerId) getTill()?.repointCustomer(loserId, winnerId);
}
