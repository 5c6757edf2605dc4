import type { ReadDb, SqlValue } from '@/db';
import { endsInNumber, partNumberOf, plainSkuSql, searchedWords, wordStartGlob } from '@/lib/catalog/product-search';
import { accentedGlobSql, fold, foldedGlob, globbedSql } from '@/lib/values/fold';

export interface Condition {
  clause: string;
  bindParams: SqlValue[];
}

/** To come last in a row of alternatives: what is found by name or code as it was typed isn't looked at. */
export function orByPartNumber(word: string): Condition {
  const partNumber = partNumberOf(word);
  if (partNumber === null || word.length < 2) return { clause: '', bindParams: [] };
  // Most SKUs lack its signs in this order, and needn't be written anew.
  return {
    clause: `OR (p.sku LIKE ? AND INSTR(UPPER(${plainSkuSql(word)}), ?) > 0)`,
    bindParams: [['', ...partNumber, ''].join('%'), partNumber],
  };
}

const inName = (name: string) => `${name} LIKE ? OR ${accentedGlobSql(name)}`;
const inNamePatterns = (word: string) => [`%${fold(word)}%`, `*${foldedGlob(word)}*`];

/** Products of which every typed word occurs in the name or a code. */
export function foundBySearch(search: string): Condition[] {
  return searchedWords(search).map((word) => {
    const byPartNumber = orByPartNumber(word);
    return {
      clause: `(${inName('p.name')} OR p.sku LIKE ? OR p.barcode LIKE ? ${byPartNumber.clause})`,
      bindParams: [...inNamePatterns(word), `%${word}%`, `%${word}%`, ...byPartNumber.bindParams],
    };
  });
}

/**
 * A search's products `p` in the order of `findProducts`: names that lead, those with a typed number whole first, then the
 * others, each part by name. Read one after the other, a part walks the index of names until the page is full; sorted by
 * both, every product would be looked at.
 */
export async function searchOrder(
  db: ReadDb,
  search: string,
  cursor: { name: string; id: string } | null = null,
): Promise<{ after: Condition[]; parts: Condition[] }> {
  // Those in the fewest names first.
  const words = searchedWords(search).sort(
    (a, b) => Number(endsInNumber(b)) - Number(endsInNumber(a)) || b.length - a.length,
  );
  // A single letter is only the beginning of what is meant.
  if (words.every(({ length }) => length < 2)) {
    const after = cursor && { clause: '(p.name, p.id) > (?, ?)', bindParams: [cursor.name, cursor.id] };
    return { after: after ? [after] : [], parts: [{ clause: '1', bindParams: [] }] };
  }
  // GLOB is slow, and most names lack the word.
  const leads = (name: string) =>
    `(${words.map(() => `CASE WHEN ${inName(name)} THEN ' ' || ${globbedSql(name)} || ' ' GLOB ? ELSE 0 END`).join(' AND ')})`;
  const begun = words.flatMap((word) => [...inNamePatterns(word), wordStartGlob(word)]);
  const whole = words.flatMap((word) => [...inNamePatterns(word), wordStartGlob(word, endsInNumber(word))]);
  const asLongerNumber = { clause: `${leads('p.name')} AND NOT ${leads('p.name')}`, bindParams: [...begun, ...whole] };
  const parts = [
    { clause: leads('p.name'), bindParams: whole },
    words.some(endsInNumber) ? asLongerNumber : { clause: '0', bindParams: [] },
    { clause: `NOT ${leads('p.name')}`, bindParams: begun },
  ];
  if (!cursor) return { after: [], parts };
  const rank = (name: string) => `(NOT ${leads(name)}) + (NOT ${leads(name)})`;
  const patterns = [...begun, ...whole];
  const last = await db.getFirstAsync<{ rank: number }>(`SELECT ${rank('name')} AS rank FROM (SELECT ? AS name)`, [
    ...patterns,
    cursor.name,
  ]);
  const reached = last?.rank ?? 0;
  return {
    after: [
      {
        clause: `(${rank('p.name')}, p.name, p.id) > (?, ?, ?)`,
        bindParams: [...patterns, reached, cursor.name, cursor.id],
      },
    ],
    parts: parts.slice(reached),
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
