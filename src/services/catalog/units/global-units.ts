import { type LocalDb, withLocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { serverOrDevice, withinServerWait } from '@/lib/async/server-or-device';
import {
  deriveAbbreviation,
  type GlobalUnitChoice,
  isPersistedCatalogUnitId,
  normalizeUnitKey,
  sortUnitsByName,
} from '@/lib/catalog/unit-editing/unit-choices';
import { nowIso } from '@/lib/dates/time';
import { newId } from '@/lib/ids';
import { measuredUnitType } from '@/lib/intake/packaging-text';
import { apiClient } from '@/services/api';
import { writeLocally } from '@/services/local-write';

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

/** With an id, a unit that was made here meanwhile is the same one. */
export const createGlobalUnit = (unit: Omit<GlobalUnit, 'id'> & { id?: string }): Promise<GlobalUnit> =>
  apiClient.post('/units', unit);

const PIECE = { name: 'Piece', abbreviation: 'pcs', type: 'count', conversion_factor: 1, is_active: true };

/** The base unit of a product that names none. It is made when there is none yet: by the server, or else here. */
export async function resolvePieceUnitId(): Promise<string> {
  const known = await withLocalDb((db) =>
    db.getFirstAsync<{ id: string }>(
      `SELECT id FROM global_units WHERE COALESCE(is_active, 1) = 1 AND lower(name) LIKE '%piece%'
       ORDER BY lower(trim(name)) = 'piece' DESC, rowid LIMIT 1`,
    ),
  );
  return known?.id ?? makeUnit(PIECE, '[default-sell-unit] createGlobalUnit failed, inserting Piece locally');
}

/** A unit as the server tells of it. */
type UnitReference = Pick<GlobalUnit, 'id' | 'name'> & {
  [Column in 'abbreviation' | 'type' | 'parent_id' | 'created_at' | 'updated_at']?: string | null;
} & Partial<Pick<GlobalUnit, 'is_active' | 'conversion_factor'>>;

const toChoice = ({ id, name, abbreviation, type }: UnitReference): GlobalUnitChoice => ({
  id,
  name,
  abbr: abbreviation ?? '',
  // Units that an older build made are all "count".
  type: type && type !== 'count' ? type : (measuredUnitType(name) ?? type ?? null),
});

/** The units to choose from: the server's, else this device's. `later` gets the server's after all. Never fails. */
export function loadGlobalUnitCatalog(later?: (units: GlobalUnitChoice[]) => void): Promise<GlobalUnitChoice[]> {
  const read = async () => {
    const units = await getGlobalUnits();
    if (!Array.isArray(units) || units.length === 0) return loadDeviceUnitCatalog();
    return units.filter((unit) => unit.name && unit.is_active !== false).map(toChoice);
  };
  const readDevice = (failure: unknown) => {
    console.warn('[global-unit-catalog] API global units failed; trying local', failure);
    return loadDeviceUnitCatalog();
  };
  return serverOrDevice(read(), readDevice, later);
}

export async function loadDeviceUnitCatalog(): Promise<GlobalUnitChoice[]> {
  try {
    return sortUnitsByName((await readActiveUnits()).map(toChoice));
  } catch (error) {
    console.warn('[global-unit-catalog] local global units failed', error);
    return [];
  }
}

const readActiveUnits = () =>
  withLocalDb((db) =>
    db.getAllAsync<UnitReference>(
      'SELECT id, name, abbreviation, type FROM global_units WHERE COALESCE(is_active, 1) = 1 AND name IS NOT NULL',
    ),
  );

/** The id of a chosen unit, which this device knows afterwards. A unit that nobody has yet is made. */
export async function resolveCatalogUnitId(unit: GlobalUnitChoice): Promise<string> {
  const name = unit.name.trim();
  if (!name) throw new Error('A sell unit is required.');
  if (isPersistedCatalogUnitId(unit.id) && !unit.isFallback) {
    await cacheGlobalUnitReferences([{ id: unit.id, name, abbreviation: unit.abbr, type: unit.type }]);
    return unit.id;
  }
  const known = (await readActiveUnits()).find((row) => normalizeUnitKey(row.name) === normalizeUnitKey(name));
  const abbreviation = unit.abbr.trim() || deriveAbbreviation(name);
  return (
    known?.id ??
    makeUnit(
      { ...PIECE, name, abbreviation, type: measuredUnitType(name) ?? PIECE.type },
      '[global-unit-catalog] createGlobalUnit failed; inserting locally',
    )
  );
}

async function makeUnit(wanted: Omit<GlobalUnit, 'id'>, warning: string): Promise<string> {
  const id = newId();
  const created = await withinServerWait(createGlobalUnit({ id, ...wanted })).catch((error) =>
    console.warn(warning, error),
  );
  const now = nowIso();
  const unit = { ...wanted, id, ...created, created_at: now, updated_at: now };
  // The server's unit is written too: until it is here, the till finds no way to sell the product.
  await writeLocally({ reason: 'unit-created', tables: ['global_units'], assertPolicy: !created }, async (write) => {
    await cacheGlobalUnitReferences([unit], write.db);
    if (!created)
      await write.enqueue({ entityType: 'global_units', entityId: unit.id, operation: 'create', payload: unit });
  });
  return unit.id;
}

/** Queues nothing, and leaves a unit alone that is here already. With `db` it is a step of the caller's transaction. */
export async function cacheGlobalUnitReferences(units: readonly UnitReference[], db?: LocalDb): Promise<void> {
  if (!db) return withDbTransaction((own) => cacheGlobalUnitReferences(units, own));
  const now = nowIso();
  for (const unit of units) {
    await db.runAsync(
      `INSERT OR IGNORE INTO global_units
         (id, name, abbreviation, type, is_active, conversion_factor, parent_id, created_at, updated_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      [
        unit.id,
        unit.name,
        unit.abbreviation || unit.name,
        unit.type ?? null,
        Number(unit.is_active !== false),
        unit.conversion_factor ?? 1,
        unit.parent_id ?? null,
        unit.created_at ?? now,
        unit.updated_at ?? now,
      ],
    );
  }
}
