/*
 * Builds the printed note of a stock transfer. A local draft and a transfer from the server are
 * each turned into the same TransferNoteDoc, from which buildTransferNoteHtml makes the page. The
 * status decides which quantity columns stay blank, and it is normalised by statusOf wherever it
 * is read. Server figures may be text, empty or null, so they go through figureOf before any
 * arithmetic, and a stored base quantity wins over one worked out from the unit's factor.
 */
import { buildTableHtml, type ReportColumn, wrapReportHtml } from '@/lib/documents/report-page';
import { formatObservedQuantity } from '@/lib/quantities/base';
import {
  baseUnitsLabel,
  countOfUnit,
  type DraftLine,
  documentTime,
  inLooseUnits,
  lineCountLabel,
  type ProductsById,
  type StockloomProduct,
  typedBaseQty,
} from '@/lib/stock/workspace';
import { numberOr } from '@/lib/values/server-row';

// The paper that travels with the goods. What hasn't been sent or received yet is left for a pen.

interface NoteLine {
  productName: string;
  sku: string;
  qtyLabel: string;
  /** In base units; of a stock unit that is broken down in what is counted of it. */
  qtySent: number | null;
  /**
   * Null means that there is no figure and prints as a dash; 0 is a real quantity.
   */
  qtyReceived: number | null;
}

export interface TransferNoteDoc {
  ref: string;
  status: string;
  fromName: string;
  toName: string;
  storeName: string;
  when: string;
  actor: string;
  /** What the sender wrote to whoever drives or unloads. */
  note?: string;
  lines: NoteLine[];
}

type Text = string | null;
type Figure = number | string | null;

/**
 * The quantity_ fields count the selected unit and the base_quantity_ fields base units;
 * conversion_factor is how many base units one selected unit holds.
 */
export interface ServerTransferItem {
  product_id: string;
  product_name?: Text;
  sku?: Text;
  selected_uom_name?: Text;
  selected_uom_abbreviation?: Text;
  conversion_factor?: Figure;
  quantity_ordered?: Figure;
  quantity_sent?: Figure;
  quantity_received?: Figure;
  base_quantity_ordered?: Figure;
  base_quantity_sent?: Figure;
  base_quantity_received?: Figure;
}

export interface ServerTransfer {
  id: string;
  reference_number?: Text;
  status?: Text;
  created_at: string;
  /** The outlet that sends. */
  store_id?: string;
  destination_store_id?: Text;
  notes?: Text;
  source_location_id?: Text;
  source_location_name?: Text;
  source_store_name?: Text;
  destination_location_name?: Text;
  destination_store_name?: Text;
  /** Only where one transfer is asked for: who asks may ship or cancel it, and may receive it. */
  can_send?: boolean;
  can_receive?: boolean;
  items: readonly ServerTransferItem[];
}

/**
 * A missing or blank status counts as pending, which leaves both quantity columns open.
 */
const statusOf = (status?: Text): string => status?.trim().toLowerCase() || 'pending';

export const transferNoteSentOpen = (status: string): boolean => ['pending', 'draft'].includes(statusOf(status));

/**
 * Whatever leaves Sent open leaves Received open too. Any other status, "cancelled" included,
 * closes both.
 */
export const transferNoteReceivedOpen = (status: string): boolean =>
  transferNoteSentOpen(status) || statusOf(status) === 'shipped';

/** "2 Crates · 3 pc · 27 pc": what was typed, and with packs what it comes to. */
export function transferLineQtyLabel(product: StockloomProduct, { qtyByUom }: DraftLine): string {
  // Biggest unit first. The filter has already made a new array, so sorting doesn't reorder the
  // product's own units.
  const used = product.uoms.filter((unit) => (qtyByUom[unit.id] ?? 0) > 0).sort((a, b) => b.factor - a.factor);
  const parts = used.map((unit) => countOfUnit(qtyByUom[unit.id] ?? 0, unit.label));
  // With only base units typed, the total would repeat the one part there is. With nothing typed,
  // it is the only part.
  if (used.length === 0 || used.some((unit) => unit.factor !== 1))
    parts.push(baseUnitsLabel(product, typedBaseQty(product, qtyByUom)));
  return parts.join(' · ');
}

export function transferNoteFromLocal(
  head: Omit<TransferNoteDoc, 'status' | 'lines'>,
  lines: readonly DraftLine[],
  products: ProductsById,
): TransferNoteDoc {
  const noteLines = lines.flatMap((line) => {
    const product = products.get(line.productId);
    const qty = product ? typedBaseQty(product, line.qtyByUom) : 0;
    // Written as "not above 0" because NaN fails every comparison: a line whose entry can't be
    // read is left off the note along with empty ones and unknown products.
    if (!product || !(qty > 0)) return [];
    return {
      productName: product.name,
      sku: product.sku,
      qtyLabel: transferLineQtyLabel(product, line),
      qtySent: inLooseUnits(product, qty),
      qtyReceived: inLooseUnits(product, qty),
    };
  });
  // A local transfer has no time on the road, so it is marked received and the same quantity
  // stands in both columns.
  return { ...head, status: 'received', lines: noteLines };
}

function figureOf(value?: Figure): number | null {
  // Empty text is caught before the conversion, as JavaScript would read it as 0. Missing,
  // unreadable and infinite values all end as null, while a true 0 stays 0.
  const figure = value === '' || value == null ? Number.NaN : numberOr(value, Number.NaN);
  return Number.isFinite(figure) ? figure : null;
}

/**
 * Missing, zero and negative factors all become 1, so it can be multiplied and divided by without
 * a check. A fraction such as 0.5 is kept.
 */
const factorOf = (item: ServerTransferItem): number => Math.max(0, figureOf(item.conversion_factor) ?? 0) || 1;

export function warehouseItemBaseQty(item: ServerTransferItem, side: 'ordered' | 'sent' | 'received'): number | null {
  const inUnit = figureOf(item[`quantity_${side}`]);
  // With 2 sent at a factor of 12 the result is 24, unless a base quantity is given, which is then
  // taken as it is. Null comes back only when neither figure can be read.
  return figureOf(item[`base_quantity_${side}`]) ?? (inUnit === null ? null : inUnit * factorOf(item));
}

/** What is beside the quantity on the paper: 7 packets, and not 0.2917 of a carton. */
function unitsOnPaper(item: ServerTransferItem, side: 'sent' | 'received'): number | null {
  const [base, factor] = [warehouseItemBaseQty(item, side), factorOf(item)];
  // A factor below 1 means that the unit is a part of the base unit. With 24 packets to a carton,
  // 0.2917 / (1/24) is 7.0008, and rounding to two decimals gives 7.
  return base === null || factor >= 1 ? base : Math.round((base / factor) * 100) / 100;
}

/**
 * Two crates of 12 read "2 Crate (24 units)", and without a unit name "2 × 12 (24 units)". Below a
 * factor of 1 the base figure is left out, since it would be a fraction of a pack.
 */
export function warehouseItemQtyLabel(item: ServerTransferItem): string {
  const factor = factorOf(item);
  const unit = item.selected_uom_name?.trim() || item.selected_uom_abbreviation?.trim();
  const ordered = formatObservedQuantity(figureOf(item.quantity_ordered) ?? 0);
  const base = formatObservedQuantity(warehouseItemBaseQty(item, 'ordered') ?? 0);
  if (factor < 1) return `${ordered} ${unit || 'units'}`;
  if (factor !== 1) return `${ordered} ${unit || `× ${formatObservedQuantity(factor)}`} (${base} units)`;
  return unit ? `${ordered} ${unit}` : base;
}

/** "Floor" says nothing where two outlets have one. */
export const placeInShop = (place: Text | undefined, shop: Text | undefined, isElsewhere: boolean): string =>
  [place?.trim(), isElsewhere || !place?.trim() ? shop?.trim() : ''].filter(Boolean).join(', ');

/**
 * The source is named by its location, and by its outlet only when that has no name. The
 * destination gets its outlet's name as well when that differs from storeName, the outlet the note
 * is made for.
 */
export function transferNoteFromTransfer(transfer: ServerTransfer, storeName: string, actor = ''): TransferNoteDoc {
  const status = statusOf(transfer.status);
  const shop = transfer.destination_store_name;
  return {
    ref: transfer.reference_number || transfer.id,
    status,
    // It lies in a warehouse, which several shops may share.
    fromName: placeInShop(transfer.source_location_name, transfer.source_store_name, false) || 'Source',
    toName: placeInShop(transfer.destination_location_name, shop, shop?.trim() !== storeName.trim()) || 'Destination',
    storeName,
    when: transfer.created_at,
    actor,
    note: transfer.notes?.trim(),
    lines: transfer.items.map((item) => ({
      productName: item.product_name?.trim() || item.product_id,
      sku: item.sku ?? '',
      qtyLabel: warehouseItemQtyLabel(item),
      qtySent: transferNoteSentOpen(status) ? null : unitsOnPaper(item, 'sent'),
      qtyReceived: transferNoteReceivedOpen(status) ? null : unitsOnPaper(item, 'received'),
    })),
  };
}

export const transferNoteTitle = (doc: TransferNoteDoc): string => `Transfer ${doc.ref}`.trim();

/**
 * The time of printing is a parameter, so a caller can fix it; it shows only in the footer.
 */
export function buildTransferNoteHtml(doc: TransferNoteDoc, now = new Date()): string {
  const status = statusOf(doc.status);
  const units = (qty: number | null) => (qty === null ? '—' : formatObservedQuantity(qty));
  const columns: ReportColumn<NoteLine>[] = [
    { header: '#', value: (_, index) => index + 1, align: 'right', width: '5%' },
    { header: 'Product', value: (line) => line.productName },
    { header: 'SKU', value: (line) => line.sku, nowrap: true, width: '14%' },
    { header: 'Qty', value: (line) => line.qtyLabel, align: 'right', width: '22%' },
    {
      header: 'Sent (units)',
      value: (line) => units(line.qtySent),
      align: 'right',
      width: '12%',
      blank: transferNoteSentOpen(status),
    },
    {
      header: 'Received (units)',
      value: (line) => units(line.qtyReceived),
      align: 'right',
      width: '12%',
      blank: transferNoteReceivedOpen(status),
    },
  ];
  // The total row needs one cell for each column; the line count goes under Product, the second,
  // and the rest stay empty.
  const totalRow = columns.map((_, at) => (at === 1 ? lineCountLabel(doc.lines.length) : ''));
  const table = buildTableHtml(columns, doc.lines, { totalRow, emptyText: 'No items on this transfer' });
  return wrapReportHtml('Stock Transfer Note', doc.storeName, table, {
    meta: [
      ['Ref', doc.ref],
      ['From', doc.fromName],
      ['To', doc.toName],
      ['Date', documentTime(doc.when)],
      ['Status', status.charAt(0).toUpperCase() + status.slice(1)],
      ['Prepared by', doc.actor],
      ['Note', doc.note ?? ''],
    ],
    signatures: ['Dispatched by', 'Driver', 'Received by'],
    stamp: status === 'cancelled' ? 'CANCELLED' : undefined,
    footer: `${transferNoteTitle(doc)} · printed ${documentTime(now)}`,
  });
}
