import { normalizeId } from '@/lib/ids/normalize-id';
import { adoptChangedPaymentMethods } from '@/services/settings/pos-payment-policy';
import { invalidateBootstrapFreshness } from '@/services/sync/store-protocol';
import { readAnnouncement } from './announcement';

/** Only what can't wait for the pull, which brings the settings themselves. */
export async function onSettingsUpdate(payload: unknown): Promise<void> {
  const { id, changes } = readAnnouncement(payload);
  console.log('[RealtimeSync] Received settings:update', id);
  if (!changes) return;
  // Data of another shape is on its way: the copy on this device was built for the old one.
  const changesShape = 'store_protocol_version' in changes || 'stock_authority' in changes;
  if (id && changesShape) await invalidateBootstrapFreshness(id);
  const storeId = normalizeId(id ?? changes.store_id);
  if (storeId && changes.pos_payment_methods != null) {
    await adoptChangedPaymentMethods(storeId, changes.pos_payment_methods);
  }
}
