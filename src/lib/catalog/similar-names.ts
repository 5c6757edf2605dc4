/** A shorter text resembles too much. */
export const SIMILAR_NAME_MIN_LENGTH = 3;

export const isProductRowActive = (value: unknown): boolean => value === 1 || value === true;

/** The same name first, then names that begin with the text, then those that hold it. */
export function rankSimilarProductNames<Row extends { name: string | null }>(
  query: string,
  rows: readonly Row[],
  limit = 5,
): Row[] {
  const wanted = query.trim().toLowerCase();
  if (wanted.length < SIMILAR_NAME_MIN_LENGTH) return [];
  const plainName = (row: Row) => (row.name ?? '').trim().toLowerCase();
  const rank = (row: Row) => Number(plainName(row) !== wanted) + Number(!plainName(row).startsWith(wanted));
  return rows
    .filter((row) => plainName(row).includes(wanted))
    .sort((a, b) => rank(a) - rank(b) || (a.name ?? '').localeCompare(b.name ?? ''))
    .slice(0, limit);
}
