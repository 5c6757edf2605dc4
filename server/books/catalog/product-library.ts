/*
 * Offers a merchant products to pick from, found by barcode or by words. The shared entries are
 * built from a text list on first use and then kept in memory, while the merchant's own products
 * are read from the store at each search. Both take the same shape, so one filter and one ranking
 * serve them. The facets run the same search without its narrowing and count what it finds.
 */
import { findProducts, searchTextOf } from '../../../src/lib/catalog/product-search';
import { leafCategoryName } from '../../../src/lib/catalog/taxonomy/tree';
import { barcodeKey } from '../../../src/lib/intake/library';
import type { Store } from '../../data/store';
import { bestLeaf, CHANNELS, LEAVES } from './taxonomy';

/** Products that many shops sell, for a merchant to pick from: `market family: sizes`. All brands are made up. */
const SHELVES = `
GH Akosua palm nut soup: 400 g, 800 g
GH Akosua shito: 200 g, 350 g, 700 g
GH Asanka groundnut paste: 250 g, 500 g
GH Asanka tomato mix: 70 g, 210 g, 400 g
GH Blue Heron mackerel: 155 g, 425 g
GH Blue Heron sardines: 125 g
GH Bonsu cocoa drink: 20 g, 400 g, 900 g
GH Crystal Spring water: 330 ml, 500 ml, 1.5 l
GH Dua sobolo: 300 ml, 1 l
GH Ebo ginger drink: 300 ml, 1 l
GH Fufu Queen fufu flour: 700 g, 1.4 kg
GH Golden Mile sugar: 500 g, 1 kg
GH Hausa Gate tea: 25 bags, 100 bags
GH Kente malt: 330 ml
GH Koforidua corn flakes: 250 g, 500 g
GH Lamptey laundry soap: 200 g, 800 g
GH Lamptey washing powder: 30 g, 500 g, 1 kg, 3 kg
GH Mama Araba jollof rice: 1 kg, 5 kg, 25 kg
GH Mama Araba basmati rice: 1 kg, 5 kg
GH Nima Bakery shortbread: 50 g, 200 g
GH Nzema coconut oil: 250 ml, 500 ml
GH Odo bathing soap: 80 g, 150 g
GH Odo body lotion: 200 ml, 400 ml
GH Pra bleach: 500 ml, 1 l
GH Pra dish washing liquid: 500 ml, 1 l, 5 l
GH Sika vegetable oil: 500 ml, 1 l, 3 l, 5 l, 25 l
GH Sika margarine: 250 g, 450 g
GH Sunyani peanut butter: 250 g, 500 g
GH Tamale shea butter: 100 g, 250 g
GH Tawiah evaporated milk: 160 g, 410 g
GH Tawiah milk powder: 20 g, 400 g
GH Tawiah yoghurt: 250 ml, 500 ml
GH Volta noodles: 70 g, 120 g
GH Volta spaghetti: 250 g, 500 g
GH Wenchi honey: 250 g, 500 g
GH Yaa Asantewaa toothpaste: 50 g, 100 g, 140 g
GH Zongo kola sweets: 100 g, 350 g
GH Anansi exercise book: 40 pages, 80 pages
GH Anansi ballpoint pen: blue, black, red
GH Anansi pencil: HB
GH Bright Spark candles: 6 pieces
GH Bright Spark matches: 10 boxes
GH Bright Spark torch battery: AA, D
GH Kumasi slippers: size 40, size 42
GH Little Star baby cereal: 200 g, 400 g
GH Little Star diapers: size 3, size 4
GH Makola toilet roll: 4 rolls, 10 rolls
GH Makola kitchen towel: 2 rolls
GH Makola sanitary pads: 8 pads, 16 pads
GH Night Watch mosquito coil: 10 coils
GH Night Watch insect spray: 300 ml, 600 ml
NG Eko instant noodles: 70 g, 100 g
NG Eko tomato paste: 70 g, 210 g
NG Ibadan bar soap: 175 g
NG Jos malt drink: 330 ml
GB Thornbury tea: 80 bags, 160 bags
GB Thornbury digestive biscuits: 400 g
GB Thornbury baked beans: 415 g
GB Wexcombe marmalade: 340 g
`;

/**
 * Searches keep to this market unless all countries are asked for. The merchant's own products are
 * given it too, so that they pass that filter.
 */
const HOME = 'GH';
/**
 * The first pattern that matches the name decides, so the order counts. "Odo bathing soap 80 g"
 * gives Bar, and a name that matches none gets Piece.
 */
const UNITS: readonly [RegExp, string][] = [
  [/water|drink|malt|sobolo|oil|bleach|liquid|lotion|yoghurt/i, 'Bottle'],
  [/mackerel|sardines|milk|beans|paste|mix|soup|spray/i, 'Tin'],
  [/soap/i, 'Bar'],
  [/rice|flour|sugar/i, 'Bag'],
];

export interface LibraryEntry {
  id: string;
  name: string;
  barcode: string;
  /**
   * Further codes of the same product, which a barcode search checks as well. Entries built here
   * have none.
   */
  barcodes: string[];
  base_unit: { name: string };
  /**
   * This and the three fields after it come from one taxonomy leaf, and are null together when no
   * leaf suits the name.
   */
  taxonomy_leaf_id: string | null;
  category_path: string | null;
  channel_id: string | null;
  category_id: string | null;
  image_url: string | null;
  image_thumbnail_url: string | null;
  /**
   * Ranks the results, highest first. Shared entries derive it from their position as (index * 7)
   * % 41, which stays within 0 to 40; position 6 gives 42 % 41 = 1.
   */
  sold_here_merchants: number;
  origin_market: string;
}

/**
 * The last digit of an EAN-13 code: digits weigh 1 and 3 in turn, and the check digit lifts the
 * sum to a multiple of ten. For 603020000000 the sum is 6 + 3 + 2 = 11, so it is 9. The outer
 * remainder turns a 10 into 0.
 */
function checkDigit(first12: string): number {
  const sum = [...first12].reduce((total, digit, at) => total + Number(digit) * (at % 2 ? 3 : 1), 0);
  return (10 - (sum % 10)) % 10;
}

/**
 * Each market in the list above needs its three digits here; an unknown one would put the word
 * "undefined" into the barcode.
 */
const PREFIXES: Record<string, string> = { GH: '603', NG: '615', GB: '500' };

/**
 * The code depends on the entry's position, and the entry's id on the code. A size inserted in the
 * middle of the list therefore changes both for everything after it; one added at the end changes
 * nothing. Position 0 in GH gives 6030200000009, position 1 gives 6030200000139.
 */
export function libraryBarcode(market: string, index: number): string {
  const first12 = `${PREFIXES[market]}${String(20_000_000 + index * 13).padStart(9, '0')}`;
  return `${first12}${checkDigit(first12)}`;
}

function entryOf(market: string, name: string, index: number): LibraryEntry {
  // The name alone is used to find the category.
  const leaf = bestLeaf(name, null)?.leaf;
  const barcode = libraryBarcode(market, index);
  return {
    id: `library-${barcode}`,
    name,
    barcode,
    barcodes: [],
    base_unit: { name: UNITS.find(([words]) => words.test(name))?.[1] ?? 'Piece' },
    taxonomy_leaf_id: leaf?.id ?? null,
    category_path: leaf?.breadcrumb_path ?? null,
    channel_id: leaf?.channel_id ?? null,
    category_id: leaf?.parent_id ?? null,
    image_url: null,
    image_thumbnail_url: null,
    sold_here_merchants: (index * 7) % 41,
    origin_market: market,
  };
}

/**
 * Searches hand out these same objects, so a caller that changed one would change it for every
 * later search.
 */
let entries: LibraryEntry[] | undefined;

function sharedLibrary(): LibraryEntry[] {
  entries ??= SHELVES.trim()
    .split('\n')
    .flatMap((line) => {
      // "GH Akosua shito: 200 g, 350 g, 700 g" becomes three products, each named after the family
      // and one size. Lines are flattened before they are numbered, so positions count sizes and
      // not lines.
      const [, market = HOME, family = '', sizes = ''] = /^(\w\w) (.+): (.+)$/.exec(line) ?? [];
      return sizes.split(', ').map((size) => ({ market, name: `${family} ${size}` }));
    })
    .map(({ market, name }, index) => entryOf(market, name, index));
  return entries;
}

/**
 * Counted after removed products and those without a barcode are dropped.
 */
const OWN_SHOWN = 25;

/** What a merchant sells under a barcode is in the library too. */
function ownEntries(store: Store, merchantId: string): LibraryEntry[] {
  // The position 0 passed on is only a filler: the id, barcode and rank that come from it are
  // replaced by the product's own values or a fixed one. Unit and category are still worked out
  // from the name.
  return store
    .having('products', 'merchant_id', merchantId)
    .filter(({ barcode, deleted_at }) => barcode && !deleted_at)
    .slice(0, OWN_SHOWN)
    .map((product) => ({
      ...entryOf(HOME, String(product.name), 0),
      id: `library-${product.barcode}`,
      barcode: String(product.barcode),
      image_url: (product.image_url as string) ?? null,
      image_thumbnail_url: (product.image_thumbnail_url as string) ?? null,
      sold_here_merchants: 12,
    }));
}

export interface LibrarySearch {
  merchantId: string;
  text: string;
  channelId?: string;
  categoryId?: string;
  allCountries: boolean;
}

/** By barcode in any spelling, else by every word of the text. What most shops sell comes first. */
export function searchProductLibrary(store: Store, search: LibrarySearch): readonly LibraryEntry[] {
  const { text, channelId, categoryId, allCountries } = search;
  // At least eight characters, all digits, spaces or hyphens, are taken for a barcode; anything
  // else is searched as words.
  const key = /^[\d\s-]{8,}$/.test(text) ? barcodeKey(text) : null;
  const all = [...ownEntries(store, search.merchantId), ...sharedLibrary()];
  const found = all.filter((entry) => {
    // A barcode names one product, so country, channel and category are not looked at.
    if (key) return [entry.barcode, ...entry.barcodes].some((code) => barcodeKey(code) === key);
    if (!allCountries && entry.origin_market !== HOME) return false;
    if (channelId && entry.channel_id !== channelId) return false;
    return !categoryId || entry.category_id === categoryId;
  });
  // After a barcode match the text is left empty, as the digits would otherwise be looked for in
  // the names.
  return findProducts(
    found,
    key ? '' : text,
    ({ name }) => searchTextOf({ name }),
    (a, b) => b.sold_here_merchants - a.sold_here_merchants,
  );
}

interface Facet {
  id: string;
  name: string;
  count: number;
}

/**
 * Entries without an id are not counted. The largest count comes first and equal ones go by name;
 * an id that has no name is shown itself.
 */
function countedBy(ids: readonly (string | null)[], nameOf: (id: string) => string | undefined): Facet[] {
  const counts = new Map<string, number>();
  for (const id of ids) if (id) counts.set(id, (counts.get(id) ?? 0) + 1);
  return [...counts]
    .map(([id, count]) => ({ id, name: nameOf(id) ?? id, count }))
    .sort((a, b) => b.count - a.count || a.name.localeCompare(b.name));
}

/** What a search can be narrowed to: the channels of what it finds, and the categories in the chosen one. */
export function libraryFacets(store: Store, search: LibrarySearch): { channels: Facet[]; categories: Facet[] } {
  const { channelId } = search;
  // Both choices are cleared so that the other channels stay on offer, with their counts, after
  // one has been picked.
  const found = searchProductLibrary(store, { ...search, channelId: undefined, categoryId: undefined });
  // Categories stay empty until a channel is chosen.
  const inChannel = channelId ? found.filter((entry) => entry.channel_id === channelId) : [];
  const categoryName = (id: string) => {
    // The name is taken from the first leaf under the category, since entries carry only the
    // parent's id.
    const leaf = LEAVES.find(({ parent_id }) => parent_id === id);
    return leaf && leafCategoryName(leaf);
  };
  return {
    channels: countedBy(
      found.map((entry) => entry.channel_id),
      (id) => CHANNELS.find((channel) => channel.id === id)?.name,
    ),
    categories: countedBy(
      inChannel.map((entry) => entry.category_id),
      categoryName,
    ),
  };
}
