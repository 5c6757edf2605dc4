import type { Entry } from './acts';
import type { Till } from './device';

/** The row in which a till shows what came of an act. */
export function finding(table: Entry['table'], where: string, params: (string | number)[], facts: Partial<Entry> = {}) {
  return async (till: Till): Promise<Entry | null> => {
    const [row] = await till.read(`SELECT id FROM ${table} WHERE ${where}`, params);
    return row ? { table, id: String(row.id), ...facts } : null;
  };
}
