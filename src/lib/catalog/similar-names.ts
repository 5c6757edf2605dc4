import { fold } from '@/lib/values/fold';
import { searchedWords } from './product-search';

/** A shorter text resembles too much. */
export const SIMILAR_NAME_MIN_LENGTH = 3;

export const isProductRowActive = (value: unknown): boolean => value === 1 || value === true;

/** The same name first, then names that begin with the text, then those that hold it. */
export function rankSimilarProductNames<Row extends { name: string | null }>(
  query: string,
  rows: readonly Row[],
  limit = 5,
): Row[] {
  const wanted = fold(query.trim());
  if (wanted.length < SIMILAR_NAME_MIN_LENGTH) return [];
  const plainName = (row: Row) => fold((row.name ?? '').trim());
  const rank = (row: Row) => Number(plainName(row) !== wanted) + Number(!plainName(row).startsWith(wanted));
  return rows
    .filter((row) => plainName(row).includes(wanted))
    .sort((a, b) => rank(a) - rank(b) || (a.name ?? '').localeCompare(b.name ?? ''))
    .slice(0, limit);
}

/** Of fewer letters, another one makes another word. */
const LEAST_MISTYPED = 5;

const isLetter = (code: number): boolean => code >= 97 && code <= 122;

/** The place of the next letter or digit, whatever blanks and signs stand before it. */
function nextPlace(name: string, from: number): number {
  for (let at = from; at < name.length; at += 1) {
    const code = name.charCodeAt(at);
    if (isLetter(code) || (code >= 48 && code <= 57)) return at;
  }
  return name.length;
}

/** Whether the name has there what was typed from a letter on. */
function goesOn(name: string, from: number, typed: string, firstTyped: number): boolean {
  let at = from;
  for (let letter = firstTyped; letter < typed.length; letter += 1) {
    if (name.charCodeAt(at) !== typed.charCodeAt(letter)) return false;
    at = nextPlace(name, at + 1);
  }
  return true;
}

/** As it was typed, but for one letter that is missing, too many, another, or swapped with the next. */
function beginsNearly(name: string, start: number, typed: string): boolean {
  let [at, same] = [start, 0];
  while (same < typed.length && name.charCodeAt(at) === typed.charCodeAt(same)) {
    at = nextPlace(name, at + 1);
    same += 1;
  }
  if (same === typed.length || typed.length < LEAST_MISTYPED) return same === typed.length;
  const next = nextPlace(name, at + 1);
  const isSwapped = name[at] === typed[same + 1] && name[next] === typed[same];
  return (
    goesOn(name, next, typed, same) ||
    goesOn(name, at, typed, same + 1) ||
    goesOn(name, next, typed, same + 1) ||
    (isSwapped && goesOn(name, nextPlace(name, next + 1), typed, same + 2))
  );
}

/**
 * From the beginning of one of its words on. Every letter asks it of all products, and a phone takes twice as long with
 * regular expressions and pieces of the name.
 */
function hasNearly(name: string, typed: string): boolean {
  const first = typed.charAt(0);
  for (let at = name.indexOf(first); at >= 0; at = name.indexOf(first, at + 1)) {
    const isWordStart = at === 0 || !isLetter(name.charCodeAt(at - 1));
    if (isWordStart && beginsNearly(name, at, typed)) return true;
  }
  return false;
}

/** A strength or a size is that one and no other: "5kg" is also "5 kg", and neither "25kg" nor "5.5kg". */
function sizeTest(word: string): RegExp {
  const size = word.replace(/[^a-z\d]/g, '\\$&').replace(/(\d)(?=[a-z])/g, '$1 ?');
  return new RegExp(`(?<![a-z\\d.,])${size}(?![.,]?\\d${/\d$/.test(word) ? '' : '|[a-z]'})`);
}

/**
 * For a typed name that nothing has: "cocacola" is Coca-Cola, and "choclate" chocolate. Of each product the text that it is
 * found by, which begins with its name; codes are never similar.
 */
export function findSimilarNames<Item>(
  items: readonly Item[],
  search: string,
  textOf: (item: Item) => string,
): readonly Item[] {
  const typed = searchedWords(fold(search));
  const hasDigit = (word: string) => /\d/.test(word);
  const sizes = typed.filter(hasDigit).map(sizeTest);
  const words = typed.map((word) => (hasDigit(word) ? '' : word.replace(/[^a-z]+/g, ''))).filter(Boolean);
  if (words.length === 0) return [];
  const inOne = words.join('');
  // A size may have letters alone: AAA is no AA, "shirt m" no Shirt L, and XXXL no XXL.
  const lettered = words.filter((word) => word.length < 4 || /^x+[ls]$/.test(word));
  return items.filter((item) => {
    const text = textOf(item);
    const name = text.slice(0, text.indexOf('\n'));
    const has = (word: string) => hasNearly(name, word);
    const isSimilar = (has(inOne) && lettered.every(has)) || (words.length > 1 && words.every(has));
    return isSimilar && sizes.every((size) => size.test(name));
  });
}
