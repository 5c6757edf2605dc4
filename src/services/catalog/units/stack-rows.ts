import type { LocalDb, ReadDb } from '@/db';
import { sqliteInPlaceholders } from '@/db/sql-helpers';

/** The id of each live row of a product, by its unit. */
export async function readLiveStackIds(db: ReadDb, productId: string): Promise<Map<string, string>> {
  const rows = await db.getAllAsync<{ id: string; uom_id: string }>(
    'SELECT id, uom_id FROM product_uom_stacks WHERE product_id = ? AND deleted_at IS NULL',
    [productId],
  );
  return new Map(rows.map((row) => [row.uom_id, row.id]));
}

/** Writes only the columns that it is given, unlike a copy from the server: a unit's discount outlives its editor's save. */
export async function writeStackRow(
  db: LocalDb,
  row: { id: string; [column: string]: string | number | boolean | null },
): Promise<void> {
  const names = Object.keys(row);
  const updates = names
    .filter((name) => name !== 'id' && name !== 'created_at')
    .map((name) => `${name} = excluded.${name}`);
  await db.runAsync(
    `INSERT INTO product_uom_stacks (${names.join(', ')}) VALUES (${sqliteInPlaceholders(names.length)})
     ON CONFLICT(id) DO UPDATE SET ${updates.join(', ')}`,
    Object.values(row).map((value) => (typeof value === 'boolean' ? Number(value) : value)),
  );
}
