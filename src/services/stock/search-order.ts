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
  // The longest is in the fewest names. A single letter is only the beginning of what is meant.
  const words = searchedWords(search).sort((a, b) => b.length - a.length);
  if ((words[0]?.length ?? 0) < 2) {
    const after = cursor && { clause: '(p.name, p.id) > (?, ?)', bindParams: [cursor.name, cursor.id] };
    return { after: after ? [after] : [], parts: [{ clause: '1', bindParams: [] }] };
  }
  // GLOB is slow, and most names lack the word.
  const leads = (name: string) =>
    words.map(() => `CASE WHEN ${name} LIKE ? THEN lower(' ' || ${name}) GLOB ? ELSE 0 END`).join(' AND ');
  const patterns = words.flatMap((word) => [`%${word}%`, wordStartGlob(word)]);
  const parts = [leads('p.name'), `NOT (${leads('p.name')})`].map((clause) => ({ clause, bindParams: patterns }));
  if (!cursor) return { after: [], parts };
  const last = await db.getFirstAsync<{ follows: number }>(
    `SELECT NOT (${leads('?')}) AS follows`,
    patterns.flatMap((pattern) => [cursor.name, pattern]),
  );
  const follows = last?.follows ?? 0;
  return {
    after: [
      {
        clause: `(NOT (${leads('p.name')}), p.name, p.id) > (?, ?, ?)`,
        bindParams: [...patterns, follows, cursor.name, cursor.id],
      },
    ],
    parts: parts.slice(follows),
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
