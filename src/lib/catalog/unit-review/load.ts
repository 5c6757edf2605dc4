/*
 * Reads the unit rules of many products chunk by chunk, one request after another, and halves a
 * chunk that the server refuses for its number of rows. Rows and errors gather in two collections
 * that the recursive calls share. A failure of another kind rejects the whole load.
 */
import { ApiError } from '../../api/api-error';
import type { CatalogUnitRule } from '../workspace/data';
import { chunk } from './outcomes';

const FIRST_CHUNK = 100;
export const TOO_MANY_UNITS_MESSAGE = 'This product has too many units to load at once.';
const ROW_CAP = /^ROW_CAP_EXCEEDED$|unit rows per request|row cap|too many (unit )?rows/i;

/** The server won't hand over so many unit rows at a time. */
export function isRowCapError(error: unknown): boolean {
  if (!(error instanceof ApiError) || error.statusCode !== 400) return false;
  const { message, error: reason, code } = error.payload ?? {};
  return [error.message, message, reason, code].some((text) => typeof text === 'string' && ROW_CAP.test(text));
}

export interface LoadedRules {
  rows: CatalogUnitRule[];
  /** By product. */
  errors: ReadonlyMap<string, string>;
}

/** Asks for half as many products at a time where the server finds their units too many. */
export async function fetchRulesAdaptive(
  productIds: readonly string[],
  readChunk: (productIds: readonly string[]) => Promise<readonly CatalogUnitRule[]>,
  { initialChunk = FIRST_CHUNK } = {},
): Promise<LoadedRules> {
  const rows: CatalogUnitRule[] = [];
  const errors = new Map<string, string>();
  const load = async (ids: readonly string[]): Promise<void> => {
    try {
      rows.push(...(await readChunk(ids)));
    } catch (error) {
      const [first] = ids;
      if (!isRowCapError(error) || first === undefined) throw error;
      // A single product can't be halved, so it is noted here and the others still load.
      if (ids.length === 1) {
        errors.set(first, TOO_MANY_UNITS_MESSAGE);
        return;
      }
      // Rounded up, so 3 ids become 2 and 1. Both parts are shorter than the whole, which ends the
      // recursion.
      const half = Math.ceil(ids.length / 2);
      await load(ids.slice(0, half));
      await load(ids.slice(half));
    }
  };
  // A size of 0 would make chunk divide by zero.
  for (const ids of chunk([...new Set(productIds)], Math.max(1, initialChunk))) await load(ids);
  return { rows, errors };
}
