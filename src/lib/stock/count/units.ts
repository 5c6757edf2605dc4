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

/** Null where the books say nothing against the unit. Where they hold none, they say nothing at all. */
function unitDoubt(line: CountLine, product: StockloomProduct, systemQty: number): UnitDoubt | null {
  if (systemQty <= 0 || !(typedBaseQty(product, line.qtyByUom) > systemQty * FAR_OFF)) return null;
  const typed = primaryReceiveUom(product);
  const qty = line.qtyByUom[typed.id] ?? 0;
  const smaller = product.uoms.filter(({ factor }) => factor < typed.factor).sort((a, b) => a.factor - b.factor);
  for (const likelier of smaller) {
    const qtyByUom = { ...line.qtyByUom, [typed.id]: 0, [likelier.id]: (line.qtyByUom[likelier.id] ?? 0) + qty };
    if (qty > 0 && typedBaseQty(product, qtyByUom) * FAR_OFF >= systemQty)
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
