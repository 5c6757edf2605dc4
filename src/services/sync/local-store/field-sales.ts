import type { LocalDb } from '@/db/driver/types';
import type { ServerRow } from '@/lib/values/server-row';
import { applyFieldRows, FIELD_TABLES, type FieldTable } from '@/services/field/server-rows';
import { replaceRows } from './replace-rows';

/** Stops belong to an outlet through their route; those of a route that is gone go with it. */
const STOPS_OF_OUTLET = 'NOT EXISTS (SELECT 1 FROM agent_routes WHERE id = route_id AND store_id <> ?)';

/** Puts the snapshot's covers, duty days, visits, routes and goals in the place of the stored ones. */
export async function replaceFieldTables(
  db: LocalDb,
  storeId: string,
  snapshot: { readonly [table in FieldTable]?: readonly ServerRow[] },
  now: string,
): Promise<void> {
  for (const table of FIELD_TABLES) {
    const rows = snapshot[table];
    if (!rows) continue;
    const where = table === 'agent_route_stops' ? STOPS_OF_OUTLET : 'store_id = ?';
    await replaceRows(db, { table, where, params: [storeId] }, rows, (free) =>
      applyFieldRows(db, table, free, { now }),
    );
  }
}
