import { withLocalDb } from '@/db';
import { partnerMinimumMessage } from '@/lib/cart/partner-labels';
import { useAuthStore } from '@/stores/auth-store';
import { useCartStore } from '@/stores/cart';

/** The cart always tells of a sale below its partner's minimum order. It is refused only where the outlet says so. */
export async function partnerMinimumRefusal(): Promise<string | null> {
  const { storeId, items, partnerPricing, getTotal } = useCartStore.getState();
  const currencyCode = useAuthStore.getState().selectedStore?.currency_code;
  const message = items.length > 0 ? partnerMinimumMessage(partnerPricing, getTotal(), currencyCode) : null;
  if (!message) return null;
  const blocks = await withLocalDb((db) =>
    db.getFirstAsync('SELECT 1 FROM store_settings WHERE store_id = ? AND block_partner_minimum_order = 1', [storeId]),
  );
  return blocks ? message : null;
}
