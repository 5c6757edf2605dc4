import {
  baseUom,
  entryInUom,
  NO_PRODUCT_REASON,
  type StockloomSnapshot,
  UNKNOWN_UNIT_REASON,
  uomById,
} from '@/lib/stock/workspace';
import { refusal } from './context';

/** More is a code that was typed into the wrong field, and the server takes no more. */
const MOST_OF_A_UNIT = 1e9;

/** Checks a quantity against its unit, the base unit when it names none. `qty` of the answer is in base units. */
export function resolveLineQty(snapshot: StockloomSnapshot, line: { productId: string; uomId?: string; qty: number }) {
  const product = snapshot.productsById.get(line.productId);
  if (!product) return refusal(NO_PRODUCT_REASON);
  const unit = line.uomId ? uomById(product, line.uomId) : { ...baseUom(product), factor: 1 };
  if (!unit) return refusal(UNKNOWN_UNIT_REASON);
  const entry = entryInUom(unit, line.qty);
  if (!entry.ok) return refusal(entry.message);
  if (entry.selected > MOST_OF_A_UNIT) return refusal(`${product.name}: check the quantity. It is too large.`);
  return { ok: true, productId: product.id, qty: entry.base, uomId: unit.id, qtyInUom: entry.selected } as const;
}
