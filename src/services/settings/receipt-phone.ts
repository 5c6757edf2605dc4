/*
 * Finds the phone number for an outlet's receipts, and reads the owner's from the local database
 * only when the outlet has no usable one.
 */
import { withLocalDb } from '@/db';
import { pickReceiptPhone } from '@/lib/receipts/receipt-rules';

/** The number on an outlet's receipts: its own, else its owner's. */
export async function resolveReceiptPhone(
  outlet: { id?: string | null; phone?: string | null } | null | undefined,
): Promise<string | undefined> {
  const own = pickReceiptPhone(outlet?.phone);
  const storeId = outlet?.id;
  if (own || !storeId) return own;
  // A failed read counts as no owner: the receipt then goes without a number.
  const owner = await withLocalDb((db) =>
    db.getFirstAsync<{ phone: string | null }>(
      "SELECT u.phone FROM users u JOIN store_members m ON m.user_id = u.id WHERE m.store_id = ? AND m.role = 'owner'",
      [storeId],
    ),
  ).catch(() => null);
  return pickReceiptPhone(owner?.phone);
}
