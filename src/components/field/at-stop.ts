import { router } from 'expo-router';
import { FIELD_SELL_HUB_HREF } from '@/lib/field/field-selling';
import { noteHubReturnAfterSale } from '@/lib/field/still-at-stop';
import { REGISTER_HREF } from '@/lib/landing/routes';
import { keepTillVisit } from '@/services/field/till-visit';
import { useCartStore } from '@/stores/cart';

/** "take_order" books for later; anything else sells from the van. */
export type SellingAction = 'van_sale' | 'take_order';

/** Opens the register for the running visit. The cart's goods stay, and are sold in the new way. */
export async function sellAtStop(hubAction: SellingAction, bagLocationId: string | null): Promise<void> {
  await keepTillVisit();
  const { activeVisit, startActiveVisit, setCheckout } = useCartStore.getState();
  if (!activeVisit) return;
  startActiveVisit({ ...activeVisit, bagLocationId, hubAction, openedAs: hubAction });
  setCheckout({ fulfillmentMode: hubAction === 'take_order' ? 'deliver_later' : 'take_now' });
  router.navigate(REGISTER_HREF);
}

/** After a sale on a visit. False where the till is on none. */
export function backToStop(): boolean {
  if (!useCartStore.getState().activeVisit) return false;
  noteHubReturnAfterSale(true);
  router.dismissTo(FIELD_SELL_HUB_HREF);
  return true;
}
