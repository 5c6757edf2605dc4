/*
 * Finds the category leaf that suits a product's name, and searches, orders and looks up leaves. A
 * name is first broken into hints, then leafScorer holds it against each leaf's lower-case text,
 * which is kept per leaf object. Classifying takes the one best score, searching a ranked list of
 * them. The lookups by path use no scores: they compare breadcrumb segments one by one from the
 * top.
 */
import { type ChannelTaxonomyIndex, parseBreadcrumbPath, pathKey, type TaxonomyLeaf } from './tree';

/** What a product's name says of its size, its packaging and its kind. */
export interface ProductNameHints {
  sizeText: string | null;
  packagingHint: string | null;
  tokens: string[];
}

export interface TaxonomyMatch {
  leafId: string;
  leaf: TaxonomyLeaf;
  /** From 0 to 1. */
  confidence: number;
  source: 'local' | 'api' | 'ai';
  breadcrumbSegments: string[];
}

/**
 * The order here decides, not the place in the name: a carton of tins gives "Tin".
 */
const PACK_WORDS = ['tin', 'can', 'bottle', 'sachet', 'pack', 'carton', 'crate', 'bag', 'jar', 'box'];
const SIZE = /\d+(?:\.\d+)?\s*(?:ml|g|kg|lb|l|cl|mg|oz)/i;

const LEAST_MATCH = 0.2;
/** From here on nobody else is asked. */
export const CERTAIN_MATCH = 0.5;
const LEAST_FOUND = 0.15;
const OWN_CHANNEL_LIFT = 0.15;

export const capitalized = (word: string) => word.charAt(0).toUpperCase() + word.slice(1);

/**
 * Signs become blanks, so "Coca-Cola" gives coca and cola; words of one character drop out.
 * Letters outside a to z become blanks too, so a name wholly in another script has no tokens and
 * scores 0.
 */
const tokensOf = (text: string): string[] =>
  text
    .toLowerCase()
    .replace(/[^a-z0-9\s]/g, ' ')
    .split(/\s+/)
    .filter((word) => word.length > 1);

/**
 * "Long-grain rice 5 kg" gives the size "5kg", no packaging, and the tokens long, grain, rice and
 * kg.
 */
export function parseProductNameHints(name: string): ProductNameHints {
  const lower = name.toLowerCase();
  const pack = PACK_WORDS.find((word) => lower.includes(word));
  return {
    sizeText: SIZE.exec(name)?.[0].replace(/\s/g, '') ?? null,
    packagingHint: pack ? capitalized(pack) : null,
    tokens: tokensOf(name),
  };
}

interface LeafText {
  text: string;
  hasTokens: boolean;
  name: string;
  last: string;
}

/** Hundreds of names are held against the same leaves. */
const leafTexts = new WeakMap<TaxonomyLeaf, LeafText>();

function textOf(leaf: TaxonomyLeaf): LeafText {
  const known = leafTexts.get(leaf);
  if (known) return known;
  const text = `${leaf.name} ${leaf.breadcrumb_path ?? ''} ${leaf.slug ?? ''}`.toLowerCase();
  const made = {
    text,
    hasTokens: tokensOf(text).length > 0,
    name: (leaf.name ?? '').toLowerCase(),
    last: parseBreadcrumbPath(leaf.breadcrumb_path).at(-1)?.toLowerCase() ?? '',
  };
  // Kept by object, so a leaf changed in place would go on being scored by its old text.
  leafTexts.set(leaf, made);
  return made;
}

/** Scores leaves for one name. What the name gives is prepared once. */
function leafScorer(name: string, hints: ProductNameHints): (leaf: TaxonomyLeaf) => number {
  const words = [...new Set(hints.tokens)];
  const lower = name.toLowerCase();
  const size = hints.sizeText?.toLowerCase();
  const pack = hints.packagingHint?.toLowerCase();
  return (leaf) => {
    const { text, hasTokens, name: leafName, last } = textOf(leaf);
    // Without this a name of no tokens would divide 0 by 0 and score NaN.
    if (words.length === 0 || !hasTokens) return 0;
    let found = 0;
    for (const word of words) if (text.includes(word)) found += 1;
    // For "Cooking oil 1 L" one of two tokens is in a leaf whose name and whole path are "Oil":
    // 0.5, then 0.35 and 0.2 more, which makes 1.05 and is cut to 1.
    let score = found / words.length;
    if (leafName && lower.includes(leafName)) score += 0.35;
    if (last && lower.includes(last)) score += 0.2;
    if (size && text.includes(size)) score += 0.15;
    if (pack && text.includes(pack)) score += 0.1;
    return Math.min(1, score);
  };
}

export const scoreLeafMatch = (leaf: TaxonomyLeaf, name: string, hints: ProductNameHints): number =>
  leafScorer(name, hints)(leaf);

export const matchOf = (leaf: TaxonomyLeaf, confidence: number, source: TaxonomyMatch['source']): TaxonomyMatch => ({
  leafId: leaf.id,
  leaf,
  confidence,
  source,
  breadcrumbSegments: parseBreadcrumbPath(leaf.breadcrumb_path),
});

export function classifyProductNameLocally(
  index: Pick<ChannelTaxonomyIndex, 'leaves'>,
  typed: string,
): TaxonomyMatch | null {
  const name = typed.trim();
  if (name.length < 2) return null;
  const scoreOf = leafScorer(name, parseProductNameHints(name));
  let best: { leaf: TaxonomyLeaf; score: number } | null = null;
  for (const leaf of index.leaves) {
    const score = scoreOf(leaf);
    // Of equal scores the first leaf stays, and a score of 0 never becomes the best.
    if (score > (best?.score ?? 0)) best = { leaf, score };
  }
  // One word found of five, and nothing more, scores 0.2 and is enough; one of six, about 0.17,
  // gives null.
  return best && best.score >= LEAST_MATCH ? matchOf(best.leaf, best.score, 'local') : null;
}

export function searchChannelLeaves(
  index: Pick<ChannelTaxonomyIndex, 'leaves'>,
  typed: string,
  limit = 8,
  storeChannelId: string | null = null,
): TaxonomyLeaf[] {
  const query = typed.trim().toLowerCase();
  if (!query) return [];
  const scoreOf = leafScorer(query, parseProductNameHints(query));
  // Added only while sorting: a leaf of the outlet's channel moves up, but one that scores 0.1
  // stays out although the lift would bring it to 0.25.
  const lift = (leaf: TaxonomyLeaf) => (storeChannelId && leaf.channel_id === storeChannelId ? OWN_CHANNEL_LIFT : 0);
  return index.leaves
    .map((leaf) => ({ leaf, score: scoreOf(leaf) }))
    .filter(({ score }) => score > LEAST_FOUND)
    .sort((a, b) => b.score + lift(b.leaf) - (a.score + lift(a.leaf)))
    .slice(0, limit)
    .map(({ leaf }) => leaf);
}

/** Those of the outlet's channel come first. */
export function orderLeavesByStoreChannel(
  leaves: readonly TaxonomyLeaf[],
  storeChannelId: string | null,
): readonly TaxonomyLeaf[] {
  if (!storeChannelId) return leaves;
  const isOwn = (leaf: TaxonomyLeaf) => leaf.channel_id === storeChannelId;
  return [...leaves.filter(isOwn), ...leaves.filter((leaf) => !isOwn(leaf))];
}

export function orderChannelSegmentsByStoreChannel(
  index: Pick<ChannelTaxonomyIndex, 'leaves'>,
  segments: readonly string[],
  storeChannelId: string | null,
): readonly string[] {
  const leaf = storeChannelId ? index.leaves.find(({ channel_id }) => channel_id === storeChannelId) : undefined;
  // The channel goes by the first segment of its first leaf's path. Where that is not among the
  // segments, their order stays.
  const own = parseBreadcrumbPath(leaf?.breadcrumb_path)[0];
  if (own === undefined || !segments.includes(own)) return segments;
  return [own, ...segments.filter((segment) => segment !== own)];
}

/**
 * For the path A, B, C, depth 1 looks up what stands under A, and depth 0 the top level.
 */
export const getSiblingSegments = (
  index: ChannelTaxonomyIndex,
  path: readonly string[],
  depth: number,
): readonly string[] => index.siblingsByParentPath.get(pathKey(path.slice(0, depth))) ?? [];

const plain = (segments: readonly string[]) =>
  segments.map((segment) => segment.trim().toLowerCase()).filter((segment) => segment !== '');

/** The leaves below a path, letter case aside, each with its own path. */
function leavesBelow({ leaves }: Pick<ChannelTaxonomyIndex, 'leaves'>, segments: readonly string[]) {
  const wanted = plain(segments);
  // An empty path would otherwise match each leaf, as `every` is true of an empty list.
  if (wanted.length === 0) return [];
  return leaves
    .map((leaf) => ({ leaf, path: plain(parseBreadcrumbPath(leaf.breadcrumb_path)) }))
    .filter(({ path }) => wanted.every((segment, at) => path[at] === segment));
}

export const findLeafByPath = (
  index: Pick<ChannelTaxonomyIndex, 'leaves'>,
  segments: readonly string[],
): TaxonomyLeaf | null =>
  leavesBelow(index, segments).find(({ path }) => path.length === plain(segments).length)?.leaf ?? null;

/** The leaf nearest below the path. */
export const findBestLeafForPartialPath = (
  index: Pick<ChannelTaxonomyIndex, 'leaves'>,
  segments: readonly string[],
): TaxonomyLeaf | null => leavesBelow(index, segments).sort((a, b) => a.path.length - b.path.length)[0]?.leaf ?? null;
