import { capitalised, countedUnitName, countNounName, pluralUnit, sizeSymbol, unitName } from './unit-words';

// How a product is packed: what a draft row says of it, and the levels that follow.

export type PackagingSource = 'column' | 'name' | 'prices' | 'ai' | 'photo';

/** How far the sources of a reading agree. "conflict" and "none" are doubtful. */
type PackagingConfidence = 'high' | 'medium' | 'conflict' | 'none';

/** By the key of a level. */
type ByLevel<T> = Record<string, T>;

/** A reading that is applied as a whole. */
export interface PackagingDraft {
  text: string;
  outerUnit: string;
  suggestedNames?: ByLevel<string>;
  singleUnit?: string;
  singleContent?: string;
  source?: PackagingSource;
}

export interface PackagingSuggestion extends PackagingDraft {
  source: PackagingSource;
  label: string;
}

/** Never changed in place: what is worked out from a record is kept by it. */
export interface BulkRowPackaging extends PackagingDraft {
  /** Given by the merchant, a unit template or a photo; they win over every other name. */
  names?: ByLevel<string>;
  confirmed: boolean;
  /** Confirmed by a rule, not by the merchant. */
  autoConfirmed?: boolean;
  /** The pack text read from the product's name, which the packaging goes on following. */
  generatedFromName?: string;
  confidence?: PackagingConfidence;
  matchesPrices?: boolean;
  issues?: string[];
  alternatives?: PackagingSuggestion[];
  /** The cells of the list that the reading came from. */
  evidence?: { cell?: string; unitPrice?: string };
  ai?: 'pending' | 'done' | 'failed';
  needsSellingUnit?: boolean;
  /** Its one unit is what the shop weighs in; another answer to that changes it, until somebody chooses for the row. */
  isWeighed?: true;
  /** Selling prices typed for single levels. */
  sellOverrides?: ByLevel<string>;
  /** The levels that cost, price and opening stock are given for. Absent, nobody has named them yet. */
  costUnitKey?: string;
  priceUnitKey?: string;
  stockUnitKey?: string;
  /** The answer to "packets or bags?". */
  packetChoice?: PacketChoice;
  /** Waits for the pack size, from which prices and stock follow. */
  uncounted?: UncountedPack;
  /** Unconfirmed and untouched since an older draft. */
  legacy?: boolean;
}

type PacketChoice = 'Packet' | 'Bag';

/** What a list says of a whole pack and of what is in it, while nobody says how many that are. */
export interface UncountedPack {
  unit: string;
  /** Of the pack, beside `each` for one of its items. */
  price?: string;
  each?: string;
  cost?: string;
  /** Whole packs in stock, and the items beside them. */
  stock?: string;
  loose?: string;
}

export interface PackagingLevel {
  /** Depends only on the level's place, so that names and prices given for it outlive any other change. */
  key: string;
  name: string;
  /** How many of the smallest unit it holds. */
  factor: number;
  /** The packaging text doesn't give its name. */
  provisional: boolean;
}

export interface PackagingPlan {
  /** Outermost first; the last has the factor 1. */
  levels: PackagingLevel[];
  /** The size of one smallest item: "1l", "500ml". */
  content?: string;
  error?: string;
  /** The text leaves open whether packets or bags are counted. */
  needsChoice?: boolean;
}

/** A pack as it was read, outermost level first. */
export interface PackStructure {
  levels: { name?: string | null; contains?: number | null }[];
  content?: string | null;
}

export const levelKey = (index: number): string => `level-${index}`;

interface Count {
  count: number;
  unit: string | null;
}

const MOST_COUNTS = 6;
const COUNT = /^(\d+)\s*([\p{L}][\p{L} /-]*)?$/u;
const SIZE = /^(\d+(?:\.\d+)?|\.\d+)\s*([a-z]+)$/i;
/** "Carton of 24", "ctn/24 pcs" and "24 pcs/ctn". */
const WRAPPED =
  /^([a-z][a-z -]*?)\s*(?:\/|\bof\b)\s*(\d+)\s*([a-z]*)$|^(\d+)\s*([a-z]*)\s*(?:\/|\bper\b|\bin a\b)\s*([a-z][a-z -]*)$/i;
const PACKETS_OR_BAGS = /^(?:packets?|pkts?|pks?)\s*(?:\/|or)\s*bags?$|^bags?\s*(?:\/|or)\s*(?:packets?|pkts?|pks?)$/i;

/** "1.50 L" as it stands at the end of a pack text: "1.5l". */
function readContent(part: string): string | null {
  const [, amount, word = ''] = SIZE.exec(part) ?? [];
  const symbol = sizeSymbol(word);
  return amount && symbol ? `${Number(amount)}${symbol}` : null;
}

function readCount(part: string): Count | null {
  const [, digits, unit] = COUNT.exec(part) ?? [];
  const count = Number(digits);
  // "25 kg" and "25kg bag" weigh that, and count nothing.
  const isSize = sizeSymbol(unit?.split(' ')[0] ?? '') !== undefined;
  if (!digits || count < 1 || !Number.isSafeInteger(count) || isSize) return null;
  return { count, unit: unit?.trim() || null };
}

/** A pack named by its wrapper, as counts and the wrapper's name. */
function unwrapped(text: string): { text: string; wrapper?: string } {
  const [, before, count = '', unit = '', counted = '', each = '', after] = WRAPPED.exec(text) ?? [];
  const word = before ?? after ?? '';
  const wrapper = countNounName(word) ?? (/^strip$/i.test(word) ? 'Strip' : undefined);
  if (!wrapper) return { text };
  return { text: `${count || counted} ${unit || each || 'pieces'}`, wrapper };
}

const unreadable = (text: string): PackagingPlan => ({
  levels: [],
  error: `“${text}” isn’t a pack size. Write it like 12x1L or 6 packets x 10 pieces.`,
});

/**
 * Reads "12x1l", "24x12", "24 BOTTLES" and "6 PACKETS X 10 PIECES": counts, each of the next smaller unit, and perhaps
 * the size of one item. A lone number is no pack.
 */
export function parsePackaging(packaging: Omit<BulkRowPackaging, 'confirmed'>): PackagingPlan {
  const named = (index: number, name: string, provisional: boolean) => {
    const key = levelKey(index);
    return { key, name: packaging.names?.[key] ?? name, provisional };
  };
  if (packaging.singleUnit !== undefined) {
    const unit = { ...named(0, capitalised(packaging.singleUnit.trim()), false), factor: 1 };
    return { levels: [unit], ...(packaging.singleContent && { content: packaging.singleContent }) };
  }

  const typed = packaging.text.trim();
  if (!typed) return { levels: [] };
  const { text, wrapper } = unwrapped(typed);
  // The sign before a number, not the letter in "boxes".
  const parts = text.split(/\s*[x×*]\s*(?=[\d.])/i);
  const content = parts.length > 1 ? readContent(parts.at(-1) ?? '') : null;
  const counts = (content ? parts.slice(0, -1) : parts).map(readCount);
  const read = counts.filter((count) => count !== null);
  const loneNumber = read.length === 1 && !content && !read[0]?.unit;
  if (read.length < counts.length || read.length > MOST_COUNTS || loneNumber) return unreadable(typed);

  // "1 x 48": a level that holds one of the next is none.
  while (read.length > 1 && read[0]?.count === 1 && !read[0].unit) read.shift();
  const factors = [1];
  for (const { count } of read.toReversed()) factors.unshift(count * (factors[0] ?? 1));
  if (!Number.isSafeInteger(factors[0])) return unreadable(typed);

  const open = read.some(({ unit }) => unit && PACKETS_OR_BAGS.test(unit));
  const levels = factors.map((factor, index) => {
    const unit = read[index - 1]?.unit;
    if (index === 0) return { ...named(0, wrapper ?? packaging.outerUnit, false), factor };
    if (unit && PACKETS_OR_BAGS.test(unit))
      return { ...named(index, packaging.packetChoice ?? 'Packet', false), factor };
    if (unit) return { ...named(index, countedUnitName(unit), false), factor };
    const suggested = packaging.suggestedNames?.[levelKey(index)];
    return { ...named(index, suggested ?? `Level ${index + 1}`, true), factor };
  });
  return { levels, ...(content && { content }), ...(open && !packaging.packetChoice && { needsChoice: true }) };
}

/** "12 x 1L" and "24 bottles" break a pack down; "Bottle" names the one unit that is sold. */
export const isPackBreakdown = (text: string): boolean =>
  !text.trim() || /\d.*[x×*]/is.test(text) || parsePackaging({ text, outerUnit: 'Carton' }).levels.length > 1;

const plans = new WeakMap<BulkRowPackaging, PackagingPlan>();

/** The plan of a record, read once for as long as the record lives. */
export function plannedPackaging(packaging: BulkRowPackaging): PackagingPlan {
  const known = plans.get(packaging);
  if (known) return known;
  const plan = parsePackaging(packaging);
  plans.set(packaging, plan);
  return plan;
}

/** Writes a pack so that `parsePackaging` reads it back; null where it can't be written. */
export function formatPackagingText(
  structure: PackStructure,
  options: { outerUnit?: string; unit?: string } = {},
): Pick<PackagingDraft, 'text' | 'outerUnit' | 'suggestedNames'> | null {
  const { levels } = structure;
  const counts = levels.slice(0, -1).map(({ contains }) => contains ?? 0);
  if (counts.length < 1 || counts.length > MOST_COUNTS) return null;
  if (!counts.every((count) => Number.isSafeInteger(count) && count >= 1)) return null;

  const nameAt = (index: number) => levels.at(index)?.name?.trim() ?? '';
  const outerUnit = nameAt(0) ? unitName(nameAt(0)) : (options.outerUnit ?? 'Carton');
  const base = nameAt(-1) || options.unit || 'Piece';
  // Pieces hold no pieces: what is called like the smallest unit still has to be named.
  const nameOf = (index: number) => (unitName(nameAt(index)) === unitName(base) ? '' : nameAt(index));
  const middle = nameOf(1);
  const content = (structure.content ?? '').replace(/\s/g, '').toLowerCase().replace(/^\./, '0.');

  const text = () => {
    if (!content && counts.length === 1) return `${counts[0]} ${pluralUnit(base)}`;
    if (!content && counts.length === 2 && middle)
      return `${counts[0]} ${pluralUnit(middle)} X ${counts[1]} ${pluralUnit(base)}`;
    return [...counts, ...(content ? [content] : [])].join('x');
  };
  const written = { text: text(), outerUnit };
  const plan = parsePackaging(written);
  if (plan.error || !plan.levels.length) return null;

  const factorAt = (index: number) => counts.slice(index).reduce((product, count) => product * count, 1);
  const suggestions = plan.levels.flatMap(({ key, factor, provisional }) => {
    const index = levels.findLastIndex((_, at) => factorAt(at) === factor);
    if (!provisional || index < 1) return [];
    const name = index === levels.length - 1 ? base : nameOf(index);
    return name ? [[key, unitName(name)] as const] : [];
  });
  return suggestions.length ? { ...written, suggestedNames: Object.fromEntries(suggestions) } : written;
}

const RUN_IN_NAME =
  /(?<=^|[\s([])\d+(?:\s*[x×*]\s*\d+){0,5}\s*[x×*]\s*\d+(?:\.\d+)?\s*(?:kg|mg|ml|cl|g|l)(?=$|[\s)\],;])/gi;

/** The one pack with an item size in a product's name: "12x1l" for "Juice 12 x 1L". Two packs say nothing. */
export function extractPackagingFromName(name: string): string | null {
  if (name.length > 2000) return null;
  const [run, another] = name.matchAll(RUN_IN_NAME);
  if (!run || another || /[x×*]\s*$/i.test(name.slice(0, run.index))) return null;
  const text = run[0].replace(/\s/g, '').replace(/[×*]/g, 'x').toLowerCase();
  return parsePackaging({ text, outerUnit: 'Pack' }).error ? null : text;
}
