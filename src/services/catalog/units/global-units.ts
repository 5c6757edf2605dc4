import { withLocalDb } from '@/db';
import { nowIso } from '@/lib/dates/time';
import { newId } from '@/lib/ids';
import { apiClient } from '@/services/api';
import { type LocalWrite, writeLocally } from '@/services/local-write';

/** A unit of measure, shared by all merchants. */
export interface GlobalUnit {
  id: string;
  name: string;
  abbreviation: string;
  type: string;
  conversion_factor: number;
  is_active: boolean;
}

export const getGlobalUnits = (): Promise<GlobalUnit[]> => apiClient.get('/units');

export const createGlobalUnit = (unit: Omit<GlobalUnit, 'id'>): Promise<GlobalUnit> => apiClient.post('/units', unit);

const PIECE = { name: 'Piece', abbreviation: 'pcs', type: 'count', conversion_factor: 1, is_active: true };

/** The base unit of a product that names none. It is made when there is none yet: by the server, or else here. */
export async function resolvePieceUnitId(): Promise<string> {
  const known = await withLocalDb((db) =>
    db.getFirstAsync<{ id: string }>(
      `SELECT id FROM global_units WHERE COALESCE(is_active, 1) = 1 AND lower(name) LIKE '%piece%'
       ORDER BY lower(trim(name)) = 'piece' DESC, rowid LIMIT 1`,
    ),
  );
  if (known) return known.id;

  const created = await createGlobalUnit(PIECE).catch((error) =>
    console.warn('[default-sell-unit] createGlobalUnit failed, inserting Piece locally', error),
  );
  const now = nowIso();
  const unit = { ...PIECE, id: newId(), ...created, created_at: now, updated_at: now };
  // The server's unit is written too: until it is here, the till finds no way to sell the product.
  await writeLocally({ reason: 'unit-created', tables: ['global_units'], assertPolicy: !created }, async (write) => {
    await insertUnit(write, unit, now);
    if (!created)
      await write.enqueue({ entityType: 'global_units', entityId: unit.id, operation: 'create', payload: unit });
  });
  return unit.id;
}

async function insertUnit({ db }: LocalWrite, unit: GlobalUnit, now: string): Promise<void> {
  await db.runAsync(
    `INSERT OR IGNORE INTO global_units (id, name, abbreviation, type, is_active, conversion_factor, created_at, updated_at)
     VALUES (?, ?, ?, ?, 1, ?, ?, ?)`,
    [unit.id, unit.name, unit.abbreviation, unit.type, unit.conversion_factor, now, now],
  );
}
