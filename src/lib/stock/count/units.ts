import { primaryReceiveUom, type StockloomProduct, type StockloomUom, typedBaseQty } from '../workspace';
import type { CountLine, CountPrintRow, ProductsById } from './lines';

/** Tins typed into the field for boxes: as they stand they are far more than the books hold. */
export interface UnitDoubt {
  product: StockloomProduct;
  /** In base units. */
  systemQty: number;
  qty: number;
  typed: StockloomUom;
  likelier: StockloomUom;
  /** The line in the likelier unit. */
  meant: CountLine;
}

/** So many times more or less than the books hold isn't what anybody expects on a shelf. */
const FAR_OFF = 3;

/** No delivery that nobody has booked yet is as large as this: so many packs, and so many times what the books hold. */
const PAST_DELIVERY = { packs: 24, times: 10 };

/** Null where the books say nothing against the unit. Where they hold none, they say nothing at all. */
function unitDoubt(line: CountLine, product: StockloomProduct, systemQty: number): UnitDoubt | null {
  const typedQty = typedBaseQty(product, line.qtyByUom);
  if (systemQty <= 0 || !(typedQty > systemQty * FAR_OFF)) return null;
  const typed = primaryReceiveUom(product);
  const qty = line.qtyByUom[typed.id] ?? 0;
  // Crates that came, beside the pieces that were left. One figure in both fields may be typed twice.
  const beside = typedQty - qty * typed.factor;
  if (Math.abs(beside - systemQty) * 3 < systemQty && beside !== qty) return null;
  const smaller = product.uoms.filter(({ factor }) => factor < typed.factor).sort((a, b) => a.factor - b.factor);
  const isPastDelivery = qty >= PAST_DELIVERY.packs && typedQty > systemQty * PAST_DELIVERY.times;
  for (const likelier of smaller) {
    const qtyByUom = { ...line.qtyByUom, [typed.id]: 0, [likelier.id]: (line.qtyByUom[likelier.id] ?? 0) + qty };
    const meantQty = typedBaseQty(product, qtyByUom);
    // Far too few can still be nearer to the books than far too many, the largest of the smaller packs first.
    const isNearer = isPastDelivery && likelier === smaller.at(-1) && meantQty / systemQty > systemQty / typedQty;
    if (qty > 0 && (meantQty * FAR_OFF >= systemQty || isNearer))
      return { product, systemQty, qty, typed, likelier, meant: { ...line, qtyByUom } };
  }
  return null;
}

export const unitDoubts = (
  lines: readonly CountLine[],
  products: ProductsById,
  rows: readonly CountPrintRow[],
): UnitDoubt[] =>
  lines.flatMap((line) => {
    const product = products.get(line.productId);
    const row = rows.find(({ productId }) => productId === line.productId);
    return (product && row && unitDoubt(line, product, row.systemQty)) || [];
  });
