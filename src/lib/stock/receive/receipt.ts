/*
 * Turns a delivery into a receipt of ready-made labels, then into plain text or printer commands.
 * There are two ways in: from the lines of the form, priced by the catalogue, and from a stored
 * document, which brings its own amounts. Both make their lines through the same helper, so names,
 * fallbacks and hidden costs come out alike. The printer version is built from the plain one and
 * relies on the order of its lines.
 */
import { ESCPOS } from '@/constants/printing';
import { printable } from '@/lib/receipts/slip/paper';
import {
  distinctNames,
  documentTime,
  formatGhs,
  placeById,
  type StockloomSnapshot,
  stockDetailLabel,
} from '@/lib/stock/workspace';
import { groupBy } from '@/lib/values/group-by';
import {
  type Delivery,
  filledReceiveLines,
  receiveGrandTotalGhs,
  receiveLineBaseQty,
  receiveLineTotalGhs,
  sumKnown,
} from './lines';

/** What gives ids their names, and amounts their sign. */
export interface ReceiveNames extends Pick<StockloomSnapshot, 'productsById' | 'locations' | 'suppliers'> {
  currencyCode: string;
  /** False for somebody who may not see costs: nothing they see or print has any. */
  showsCosts: boolean;
}

/** A saved delivery, as the screen and the receipt printer show it. Its amounts are null where costs are hidden. */
export interface ReceiveReceipt {
  id: string;
  invoiceRef: string;
  when: string;
  actor: string;
  grandTotalLabel: string | null;
  lines: {
    productName: string;
    qtyLabel: string;
    placeName: string;
    supplierName: string;
    totalLabel: string | null;
  }[];
}

export const formatReceiveCost = (amount: number | null, currencyCode: string): string =>
  amount === null ? '—' : formatGhs(amount, currencyCode);

/**
 * Null means that costs are hidden and the label is to be left out; a dash means that they may be
 * seen but this one is unknown.
 */
const costLabel = (amount: number | null, names: ReceiveNames) =>
  names.showsCosts ? formatReceiveCost(amount, names.currencyCode) : null;

interface Goods {
  productId: string;
  placeId?: string;
  supplierId?: string;
  /** In base units. */
  qty: number;
}

/**
 * The quantity is in base units, which the product turns into a readable label. Without the
 * product the bare number is shown, and its id serves as the name.
 */
function receiptLine({ productId, placeId, supplierId, qty }: Goods, total: number | null, names: ReceiveNames) {
  const product = names.productsById.get(productId);
  return {
    productName: product?.name ?? productId,
    qtyLabel: product ? stockDetailLabel(product, qty) : String(qty),
    placeName: placeById(names.locations, placeId)?.name ?? 'Warehouse',
    supplierName: names.suppliers.find(({ id }) => id === supplierId)?.name ?? 'Supplier',
    totalLabel: costLabel(total, names),
  };
}

export function buildReceiveReceiptFromLines(
  {
    id,
    invoiceRef,
    receivedAt,
    actor,
    lines,
    ...where
  }: Delivery & { id: string; invoiceRef: string; receivedAt: string; actor: string },
  names: ReceiveNames,
): ReceiveReceipt {
  // The form has one supplier and one place for the whole delivery, so `where` gives the same two
  // ids to each line. Unfilled lines are left out.
  return {
    id,
    invoiceRef,
    when: documentTime(receivedAt),
    actor,
    grandTotalLabel: costLabel(receiveGrandTotalGhs(lines, names.productsById), names),
    lines: filledReceiveLines(lines, names.productsById).map((line) => {
      const product = names.productsById.get(line.productId);
      const goods = { ...where, productId: line.productId, qty: receiveLineBaseQty(product, line) };
      return receiptLine(goods, receiveLineTotalGhs(product, line), names);
    }),
  };
}

interface StoredReceive {
  id: string;
  referenceNumber?: string;
  at: string;
  actor: string;
  /** For the lines that name none. */
  supplierId?: string;
  placeId?: string;
  totalCostGhs?: number;
  lines: readonly (Goods & { unitCostGhs?: number; lineTotalGhs?: number })[];
}

/** One line for each product, place and supplier. */
export function buildReceiveReceipt(document: StoredReceive, names: ReceiveNames): ReceiveReceipt {
  // A line's own place and supplier win over the document's. Its value is the stored total, else
  // quantity × unit cost; with neither it counts as 0, so a stored line without costs shows zero
  // where the form's receipt shows a dash.
  const lines = document.lines.map((line) => ({
    ...line,
    placeId: line.placeId ?? document.placeId,
    supplierId: line.supplierId ?? document.supplierId,
    value: line.lineTotalGhs ?? line.qty * (line.unitCostGhs ?? 0),
  }));
  const valueOfAll = (some: typeof lines) => sumKnown(some.map(({ value }) => value)) ?? 0;
  // The defaults have to be filled in before this, or a line that names the document's place and
  // one that leaves it out would land in different groups.
  const groups = groupBy(lines, (line) => `${line.productId}:${line.placeId}:${line.supplierId}`);
  return {
    id: document.id,
    invoiceRef: document.referenceNumber || document.id,
    when: documentTime(document.at),
    actor: document.actor,
    grandTotalLabel: costLabel(document.totalCostGhs ?? valueOfAll(lines), names),
    lines: [...groups.values()].flatMap((group) => {
      // Two lines of 5 and 7 of the same product, place and supplier become one of 12, with their
      // values added up.
      const qty = group.reduce((sum, line) => sum + line.qty, 0);
      // The first line lends the group its ids; only quantity and total are replaced.
      return group.slice(0, 1).map((first) => receiptLine({ ...first, qty }, valueOfAll(group), names));
    }),
  };
}

export function receiveSavedMessage({ invoiceRef, lines }: Pick<ReceiveReceipt, 'invoiceRef' | 'lines'>): string {
  // One name is used as it is, several become a count such as '2 suppliers', and none gives
  // undefined, which the callers below turn into 'supplier' or into no place at all.
  const named = (names: string[], many: string) => (names.length > 1 ? `${names.length} ${many}` : names[0]);
  const from = named(distinctNames(lines.map((line) => line.supplierName)), 'suppliers') ?? 'supplier';
  const into = named(distinctNames(lines.map((line) => line.placeName)), 'places');
  return `Received ${invoiceRef.trim() || 'stock'} from ${from}${into ? ` into ${into}` : ''}.`;
}

export interface ReceiveSlip {
  receipt: ReceiveReceipt;
  storeName: string;
  /** In characters. */
  width?: number;
}

export function buildReceiveStockPlain({ receipt, storeName, width = 32 }: ReceiveSlip): string {
  // The head names the supplier and place of the first line only, even if later lines have others.
  const [first] = receipt.lines;
  const rule = '-'.repeat(width);
  // At a width of 32, a text of 33 characters keeps its first 31 and an ellipsis, and so fills the
  // line exactly.
  const clipped = (text: string) => (text.length > width ? `${text.slice(0, Math.max(1, width - 1))}…` : text);
  // Null entries are dropped without leaving a blank line, which is how hidden costs vanish from
  // the slip.
  return [
    printable(storeName).trim() || 'Store',
    'GOODS RECEIVED',
    `Invoice: ${receipt.invoiceRef}`,
    receipt.when,
    `Received by: ${receipt.actor}`,
    first?.supplierName ? `Supplier: ${first.supplierName}` : null,
    first?.placeName ? `Into: ${first.placeName}` : null,
    rule,
    ...receipt.lines.flatMap((line) => [line.productName, line.qtyLabel, line.totalLabel]),
    rule,
    receipt.grandTotalLabel && `Grand total ${receipt.grandTotalLabel}`,
  ]
    .flatMap((line) => (line === null ? [] : clipped(printable(line).trim())))
    .join('\n');
}

export function buildReceiveStockEscpos(slip: ReceiveSlip): string {
  // The first two lines of the plain text must stay the store name and the heading, because they
  // are styled by position.
  const [outlet, heading, ...rest] = buildReceiveStockPlain(slip).split('\n');
  // Printer modes last until they are changed, so the order matters: centring is set with the
  // store name, still holds for the heading, and is undone before the rest.
  return [
    ESCPOS.INIT,
    `${ESCPOS.ALIGN_CENTER}${ESCPOS.BOLD_ON}${ESCPOS.DOUBLE_HEIGHT}${outlet}\n`,
    `${ESCPOS.NORMAL_SIZE}${heading}\n`,
    `${ESCPOS.BOLD_OFF}${ESCPOS.ALIGN_LEFT}${rest.join('\n')}\n`,
    ESCPOS.FEED_TO_BLADE,
    ESCPOS.CUT_PARTIAL,
  ].join('');
}
