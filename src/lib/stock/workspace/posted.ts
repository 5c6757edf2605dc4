import { addBaseQuantities, roundBaseQuantity } from '@/lib/quantities/base';
import { isRecord } from '@/lib/values/guards';
import { filledText, numberOr } from '@/lib/values/server-row';
import { baseUnitsLabel } from './labels';
import { emptyDraftLine, type FlatLine, inOnlyPack, type ProductsById } from './lines';
import type { StockloomProduct } from './snapshot';
import { flattenProductQtyByUom, qtyByUomFromBase, uomById } from './units';

// A save whose answer got lost may have gone through. What is pressed next then meets goods that were posted already.

export interface PostedGoods {
  /** Null when the server doesn't say. */
  at: string | null;
  /** Of a transfer. */
  fromPlaceId?: string;
  placeId: string;
  lines: readonly FlatLine[];
}

/** A delivery or a transfer as the server tells it; null when it names no goods. */
export function postedGoodsOf(answer: unknown): PostedGoods | null {
  if (!isRecord(answer) || !Array.isArray(answer.items)) return null;
  const lines = answer.items.filter(isRecord).flatMap((item) => {
    const [productId, uomId] = [filledText(item.product_id), filledText(item.uom_id)];
    const qty = numberOr(item.quantity_ordered ?? item.quantity, 0);
    return productId && uomId && qty > 0 ? { productId, uomId, qty } : [];
  });
  if (lines.length === 0) return null;
  const at = filledText(answer.received_at) ?? filledText(answer.updated_at);
  return { at, placeId: filledText(answer.destination_location_id) ?? '', lines };
}

const contentOf = (lines: readonly FlatLine[]): string =>
  String(lines.map(({ productId, uomId, qty }) => `${productId}:${uomId}:${qty}`).sort());

export const areSameGoods = (a: readonly FlatLine[], b: readonly FlatLine[]): boolean => contentOf(a) === contentOf(b);

function baseByProduct(lines: readonly FlatLine[], products: ProductsById): Map<string, number> {
  const sums = new Map<string, number>();
  for (const { productId, uomId, qty } of lines) {
    const product = products.get(productId);
    const factor = (product && uomById(product, uomId)?.factor) ?? 1;
    sums.set(productId, addBaseQuantities([sums.get(productId), qty * factor]));
  }
  return sums;
}

type BaseQuantities = readonly (readonly [productId: string, quantity: number])[];

/** What is typed beyond the goods that were posted, and what was posted beyond it. */
export function compareWithPosted(typed: readonly FlatLine[], posted: readonly FlatLine[], products: ProductsById) {
  const [now, before] = [baseByProduct(typed, products), baseByProduct(posted, products)];
  const beyond = (some: Map<string, number>, others: Map<string, number>): BaseQuantities =>
    [...some].flatMap(([id, quantity]) => {
      const more = roundBaseQuantity(quantity - (others.get(id) ?? 0));
      return more > 0 ? [[id, more] as const] : [];
    });
  return { more: beyond(now, before), less: beyond(before, now) };
}

/** What an earlier save had posted, when only its answer got lost. */
export interface PostedBefore extends PostedGoods {
  /** Posted, and no longer typed since. */
  less: BaseQuantities;
}

/**
 * With what a document goes on after an earlier save of it went through: the goods beyond those. `inPacks` is given where a
 * line has one pack: the product with those that it may have.
 */
export function afterPosted(
  typed: readonly FlatLine[],
  posted: PostedGoods,
  products: ProductsById,
  inPacks?: (product: StockloomProduct) => StockloomProduct,
) {
  const { more, less } = compareWithPosted(typed, posted.lines, products);
  const lines = more.flatMap(([id, quantity]) => {
    const product = products.get(id);
    if (!product) return [];
    const qtyByUom = qtyByUomFromBase(inPacks?.(product) ?? product, quantity);
    if (!inPacks) return [{ ...emptyDraftLine(id), qtyByUom }];
    return flattenProductQtyByUom(inPacks(product), qtyByUom).map(({ uomId, qty }) =>
      inOnlyPack({ ...emptyDraftLine(id), qtyByUom: { [uomId]: qty } }, uomId),
    );
  });
  const before: PostedBefore = { ...posted, less };
  return { lines: lines.length > 0 ? lines : [emptyDraftLine()], firstSent: undefined, posted: before };
}

/** "12 pc of Malt, 3 kg of Rice" */
export const goodsText = (goods: BaseQuantities, products: ProductsById): string =>
  goods
    .map(([id, quantity]) => {
      const product = products.get(id);
      return product ? `${baseUnitsLabel(product, quantity)} of ${product.name}` : String(quantity);
    })
    .join(', ');
