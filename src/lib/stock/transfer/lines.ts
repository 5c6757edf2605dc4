/*
 * Works out what a draft transfer moves, whether it may go and what to say about it. Quantities
 * typed per unit become base units, are summed per product and are held against the balance at the
 * source. firstTransferError puts the checks in order: route, entries, emptiness, stock. Entries
 * come before stock because one that can't be read is not a number, which no balance can be
 * compared with. Nothing here changes a balance; the preview only calculates.
 */
import {
  addBaseQuantities,
  exceedsAvailable,
  formatObservedQuantity,
  partTolerance,
  roundBaseQuantity,
} from '@/lib/quantities/base';
import {
  baseUnitsLabel,
  type DraftLine,
  distinctNames,
  type FlatLine,
  flattenProductQtyByUom,
  inLooseUnits,
  NO_PRODUCT_REASON,
  NO_QTY_REASON,
  type ProductsById,
  qtyAt,
  type StockBalances,
  type StockloomProduct,
  stockHeadline,
  typedBaseQty,
  uomQtyToBase,
} from '@/lib/stock/workspace';
import { groupBy } from '@/lib/values/group-by';

export interface TransferRoute {
  fromPlaceId: string;
  toPlaceId: string;
}

export interface TransferDraft extends TransferRoute {
  lines: readonly DraftLine[];
}

/** Not a number while an entry can't be read. */
export function transferLineBaseQty(line: DraftLine, products: ProductsById): number {
  const product = products.get(line.productId);
  // A product that isn't in the map counts as 0 here; entryError is what reports it.
  return product ? typedBaseQty(product, line.qtyByUom) : 0;
}

/** In base units, over all lines of the product. */
export const transferMovingQty = (productId: string, lines: readonly DraftLine[], products: ProductsById): number =>
  addBaseQuantities(
    lines.filter((line) => line.productId === productId).map((line) => transferLineBaseQty(line, products)),
  );

/**
 * A line without its product yields nothing, so a draft of such lines alone, with no quantities,
 * ends as "no quantity" in firstTransferError.
 */
export const flattenTransferLines = (lines: readonly DraftLine[], products: ProductsById): FlatLine[] =>
  lines.flatMap(({ productId, qtyByUom }) => {
    const product = products.get(productId);
    return product ? flattenProductQtyByUom(product, qtyByUom).map((unit) => ({ productId, ...unit })) : [];
  });

/** The way back: one line for each product. */
export const draftLinesOf = (lines: readonly FlatLine[]): DraftLine[] =>
  [...groupBy(lines, (line) => line.productId)].map(([productId, units]) => {
    const qtyByUom: Record<string, number> = {};
    // A unit can come up twice for one product, so quantities are added, not overwritten: 2
    // cartons and 1 carton give 3.
    for (const { uomId, qty } of units) qtyByUom[uomId] = addBaseQuantities([qtyByUom[uomId], qty]);
    return { key: productId, productId, qtyByUom };
  });

export function transferRouteError({ fromPlaceId, toPlaceId }: TransferRoute): string | null {
  // Two empty ids are equal too, so a missing pick has to be asked about before the comparison.
  if (!fromPlaceId || !toPlaceId) return 'Pick a source and a destination.';
  return fromPlaceId === toPlaceId ? 'Source and destination must be different.' : null;
}

/** Whoever typed crates needn't divide. */
function inPacksAsWell(product: StockloomProduct, available: number): string {
  // When both texts read the same, a second sentence would only repeat the first.
  const packs = stockHeadline(product, available);
  return packs === baseUnitsLabel(product, available) ? '' : ` That is ${packs}.`;
}

export function transferShortageError(
  { fromPlaceId, lines }: TransferDraft,
  products: ProductsById,
  balances: StockBalances,
): string | null {
  for (const { productId } of lines) {
    const available = qtyAt(balances, productId, fromPlaceId);
    // The whole of the product is weighed at each of its lines: two lines of 20 against 28 in
    // stock are refused at the first, as 40, though either would pass alone.
    const moving = transferMovingQty(productId, lines, products);
    const product = products.get(productId);
    if (!exceedsAvailable(moving, available, partTolerance(product?.uoms ?? []))) continue;
    const there = formatObservedQuantity(product ? inLooseUnits(product, available) : available);
    return `Not enough qty in the source for that line (${there} available).${product ? inPacksAsWell(product, available) : ''}`;
  }
  return null;
}

function entryError({ productId, qtyByUom }: DraftLine, products: ProductsById): string | null {
  const product = products.get(productId);
  // The product has left the catalogue since: its quantity is not to be dropped without a word.
  if (!product) return Object.values(qtyByUom).some((qty) => qty !== 0) ? NO_PRODUCT_REASON : null;
  // The total itself is dropped; only the message of an entry that can't be used matters here.
  const total = uomQtyToBase(product, qtyByUom);
  return total.ok ? null : total.message;
}

/** Without balances the source isn't looked at. */
export function firstTransferError(
  draft: TransferDraft,
  products: ProductsById,
  balances?: StockBalances,
): string | null {
  // Sound lines give null, which find(Boolean) skips, so the first faulty line in the order of the
  // draft speaks.
  const problem = transferRouteError(draft) ?? draft.lines.map((line) => entryError(line, products)).find(Boolean);
  if (problem) return problem;
  if (flattenTransferLines(draft.lines, products).length === 0) return NO_QTY_REASON;
  return balances ? transferShortageError(draft, products, balances) : null;
}

/**
 * The moving quantity is rounded first and both results use that figure, so what leaves one place
 * is what reaches the other. A shortage isn't clamped: moving 5 from 3 to a place with 10 gives -2
 * and 15, with short set. That flag is a plain comparison, without the tolerance of
 * transferShortageError.
 */
export function previewTransferBalances(now: { moving: number; fromCurrent: number; toCurrent: number }) {
  const moving = roundBaseQuantity(now.moving);
  const fromAfter = roundBaseQuantity(now.fromCurrent - moving);
  return {
    ...now,
    moving,
    fromAfter,
    toAfter: roundBaseQuantity(now.toCurrent + moving),
    short: moving > now.fromCurrent,
  };
}

export type TransferPreview = ReturnType<typeof previewTransferBalances>;

export function transferSavedMessage(saved: {
  fromName: string;
  toName: string;
  productNames: readonly string[];
}): string {
  // Distinct names are counted, not lines, so two lines of one product still give its name. No
  // names at all give "stock".
  const names = distinctNames(saved.productNames);
  const what = names.length > 1 ? `${names.length} products` : (names[0] ?? 'stock');
  return `Transferred ${what} from ${saved.fromName.trim() || 'source'} to ${saved.toName.trim() || 'destination'}.`;
}
