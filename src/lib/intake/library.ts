import type { BulkProductRow } from './row';

// Barcodes, and the product library that is searched by them.

/** Codes that scanners, lists and people write apart compare alike by it. */
export function barcodeKey(value: unknown): string | null {
  const code = String(value ?? '').replace(/[\s-]/g, '');
  if (!code) return null;
  return /^\d{8,14}$/.test(code) ? code.padStart(14, '0') : code.toLowerCase();
}

const hasCheckDigit = (number: string): boolean =>
  [...number].reduce((sum, digit, at) => sum + Number(digit) * (at % 2 ? 1 : 3), 0) % 10 === 0;

/**
 * Of "(01)06034000500127(10)B12" it is 6034000500127: the long codes of medicines and cartons also hold batch and expiry, which
 * differ from box to box. Most scanners leave the brackets out, and some name the kind of code first. A number with a 9 in front
 * is of goods that are weighed: it would sell a heavy pack at a light one's price.
 */
export function articleNumber(scanned: string): string {
  const code = scanned.replace(/\s/g, '');
  const [, bracketed] = /\(01\)([0-8]\d{13})(?!\d)/.exec(code) ?? [];
  const [, plain = ''] = /^(?:\][a-z]\d)?\W?01([0-8]\d{13})/i.exec(code) ?? [];
  const number = bracketed ?? (hasCheckDigit(plain) ? plain : '');
  return number ? number.replace(/^(?:0{6}(?=\d{8}$)|00?)/, '') : scanned;
}

/**
 * Some scanners put a 0 before a code of 12 digits, and spreadsheets take leading zeros away. What is saved may be the long
 * code of one box.
 */
export function barcodeMatcher(scanned: string): (barcode: string | null | undefined) => boolean {
  const code = scanned.trim();
  const number = articleNumber(code);
  const key = /^\d{8,14}$/.test(number) ? barcodeKey(number) : null;
  return (barcode) =>
    barcode ? barcode === code || (key !== null && barcodeKey(articleNumber(barcode)) === key) : false;
}

export function findByBarcode<Item extends { barcode?: string | null }>(
  items: readonly Item[],
  scanned: string,
): Item | undefined {
  const isCode = barcodeMatcher(scanned);
  const found = items.filter(({ barcode }) => isCode(barcode));
  // Whoever saved one box's long code, and found the next unknown, has added the product again by its number.
  const byNumber = found.find(({ barcode }) => barcode && articleNumber(barcode) === barcode);
  // Or with the long code of that box too, maybe at another price: then somebody has to choose.
  return byNumber ?? (found.length === 1 ? found[0] : undefined);
}

export interface LibraryProduct {
  id: string;
  name: string;
  barcode?: string | null;
  barcodes?: string[] | null;
  /** Already in the catalog that the draft is for. */
  in_catalog?: boolean;
  base_unit?: { name?: string | null } | null;
  taxonomy_leaf_id?: string | null;
  category_path?: string | null;
  image_url?: string | null;
  image_thumbnail_url?: string | null;
  sold_here_merchants?: number | null;
  /** The country that the pack was made for. */
  origin_market?: string | null;
}

export type BlockedReason = 'catalog' | 'sheet';

export const LIBRARY_MIN_SEARCH = 3;

export const sheetBarcodeKeys = (rows: readonly BulkProductRow[]): Set<string> =>
  new Set(rows.flatMap(({ barcode }) => barcodeKey(barcode) ?? []));

const keysOf = (product: LibraryProduct) => [product.barcode, ...(product.barcodes ?? [])].map(barcodeKey);

export const inSheet = (product: LibraryProduct, keys: ReadonlySet<string>): boolean =>
  keysOf(product).some((key) => key !== null && keys.has(key));

export const sameKeySet = (a: ReadonlySet<string>, b: ReadonlySet<string>): boolean =>
  a === b || (a.size === b.size && [...a].every((key) => b.has(key)));

const digitsOf = (text: string) => text.replace(/[\s-]/g, '');

/** As a scanner reads it: packs print "5 449000 000996". */
export const savedBarcode = (text: string): string => (/^[\d\s-]+$/.test(text) ? digitsOf(text) : text.trim());

export const isBarcodeQuery = (text: string): boolean => /^\d{8,14}$/.test(digitsOf(text));

/** What is searched for; nothing while a text is too short to narrow anything. */
export function libraryTerm(text: string, short = false): string {
  const term = text.trim();
  if (isBarcodeQuery(term)) return digitsOf(term);
  return short || term.length >= LIBRARY_MIN_SEARCH ? term : '';
}

export const matchesBarcode = (product: LibraryProduct, key: string): boolean => keysOf(product).includes(key);

/** Puts the product that was scanned first. */
export function jumpToBarcode(
  products: LibraryProduct[],
  query: string,
): { products: LibraryProduct[]; matchId: string | null } {
  const key = barcodeKey(query);
  const match = key ? products.find((product) => matchesBarcode(product, key)) : undefined;
  if (!match) return { products, matchId: null };
  const ordered = products[0] === match ? products : [match, ...products.filter((product) => product !== match)];
  return { products: ordered, matchId: match.id };
}

export function blockedReason(product: LibraryProduct, sheetKeys: ReadonlySet<string>): BlockedReason | null {
  if (product.in_catalog) return 'catalog';
  return inSheet(product, sheetKeys) ? 'sheet' : null;
}

/** A picked product as a draft row. It is sold one by one, so there is nothing to confirm but its price. */
export function libraryProductToRow(product: LibraryProduct, base: BulkProductRow): BulkProductRow {
  const uom = product.base_unit?.name || base.uom || 'Piece';
  return {
    ...base,
    name: product.name,
    barcode: product.barcode ?? '',
    uom,
    packaging: { text: '', outerUnit: base.packaging?.outerUnit ?? 'Carton', singleUnit: uom, confirmed: true },
    price: '',
    cost: '',
    stockQty: '',
    taxonomyLeafId: product.taxonomy_leaf_id ?? null,
    libraryEntryId: product.id,
    libraryCategory: product.category_path ?? null,
    source: 'library',
  };
}

export function libraryRowLabel(
  product: LibraryProduct,
  { blocked, pack, highlighted }: { blocked?: BlockedReason | null; pack?: string | null; highlighted?: boolean },
): string {
  const shops = product.sold_here_merchants ?? 0;
  return [
    product.name,
    product.category_path,
    product.barcode && `barcode ${product.barcode}`,
    pack,
    shops > 0 && `sold by ${shops} ${shops === 1 ? 'shop' : 'shops'}`,
    blocked && `already in your ${blocked}`,
    highlighted && 'barcode match',
  ]
    .filter(Boolean)
    .join(', ');
}

/** "UK pack", for a product that was made for another market. */
export function packLabel({ origin_market: origin }: LibraryProduct, market: string | null): string | null {
  return origin && origin !== market ? `${origin === 'GB' ? 'UK' : origin} pack` : null;
}
