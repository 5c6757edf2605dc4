/*
 * Lists the places that goods of an undone sale can go back to. One query picks the live places
 * and, beside each, the mode of its latest settlement since the goods were taken; the mapping then
 * turns stored type words and flags into the fields of an UndoPlace.
 */
import type { ReadDb } from '@/db';
import type { InventoryLocationRow } from '@/db/schema/rows';
import { servesOutletSql } from '@/db/stock';
import type { UndoPlace } from '@/lib/sales/undo/sale';
import { wordOf } from '@/lib/values/words';

/** The outlet's own places, and the warehouses that serve it, as they are for goods that were taken at that time. */
export async function loadUndoSalePlaces(db: ReadDb, storeId: string, takenAt: string): Promise<UndoPlace[]> {
  // A settlement from before takenAt doesn't count: a van emptied at 9:00, for goods taken at
  // 10:00, gets null here and is not vanSettled.
  const places = await db.getAllAsync<InventoryLocationRow & { last_settlement: string | null }>(
    `SELECT place.*, (SELECT mode FROM van_settlements WHERE store_id = ?1 AND location_id = place.id
         AND status = 'confirmed' AND superseded_at IS NULL
         AND julianday(confirmed_at) > julianday(?2) ORDER BY confirmed_at DESC LIMIT 1) AS last_settlement
     FROM inventory_locations place WHERE deleted_at IS NULL AND COALESCE(is_active, 1) != 0
       AND (store_id = ?1 OR location_type = 'warehouse' AND merchant_id = (SELECT merchant_id FROM stores WHERE id = ?1)
         AND ${servesOutletSql('place', '?1')})
     ORDER BY name`,
    [storeId, takenAt],
  );
  return places.map((place) => ({
    id: place.id,
    name: place.name ?? '',
    kind: kindOf(place),
    vanSettled: wordOf(place.last_settlement) === 'return',
    isMainWarehouse: kindOf(place) === 'warehouse' && place.is_default === 1,
    repUserId: place.assigned_user_id,
  }));
}

function kindOf(place: InventoryLocationRow): UndoPlace['kind'] {
  const type = wordOf(place.location_type);
  // The floor flag wins over the type, so a warehouse row with is_default_floor is a 'floor' and
  // can't be the main warehouse either.
  if (type === 'floor' || place.is_default_floor) return 'floor';
  if (type === 'agent_bag' || type === 'van') return 'van';
  return type === 'warehouse' ? type : 'other';
}
