/*
 * Judges a draft transfer from a warehouse to an outlet, and words the confirmation for receiving
 * one. outletTransferProblem checks places, rows, entries and stock in that order and returns the
 * first problem, or null. The later checks lean on the earlier ones: past the row check every
 * product is known and has something typed. The receiving text is built from a preview handed in
 * and checks nothing itself.
 */
import { exceedsAvailable, formatObservedQuantity, partTolerance, wholePart } from '@/lib/quantities/base';
import {
  inLooseUnits,
  type ProductsById,
  qtyAt,
  type StockBalances,
  unitsWord,
  uomQtyToBase,
} from '@/lib/stock/workspace';
import { type TransferDraft, transferMovingQty } from './lines';

/** Goods of a warehouse on their way to an outlet's floor. */
export interface OutletTransferDraft extends Pick<TransferDraft, 'fromPlaceId' | 'lines'> {
  toStoreId: string;
}

interface Problem {
  title: string;
  message: string;
}

const missing = (message: string): Problem => ({ title: 'Validation', message });

export function outletTransferProblem(
  { fromPlaceId, toStoreId, lines }: OutletTransferDraft,
  products: ProductsById,
  balances: StockBalances,
): Problem | null {
  if (!fromPlaceId) return missing('Please select a source warehouse');
  if (!toStoreId) return missing('Please select a destination store');
  // Anything but 0 counts as typed, NaN and negatives too. Such an entry thus gets past the row
  // check and reaches refusedEntry, which can say what is wrong with it.
  const typedOf = (line: (typeof lines)[number]) => Object.values(line.qtyByUom).filter((qty) => qty !== 0);
  // Holds when every row is still blank, and also when there are no rows. One blank row beside a
  // filled one falls to the next check instead.
  if (lines.every((line) => !line.productId && typedOf(line).length === 0))
    return missing('Please add items to transfer');
  // The look-up fails for a row with no product picked as well as for a product that is no longer
  // in the map.
  if (lines.some((line) => !products.has(line.productId) || typedOf(line).length === 0))
    return missing('Please modify or remove incomplete rows (Product, UOM, Qty > 0)');
  return refusedEntry(lines, products) ?? shortage({ fromPlaceId, lines }, products, balances);
}

function refusedEntry(lines: OutletTransferDraft['lines'], products: ProductsById): Problem | null {
  for (const { productId, qtyByUom } of lines) {
    const product = products.get(productId);
    const total = product && uomQtyToBase(product, qtyByUom);
    // The total is undefined for an unknown product, so it is compared with false; a plain
    // negation would take that for a refusal.
    if (total?.ok === false)
      return { title: total.error === 'whole_only' ? 'Whole units only' : 'Invalid quantity', message: total.message };
  }
  return null;
}

/** Rows of the same product draw on the same stock. */
function shortage(
  { fromPlaceId, lines }: Pick<OutletTransferDraft, 'fromPlaceId' | 'lines'>,
  products: ProductsById,
  balances: StockBalances,
): Problem | null {
  for (const { productId } of lines) {
    // Sums all rows of the product, so 2 cartons of 12 and 5 pieces need 29, and the shortage is
    // told at the first of them.
    const need = transferMovingQty(productId, lines, products);
    const have = qtyAt(balances, productId, fromPlaceId);
    const product = products.get(productId);
    if (!exceedsAvailable(need, have, partTolerance(product?.uoms ?? []))) continue;
    const name = product?.name || 'that product';
    // Need and stock are turned into the same unit, so the two figures in the message can be
    // compared.
    const [needed, there] = [need, have].map((qty) =>
      formatObservedQuantity(product ? inLooseUnits(product, qty) : qty),
    );
    // A product that wholePart finds something for is told in its own unit word, others in "base
    // units".
    const figures = `Need ${needed} ${product && wholePart(product.uoms) ? unitsWord(product) : 'base units'}; have ${there}.`;
    return { title: 'Insufficient Stock', message: `Not enough stock at warehouse for ${name}. ${figures}` };
  }
  return null;
}

interface IncomingLine {
  name: string | null;
  sku: string | null;
  /** In base units, as is what lies there now. */
  incoming_quantity: number;
  current_stock: number;
  /** Of a stock unit that is broken down: "7 pkt". */
  incoming_quantity_label?: string;
  /**
   * The labels are shown as they stand in place of the figures; without them the text is made from
   * the quantities.
   */
  current_stock_label?: string;
  stock_after_label?: string;
}

/** What receiving will do: products that the other outlet will list from then on, and those that it has. */
export interface ReceivePreview {
  toCreate: readonly IncomingLine[];
  toUpdate: readonly IncomingLine[];
}

export function receiveConfirmationText({ toCreate, toUpdate }: ReceivePreview): string {
  const added = toCreate.map(
    ({ name, sku, incoming_quantity, incoming_quantity_label: label = `${incoming_quantity} units` }) =>
      `• ${name}${sku ? ` (${sku})` : ''} - ${label}`,
  );
  const raised = toUpdate.map(({ name, current_stock, incoming_quantity, ...told }) => {
    const before = told.current_stock_label ?? formatObservedQuantity(current_stock);
    // Number() keeps this a sum should a quantity arrive as text: "3" and "24" would otherwise
    // join to "324".
    const after = told.stock_after_label ?? formatObservedQuantity(Number(current_stock) + Number(incoming_quantity));
    return `• ${name} - Stock: ${before} → ${after}`;
  });
  // A group without products leaves out its heading too. With both empty the joined text is empty,
  // and the closing message takes over.
  const parts = [
    ...(added.length > 0 ? [['New Products (will be created):', ...added]] : []),
    ...(raised.length > 0 ? [['Existing Products (will be updated):', ...raised]] : []),
  ];
  return parts.map((part) => part.join('\n')).join('\n\n') || 'No items to receive.';
}
