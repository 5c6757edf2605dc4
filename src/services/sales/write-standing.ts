import type { LocalDb, ReadDb, SqlStatement, SqlValue } from '@/db';
import { nowIso } from '@/lib/dates/time';
import type { Standing } from '@/lib/sales/standings';

type Columns = Readonly<Record<string, SqlValue>>;

interface WrittenWithIt {
  at?: string;
  till?: Columns;
  sale?: Columns;
  /** Laid over the till's metadata and the commerce record's source. A key with null goes. */
  metadata?: object;
  source?: object;
}

/** The one way in which a sale changes how it stands on this device: in both of its records. */
export async function writeStanding(
  db: LocalDb,
  saleId: string,
  { payment_status, ...states }: Standing,
  { at: updated_at = nowIso(), till, sale, metadata, source }: WrittenWithIt = {},
): Promise<void> {
  await db.runManyAsync([
    update('transactions', saleId, { payment_status, ...till, updated_at }, { metadata }),
    update('sales', saleId, { ...states, ...sale, updated_at }, { source }),
  ]);
}

/** Kept with a sale that is voided or cancelled: the server judges by how far this till took it to be. */
export const readStageBeforeVoid = (db: ReadDb, saleId: string) =>
  db.getFirstAsync<{ fulfillment_status: string | null }>('SELECT fulfillment_status FROM sales WHERE id = ?', [
    saleId,
  ]);

function update(
  table: string,
  id: string,
  columns: Columns,
  patches: Record<string, object | undefined>,
): SqlStatement {
  const patched = Object.entries(patches).filter(([, patch]) => patch);
  const set = [
    ...Object.keys(columns).map((column) => `${column} = ?`),
    ...patched.map(([column]) => `${column} = json_patch(IIF(json_valid(${column}), ${column}, '{}'), ?)`),
  ];
  return {
    sql: `UPDATE ${table} SET ${set.join(', ')} WHERE id = ?`,
    params: [...Object.values(columns), ...patched.map(([, patch]) => JSON.stringify(patch)), id],
  };
}
