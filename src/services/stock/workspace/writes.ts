import { isOnline } from '@/lib/network';
import { messageOr } from '@/lib/values/error-message';
import { type LocalWrite, requestSync } from '@/services/local-write';
import { type InventoryAdjustment, recordInventoryAdjustment } from '../movements';
import { adjustStock, type WarehouseAdjustment } from '../server-adjustments';
import { type CommandFailure, type LiveCommandDeps, refusal } from './context';

/** Written here and queued for the server. Transfers and deliveries are the server's to write. */
export function writeFloorAdjustment(
  context: LiveCommandDeps,
  adjustment: Omit<InventoryAdjustment, 'storeId'>,
  write?: LocalWrite,
) {
  if (['transfer', 'consignment'].includes(adjustment.adjustmentType))
    throw new Error('Floor outbox cannot emit transfer or consignment.');
  const adjustedBy = adjustment.adjustedBy ?? context.actorUserId;
  return recordInventoryAdjustment({ ...adjustment, storeId: context.storeId, adjustedBy }, write);
}

export async function writeWarehouseAdjustment(
  { storeId }: LiveCommandDeps,
  adjustment: Omit<WarehouseAdjustment, 'store_id' | 'location_type'>,
): Promise<{ ok: true } | CommandFailure> {
  if (!(await isOnline())) return refusal('Connect to update warehouse stock.', { stage: 'warehouse' });
  try {
    await adjustStock({
      adjusted_by: null,
      counted_by: null,
      ...adjustment,
      store_id: storeId,
      location_type: 'warehouse',
    });
    return { ok: true };
  } catch (error) {
    // This device's figure may be behind the server's: by this very change, if only its answer was lost.
    requestSync();
    return refusal(messageOr(error, 'Warehouse adjust failed.'), { stage: 'warehouse' });
  }
}
