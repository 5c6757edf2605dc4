import { withDbTransaction } from '@/db/db-queue';
import { nowIso } from '@/lib/dates/time';
import { filledText, type ServerRow } from '@/lib/values/server-row';
import { localDataEvents } from '@/stores/local-data-events';

/** Names that a merchant has before anybody gave it one. They count as no name. */
const PLACEHOLDER_NAMES = ['merchant', 'my business'];

export function isPlaceholderMerchantName(name: unknown): boolean {
  return typeof name === 'string' && PLACEHOLDER_NAMES.includes(name.trim().toLowerCase());
}

const trimmed = (value: unknown): string | null => (typeof value === 'string' && value.trim()) || null;
const usableName = (value: unknown) => (isPlaceholderMerchantName(value) ? null : trimmed(value));

/**
 * Takes over what a server record knows of a merchant, so that its name is there offline. A record that leaves
 * something out takes nothing away. Only a service to others: it never fails.
 */
export async function persistMerchantIdentityLocally(merchant: ServerRow): Promise<void> {
  const id = filledText(merchant.id);
  const name = usableName(merchant.name);
  const legalName = usableName(merchant.legal_name);
  const ownerId = trimmed(merchant.owner_user_id);
  if (!id || (!name && !legalName && !ownerId)) return;
  const now = nowIso();
  try {
    await withDbTransaction(async (db) => {
      const { changes } = await db.runAsync(
        `UPDATE merchants SET name = COALESCE(?, name), legal_name = COALESCE(?, legal_name),
           owner_user_id = COALESCE(?, owner_user_id), updated_at = ? WHERE id = ?`,
        [name, legalName, ownerId, now, id],
      );
      if (changes > 0 || !ownerId) return;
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
    localDataEvents.emit({ source: 'local-write', reason: 'merchant-identity', tables: ['merchants'] });
  } catch {
    // The next answer that names the merchant brings it again.
  }
}
