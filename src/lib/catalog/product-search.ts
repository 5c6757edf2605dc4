import { articleNumber } from '@/lib/intake/library';
import { countNounName } from '@/lib/intake/unit-words';
import { fold, foldedGlob } from '@/lib/values/fold';

/** A part number is typed with and without these. A size keeps its point: 25mg is no 2.5mg. */
const SEPARATORS = /[ /-]|\.(?!\d+(?:m?[gl]|kg|lb|oz)\b)/gi;
const LEAST_PART_NUMBER = 8;

const plainCode = (code: string) => code.replace(SEPARATORS, '').toUpperCase();

/** As what a typed word is looked for among codes without their separators. Null for others: "milk" is no MIL-KI-4AB. */
export function partNumberOf(word: string): string | null {
  const plain = plainCode(word);
  return /\d/.test(word) && (plain.length === word.length || word.length >= LEAST_PART_NUMBER) ? plain : null;
}

/** The same for SQLite, which can't tell a size: only for a long word do the points go too. */
export const plainSkuSql = (word: string): string =>
  [' ', '-', '/', ...(word.length >= LEAST_PART_NUMBER ? ['.'] : [])].reduce(
    (sku, separator) => `REPLACE(${sku}, '${separator}', '')`,
    'p.sku',
  );

/**
 * A car maker's number is long: "10025" and "A54" are somebody's own, and "10025 RED" is another article than "10025". So is
 * the carton "5449000000996 CTN" beside a barcode, or "WATER-500ML-24 CTN" beside what begins with a word.
 */
const isCarMakersNumber = (code: string): boolean =>
  plainCode(code).length >= LEAST_PART_NUMBER &&
  /(?:\d\D*){5}/.test(code) &&
  !/^(?:\d{8}|\d{12,14}|[a-z]{3,})(?![a-z\d])/i.test(code);

const isFewDigits = (code: string): boolean => /^\d{0,4}$/.test(code.replace(SEPARATORS, ''));

/**
 * By the whole code, with whatever separators, or by a part's number alone: several makes have that, so the Koyo bearing is
 * "6203 (Koyo)". Parts that came in before have their make without brackets, which only behind a long number is sure to be one.
 */
function skuTest(code: string, isMakeBehind = isCarMakersNumber(code)): (sku: string | null | undefined) => boolean {
  // 125 is no 12-5.
  const signs = isFewDigits(code) ? [code] : [...code.replace(SEPARATORS, '')];
  const number = signs.map((sign) => sign.replace(/\W/g, '\\$&')).join('[ ./-]*');
  // "COKE (CRATE)" is no make of "COKE".
  const inBrackets = /\d/.test(code) ? '(?: \\((.+)\\))?' : '';
  const written = new RegExp(`^${number}${isMakeBehind ? '(?: (.+))?' : inBrackets}$`, 'i');
  const isBarcode = /^\d{12,14}$/.test(code);
  return (sku) => {
    const [found, make = ''] = written.exec(sku ?? '') ?? [];
    // "5449000000996 (CTN)" is a carton of what has that barcode.
    return Boolean(found) && !(isBarcode && countNounName(make));
  };
}

/** What was sold by a typed code. A few digits are rather the end of a receipt's number or a phone's. */
export const skuMatcher = (typed: string): ReturnType<typeof skuTest> =>
  isFewDigits(typed) ? () => false : skuTest(typed);

const wordsOf = (text: string) => ` ${text.toLowerCase().replace(/[^\p{L}\d]+/gu, ' ')} `;

/** The SKU of a part whose name says its make already: without that. */
export function numberBesideName(name: string, sku: string): string {
  const [, part = '', make = ''] = /^(.+?) \((.+)\)$/.exec(sku) ?? [];
  if (part && wordsOf(name).includes(wordsOf(make))) return part;
  const words = sku.split(' ');
  const numbers = words.map((_, at) => words.slice(0, at).join(' ')).filter(isCarMakersNumber);
  return numbers.find((number) => wordsOf(name).includes(wordsOf(sku.slice(number.length + 1)))) ?? sku;
}

/** Whom a scanned code means by its SKU: one article, or several makes of a part, of which somebody has to choose. */
export function articlesBySku<Item extends { sku?: string | null }>(articles: readonly Item[], code: string): Item[] {
  const own = articles.find(({ sku }) => sku && sku === code);
  // "10025 (RED)" is another article than "10025", which has that on its label.
  if (own && !isCarMakersNumber(code)) return [own];
  const having = (isSku: ReturnType<typeof skuTest>) => articles.filter(({ sku }) => isSku(sku));
  const found = having(skuTest(code));
  // The same number, written apart, is no other make.
  if (own) return [own, ...found.filter(({ sku }) => plainCode(sku ?? '') !== plainCode(code))];
  // Beside "6203 (SKF)" the "6203 Koyo" that came in before is another make.
  return found.length === 1 && found[0]?.sku?.endsWith(')') ? having(skuTest(code, true)) : found;
}

export const severalHaveCode = (code: string): string =>
  `Several products have the code ${code.trim()}. Choose one by its name.`;

/**
 * What a product is found by: its name, and a line for each of its codes. The SKU without its separators stands there in
 * capitals, where only a part number is looked for, and after a comma, where none begins: of "125", 12-5 comes last.
 */
export function searchTextOf({ name, sku, barcode }: { name?: unknown; sku?: unknown; barcode?: unknown }): string {
  const text = fold([name, sku, barcode, ''].map((part) => part ?? '').join('\n'));
  return typeof sku === 'string' ? `${text},${plainCode(sku)}\n` : text;
}

/** Some scanners put zeros before a code, which the saved one lacks. */
const ADDED_ZEROS = /^(?=\d{12,14}$)0+(?=\d{8})/;

export const searchedWords = (search: string): string[] =>
  search.split(/\s+/).flatMap((word) => articleNumber(word).replace(ADDED_ZEROS, '') || []);

/** What no word of a name begins after: in "2.5mg" neither 5 nor .5 begins one, but mg does. */
const insideBefore = (word: string) => (/^\d/.test(word) ? 'a-z0-9.,' : 'a-z');

/** What makes another number of the typed one: neither "50mg" nor "5.5mg" is 5. */
const NUMBER_GOES_ON = '0-9.,';
export const endsInNumber = (word: string): boolean => /\d$/.test(word);

/** The same for SQLite's GLOB, in a name between two blanks. */
export const wordStartGlob = (word: string, isWhole = false): string =>
  `*[^${insideBefore(word)}A-ZÀ-ɟḀ-ỿ]${foldedGlob(word)}${isWhole ? `[^${NUMBER_GOES_ON}]` : ''}*`;

/** By their codes. */
const charactersOf = (range: string): readonly boolean[] => {
  const isAmong = new RegExp(`[${range}]`);
  return Array.from({ length: 128 }, (_, code) => isAmong.test(String.fromCharCode(code)));
};
const goesOn = charactersOf(NUMBER_GOES_ON);

interface Wanted {
  word: string;
  /** Where that is another text. */
  partNumber: string | null;
  /** As a whole line. */
  line: string;
  /** The characters after which it begins no word. */
  inside: readonly boolean[];
  isNumber: boolean;
}

function wantedOf(word: string): Wanted {
  const partNumber = partNumberOf(word);
  return {
    word,
    partNumber: partNumber === word ? null : partNumber,
    line: `\n${word}\n`,
    inside: charactersOf(`${insideBefore(word)}A-Z`),
    isNumber: endsInNumber(word),
  };
}

const occurs = (text: string, { word, partNumber }: Wanted): boolean =>
  text.includes(word) || (partNumber !== null && text.includes(partNumber));

function wordStart(text: string, { word, inside }: Wanted, isWhole = false): number {
  let at = text.indexOf(word);
  while (at >= 0 && (inside[text.charCodeAt(at - 1)] || (isWhole && goesOn[text.charCodeAt(at + word.length)])))
    at = text.indexOf(word, at + 1);
  return at;
}

const beginsInName = (text: string, word: Wanted, isWhole = false): boolean => {
  const at = wordStart(text, word, isWhole);
  return at >= 0 && at < text.indexOf('\n');
};

/** A code that is typed whole. Zeros with which the saved one begins are no longer in the word. */
const isWholeCode = (text: string, { word, line }: Wanted): boolean =>
  text.includes(line) || (/^\d{8,}$/.test(word) && new RegExp(`\n0+${word}\n`).test(text));

/** The least answers best. */
function rankOf(text: string, first: Wanted, wanted: readonly Wanted[]): number {
  if (wanted.length === 1 && isWholeCode(text, first)) return 0;
  if (!wanted.every((word) => beginsInName(text, word))) return wordStart(text, first) >= 0 ? 5 : 6;
  const hasNumbers = wanted.every((word) => !word.isNumber || beginsInName(text, word, true));
  return (hasNumbers ? 1 : 3) + (text.startsWith(first.word) ? 0 : 1);
}

/**
 * Every typed word must occur, in any order. After a code that is typed whole, names in which every typed word begins one
 * lead: a barcode's digits hold nearly every strength and size. Of these, 5mg comes before 50mg when 5 is typed. With
 * `compare`, those that answer alike are sorted by it.
 */
export function findProducts<Item>(
  items: readonly Item[],
  search: string,
  textOf: (item: Item, index: number) => string,
  compare?: (a: Item, b: Item) => number,
): readonly Item[] {
  const wanted = searchedWords(fold(search)).map(wantedOf);
  const [first] = wanted;
  if (first === undefined) return compare ? [...items].sort(compare) : items;
  const ranks: Item[][] = [[], [], [], [], [], [], []];
  items.forEach((item, index) => {
    const text = textOf(item, index);
    if (wanted.every((word) => occurs(text, word))) ranks[rankOf(text, first, wanted)]?.push(item);
  });
  return ranks.flatMap((found) => (compare ? found.sort(compare) : found));
}

const letters = charactersOf('a-z');

/**
 * For lists of which one press changes all: for several words only the names in which each begins a word or a number, where
 * there are any. Here a number also begins after a letter: 400 is meant in "24x400g".
 */
export function findProductsToChange<Item>(
  items: readonly Item[],
  search: string,
  textOf: (item: Item) => string,
  compare: (a: Item, b: Item) => number,
): readonly Item[] {
  const found = findProducts(items, search, textOf, compare);
  const wanted = searchedWords(fold(search)).map((word) => ({
    ...wantedOf(word),
    inside: /^\d/.test(word) ? goesOn : letters,
  }));
  if (wanted.length < 2) return found;
  const meant = found.filter((item) => wanted.every((word) => beginsInName(textOf(item), word)));
  return meant.length > 0 ? meant : found;
}
