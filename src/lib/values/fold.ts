const PLAIN = /^[\n -~]*$/;
const SPELLED: Readonly<Record<string, string>> = { œ: 'oe', æ: 'ae', ß: 'ss', ɛ: 'e', ɔ: 'o' };

/** As it is typed on a keyboard without accents, ligatures and the open vowels of Twi, Ga and Ewe. */
export function fold(text: string): string {
  const lower = text.toLowerCase();
  if (PLAIN.test(lower)) return lower;
  return lower
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .normalize('NFC')
    .replace(/[œæßɛɔ]/g, (letter) => SPELLED[letter] ?? letter);
}

/** Tells whether a text holds what was typed. */
export function textSearch(typed: string): (text: string | null | undefined) => boolean {
  const wanted = fold(typed.trim());
  return (text) => wanted === '' || fold(text ?? '').includes(wanted);
}

/** The same for the rows of a long list, each of which is folded only once. */
export function rowSearch<Row extends object>(textOf: (row: Row) => string): (typed: string) => (row: Row) => boolean {
  const texts = new WeakMap<Row, string>();
  return (typed) => {
    const wanted = fold(typed.trim());
    return (row) => {
      if (wanted === '') return true;
      let text = texts.get(row);
      if (text === undefined) {
        text = fold(textOf(row));
        texts.set(row, text);
      }
      return text.includes(wanted);
    };
  };
}

// The same for SQLite, which knows only the letters of English in both cases.

/** Latin, Greek and Cyrillic: no others lose an accent. */
const ACCENTED_RANGES = [
  [0xc0, 0x52f],
  [0x1e00, 0x1fff],
] as const;

/** By a plain letter, all that `fold` makes into it; neighbours as a range, which GLOB passes sooner. */
let accented: Map<string, string> | null = null;

function accentedLetters(): Map<string, string> {
  if (accented) return accented;
  accented = new Map();
  let before = '';
  for (const [first, last] of ACCENTED_RANGES) {
    for (let code = first; code <= last; code++) {
      const letter = String.fromCharCode(code);
      const plain = fold(letter);
      const others = accented.get(plain) ?? '';
      accented.set(plain, plain === before ? others.replace(/(?:-.)?$/, `-${letter}`) : others + letter);
      before = plain;
    }
  }
  return accented;
}

/** SQLite refuses patterns of 50,000 bytes, and a letter takes up to 62. */
const MOST_LETTERS = 500;

/** For GLOB: each letter in both cases, with and without its accents. */
export const foldedGlob = (text: string): string =>
  [...fold(text)]
    .slice(0, MOST_LETTERS)
    .map((sign) => {
      const isLetter = sign !== sign.toUpperCase();
      return isLetter || '*?['.includes(sign)
        ? `[${sign}${sign.toUpperCase()}${accentedLetters().get(sign) ?? ''}]`
        : sign;
    })
    .join('');

/** What GLOB can't take for one letter: ligatures, and accents that stand behind theirs. */
const LIGATURES = 'œŒæÆßẞ';
const ACCENTS = '\u0300\u0301\u0302\u0303\u0304\u0308\u0323\u0327';

const isAccentedSql = (column: string) => `LENGTH(CAST(${column} AS BLOB)) > LENGTH(${column})`;

/** The text in which a `foldedGlob` is looked for. Hardly any needs to be written anew. */
export function globbedSql(column: string): string {
  const together = [...LIGATURES, ...ACCENTS].reduce(
    (sql, sign) => `REPLACE(${sql}, '${sign}', '${fold(sign)}')`,
    column,
  );
  return `CASE WHEN ${isAccentedSql(column)} AND ${column} GLOB '*[\u0300-\u036f${LIGATURES}]*' THEN ${together} ELSE ${column} END`;
}

/** For texts with an accent, beside a LIKE with the folded text for the others. Binds a `foldedGlob`. */
export const accentedGlobSql = (column: string): string =>
  `(${isAccentedSql(column)} AND ${globbedSql(column)} GLOB ?)`;
