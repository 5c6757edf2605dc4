/*
 * Saves the first stock of a newly created product and supplies the messages for when that can't
 * be done. The kind of place decides the route: a floor is recorded through the local inventory
 * service, a warehouse through a request to the server. `findConnectionProblem` follows the same
 * split, so it belongs before `saveOpeningStock`.
 */
import type { FormProblem } from '@/lib/catalog/unit-editing/draft-problems';
import { newId } from '@/lib/ids';
import { isOnline } from '@/lib/network';
import { openingKey } from '@/lib/stock/workspace/opening';
import { triggerForegroundSync } from '@/services/local-write';
import { recordInventoryAdjustment } from '@/services/stock';
import type { OpeningPlace } from '@/services/stock/opening-places';
import { adjustStock } from '@/services/stock/server-adjustments';
import { useAuthStore } from '@/stores/auth-store';

export const INVALID_OPENING_QUANTITY: FormProblem = {
  title: 'Invalid Quantity',
  message: 'Please enter a valid stock level (0 or greater).',
};

export const noPlaceProblem = (isLoading: boolean): FormProblem => ({
  title: 'Where?',
  message: isLoading
    ? 'Still loading places. Wait a moment or try again.'
    : 'Could not load Floor for this outlet. Connect and sync, then use Inventory → Opening Stock, or try again.',
});

/** The Floor's stock is this device's to write. A warehouse's is the server's. */
export async function findConnectionProblem(place: OpeningPlace): Promise<FormProblem | null> {
  // A floor returns at once, without the network being asked.
  if (place.kind === 'floor' || (await isOnline())) return null;
  return { title: 'You need a connection', message: 'Opening stock needs a short online moment to save.' };
}

export async function saveOpeningStock(opening: {
  storeId: string;
  productId: string;
  place: OpeningPlace;
  quantity: number;
}): Promise<void> {
  const { storeId, productId, place, quantity } = opening;
  // Undefined when nobody is signed in, and passed on as such in both branches.
  const adjustedBy = useAuthStore.getState().user?.id;
  const reason = 'Opening stock';
  if (place.kind === 'floor') {
    // Each call makes a new reference id, so two floor calls are recorded under different
    // references.
    const reference = { adjustmentType: 'received', referenceType: 'opening', referenceId: newId() };
    await recordInventoryAdjustment({
      storeId,
      productId,
      locationId: place.id,
      delta: quantity,
      reason,
      adjustedBy,
      ...reference,
    });
    return;
  }
  // The product is seconds old, and may still be in the outbox.
  await triggerForegroundSync('manual', { userRequested: true });
  // Sent only after the sync has been awaited, because the server has to know the product first.
  // The key is built from place and product, not made new here as the floor's reference is.
  await adjustStock({
    product_id: productId,
    store_id: storeId,
    location_id: place.id,
    location_type: 'warehouse',
    adjustment_type: 'correction',
    quantity_change: quantity,
    reason,
    adjusted_by: adjustedBy,
    idempotency_key: openingKey(place.id, productId),
  });
}
