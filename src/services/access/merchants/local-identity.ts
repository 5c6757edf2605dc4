/*
 * Keeps the names and the owner of merchants in the local table merchants. A server record first
 * updates the row with its id; if there is none, a new row is added, provided that the owner is
 * known. Listeners are then told that the table may have changed, and the reader gives back the
 * two names.
 */
import { withLocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { usableMerchantName } from '@/lib/access/merchant-identity';
import { nowIso } from '@/lib/dates/time';
import { filledText, type ServerRow } from '@/lib/values/server-row';
import { localDataEvents } from '@/stores/local-data-events';

/**
 * Gives null for blank text and for anything that isn't a string, so "  " counts as missing.
 */
const trimmed = (value: unknown): string | null => (typeof value === 'string' && value.trim()) || null;

/**
 * Unlike the writing below, a failed read reaches the caller.
 */
export function readLocalMerchantIdentity(merchantId: string) {
  return withLocalDb((db) =>
    db.getFirstAsync<{ name: string | null; legal_name: string | null }>(
      'SELECT name, legal_name FROM merchants WHERE id = ? LIMIT 1',
      [merchantId],
    ),
  );
}

/**
 * Takes over what a server record knows of a merchant, so that its name is there offline. A record that leaves
 * something out takes nothing away. Only a service to others: it never fails.
 */
export async function persistMerchantIdentityLocally(merchant: ServerRow): Promise<void> {
  const id = filledText(merchant.id);
  const name = usableMerchantName(merchant.name);
  const legalName = usableMerchantName(merchant.legal_name);
  const ownerId = trimmed(merchant.owner_user_id);
  // A record needs its id and at least a usable name or an owner. One that brings only a new
  // kyc_status is passed over.
  if (!id || (!name && !legalName && !ownerId)) return;
  const now = nowIso();
  try {
    await withDbTransaction(async (db) => {
      // A null that is bound here keeps the stored value: with a null name, COALESCE falls back to
      // the column itself. Only updated_at is set in every case.
      const { changes } = await db.runAsync(
        `UPDATE merchants SET name = COALESCE(?, name), legal_name = COALESCE(?, legal_name),
           owner_user_id = COALESCE(?, owner_user_id), kyc_status = COALESCE(?, kyc_status),
           entity_type = COALESCE(?, entity_type), updated_at = ? WHERE id = ?`,
        [name, legalName, ownerId, filledText(merchant.kyc_status), filledText(merchant.entity_type), now, id],
      );
      // No change means that there is no row with this id. Without an owner none is created.
      if (changes > 0 || !ownerId) return;
      // Gaps are filled with defaults, as there is no older row to keep values from. The name goes
      // from the usable one to the raw text to "Merchant", and a version that is missing, 0 or not
      // a number becomes 1.
      await db.runAsync(
        `INSERT INTO merchants (id, name, slug, owner_user_id, entity_type, legal_name, tin, kyc_status, status, version, created_at, updated_at)
         VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
        [
          id,
          name ?? trimmed(merchant.name) ?? 'Merchant',
          filledText(merchant.slug),
          ownerId,
          filledText(merchant.entity_type) ?? 'individual',
          legalName,
          filledText(merchant.tin),
          filledText(merchant.kyc_status) ?? 'not_started',
          filledText(merchant.status) ?? 'active',
          Number(merchant.version) || 1,
          filledText(merchant.created_at) ?? now,
          filledText(merchant.updated_at) ?? now,
        ],
      );
    }, `merchantIdentity:${id}`);
    // Sent after the transaction, so that a listener that reads again finds the new values. A
    // failed write skips it.
    localDataEvents.emit({ source: 'local-write', reason: 'merchant-identity', tables: ['merchants'] });
  } catch {
    // The next answer that names the merchant brings it again.
  }
}
