import type { ReadDb, SqlValue } from '@/db';
import { searchedWords, wordStartGlob } from '@/lib/catalog/product-search';

export interface Condition {
  clause: string;
  bindParams: SqlValue[];
}

/** Products of which every typed word occurs in the name or a code. */
export function foundBySearch(search: string): Condition[] {
  return searchedWords(search).map((word) => ({
    clause: '(p.name LIKE ? OR p.sku LIKE ? OR p.barcode LIKE ?)',
    bindParams: Array<string>(3).fill(`%${word}%`),
  }));
}

/**
 * A search's products `p` in the order of `findProducts`: names that lead, then the others, each part by name. Read one after
 * the other, a part walks the index of names until the page is full; sorted by both, every product would be looked at.
 */
export async function searchOrder(
  db: ReadDb,
  search: string,
  cursor: { name: string; id: string } | null = null,
): Promise<{ after: Condition[]; parts: Condition[] }> {
  const words = searchedWords(search);
  if (words.length === 0) {
    const after = cursor && { clause: '(p.name, p.id) > (?, ?)', bindParams: [cursor.name, cursor.id] };
    return { after: after ? [after] : [], parts: [{ clause: '1', bindParams: [] }] };
  }
  // GLOB is slow, and most names lack the word.
  const leads = (name: string) => `CASE WHEN ${name} LIKE ? THEN lower(' ' || ${name}) GLOB ? ELSE 0 END`;
  const follows = (name: string) => `(${words.map(() => leads(name)).join(' AND ')}) IS NOT 1`;
  const patterns = words.flatMap((word) => [`%${word}%`, wordStartGlob(word)]);
  const parts = ['NOT ', ''].map((not) => ({ clause: `${not}(${follows('p.name')})`, bindParams: patterns }));
  if (!cursor) return { after: [], parts };
  const last = await db.getFirstAsync<{ follows: number }>(
    `SELECT ${follows('?')} AS follows`,
    patterns.flatMap((pattern) => [cursor.name, pattern]),
  );
  const place = [last?.follows ?? 0, cursor.name, cursor.id];
  return {
    after: [{ clause: `(${follows('p.name')}, p.name, p.id) > (?, ?, ?)`, bindParams: [...patterns, ...place] }],
    parts: parts.slice(last?.follows ?? 0),
  };
}

/** With a limit below 0, all. */
export async function readInParts<Row>(
  parts: readonly Condition[],
  limit: number,
  read: (part: Condition, limit: number) => Promise<Row[]>,
): Promise<Row[]> {
  const rows: Row[] = [];
  for (const part of parts) if (rows.length !== limit) rows.push(...(await read(part, limit - rows.length)));
  return rows;
}
