import { withLocalDb } from '@/db';
import { type DeliveryPricingPolicy, parseDeliveryPricingPolicy } from '@/lib/organisation/delivery-policy';

/** What the outlet charges for a delivery, as this device last heard. */
export async function loadDeliveryPricing(storeId: string): Promise<DeliveryPricingPolicy> {
  const row = await withLocalDb((db) =>
    db.getFirstAsync<{ delivery_pricing_policy: string | null }>(
      'SELECT delivery_pricing_policy FROM store_settings WHERE store_id = ?',
      [storeId],
    ),
  );
  return parseDeliveryPricingPolicy(row?.delivery_pricing_policy);
}
