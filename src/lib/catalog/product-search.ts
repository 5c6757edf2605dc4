const PLAIN = /^[\n -~]*$/;

/** As it is typed on a keyboard without accents and without the open vowels of Twi, Ga and Ewe. */
function fold(text: string): string {
  const lower = text.toLowerCase();
  if (PLAIN.test(lower)) return lower;
  return lower
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .replaceAll('ɛ', 'e')
    .replaceAll('ɔ', 'o');
}

/** What a product is found by: its name, and a line for each of its codes. */
export const searchTextOf = ({ name, sku, barcode }: { name?: unknown; sku?: unknown; barcode?: unknown }): string =>
  fold([name, sku, barcode, ''].map((text) => text ?? '').join('\n'));

export const searchedWords = (search: string): string[] => search.toLowerCase().split(/\s+/).filter(Boolean);

/** What no word of a name begins after: in "2.5mg" neither 5 nor .5 begins one, but mg does. */
const insideBefore = (word: string) => (/^\d/.test(word) ? 'a-z0-9.,' : 'a-z');

/** The same for SQLite's GLOB, in a name in small letters with a blank before it. */
export const wordStartGlob = (word: string): string => `*[^${insideBefore(word)}]${word.replace(/[*?[]/g, '[$&]')}*`;

interface Wanted {
  word: string;
  /** As a whole line. */
  line: string;
  /** By their codes, the characters after which it begins no word. */
  inside: readonly boolean[];
}

function wantedOf(word: string): Wanted {
  const inside = new RegExp(`[${insideBefore(word)}]`);
  return {
    word,
    line: `\n${word}\n`,
    inside: Array.from({ length: 128 }, (_, code) => inside.test(String.fromCharCode(code))),
  };
}

function wordStart(text: string, { word, inside }: Wanted): number {
  let at = text.indexOf(word);
  while (at > 0 && inside[text.charCodeAt(at - 1)]) at = text.indexOf(word, at + 1);
  return at;
}

const beginsInName = (text: string, word: Wanted): boolean => {
  const at = wordStart(text, word);
  return at >= 0 && at < text.indexOf('\n');
};

/** The least answers best. */
function rankOf(text: string, first: Wanted, others: readonly Wanted[]): number {
  if (others.length === 0 && text.includes(first.line)) return 0;
  if (!beginsInName(text, first) || !others.every((word) => beginsInName(text, word)))
    return wordStart(text, first) >= 0 ? 3 : 4;
  return text.startsWith(first.word) ? 1 : 2;
}

/**
 * Every typed word must occur, in any order. After a code that is typed whole, names in which every typed word begins one
 * lead: a barcode's digits hold nearly every strength and size. With `compare`, those that answer alike are sorted by it.
 */
export function findProducts<Item>(
  items: readonly Item[],
  search: string,
  textOf: (item: Item, index: number) => string,
  compare?: (a: Item, b: Item) => number,
): readonly Item[] {
  const wanted = searchedWords(fold(search)).map(wantedOf);
  const [first, ...others] = wanted;
  if (first === undefined) return compare ? [...items].sort(compare) : items;
  const ranks: Item[][] = [[], [], [], [], []];
  items.forEach((item, index) => {
    const text = textOf(item, index);
    if (wanted.every(({ word }) => text.includes(word))) ranks[rankOf(text, first, others)]?.push(item);
  });
  return ranks.flatMap((found) => (compare ? found.sort(compare) : found));
}
