/*
 * Builds the printable goods received note in two steps. The first turns flat delivery lines into
 * a document in which ids have become names and the totals are worked out; the second renders that
 * document as an HTML report without needing the catalogue again. Whether costs are shown travels
 * with the document and decides on the cost columns, the total and the note below the table.
 */
import { buildTableHtml, type ReportColumn, wrapReportHtml } from '@/lib/documents/report-page';
import { countOfUnit, distinctNames, documentTime, lineCountLabel, placeById, uomById } from '@/lib/stock/workspace';
import { type ReceiveFlatLine, sumKnown } from './lines';
import { formatReceiveCost, type ReceiveNames } from './receipt';

interface GrnLine extends Pick<ReceiveFlatLine, 'qty' | 'unitCostGhs' | 'lineTotalGhs'> {
  productName: string;
  sku: string;
  uomLabel: string;
  placeName: string;
  supplierName: string;
}

interface GrnHead {
  reference: string;
  receivedAtIso: string;
  receivedBy: string;
  storeName: string;
}

export interface GrnDoc extends GrnHead, Pick<ReceiveNames, 'currencyCode' | 'showsCosts'> {
  supplierNames: string[];
  placeNames: string[];
  lines: GrnLine[];
  /**
   * Null when no line has a cost, which prints as a dash and not as zero.
   */
  totalGhs: number | null;
  uncostedLines: number;
}

export function buildGrnDoc(head: GrnHead, flatLines: readonly ReceiveFlatLine[], names: ReceiveNames): GrnDoc {
  // Lines of zero or less are left out before anything is counted, so the line count, the total
  // and the number of uncosted lines all speak of the same rows.
  const lines = flatLines
    .filter(({ qty }) => qty > 0)
    .map(({ productId, uomId, placeId, supplierId, ...figures }) => {
      // A product that is no longer in the catalogue still gets its row, with its id for a name
      // and 'Unit' for its unit.
      const product = names.productsById.get(productId);
      return {
        ...figures,
        productName: product?.name ?? productId,
        sku: product?.sku ?? '',
        uomLabel: (product && uomById(product, uomId)?.label) ?? 'Unit',
        placeName: placeById(names.locations, placeId)?.name ?? 'Warehouse',
        supplierName: names.suppliers.find(({ id }) => id === supplierId)?.name ?? '',
      };
    });
  // The amounts stay in the lines even when costs are hidden; `showsCosts` only steers the
  // rendering, so anything else that shows this document has to heed it too.
  return {
    ...head,
    currencyCode: names.currencyCode,
    showsCosts: names.showsCosts,
    supplierNames: distinctNames(lines.map((line) => line.supplierName)),
    placeNames: distinctNames(lines.map((line) => line.placeName)),
    lines,
    totalGhs: sumKnown(lines.map((line) => line.lineTotalGhs)),
    uncostedLines: lines.filter((line) => line.lineTotalGhs === null).length,
  };
}

export const grnDocTitle = (doc: GrnDoc): string => `GRN ${doc.reference}`.trim();

export function buildReceiveGrnHtml(doc: GrnDoc, now = new Date()): string {
  const columns = columnsOf(doc);
  // One cell for each column, with the line count under Product, the second.
  const totalRow = columns.map((_, at) => (at === 1 ? lineCountLabel(doc.lines.length) : ''));
  // The two cost columns have to stay last, because the label and the sum replace the last two
  // cells. With one place and one supplier the row becomes: blank, count, blank, blank, 'Total',
  // sum.
  if (doc.showsCosts) totalRow.splice(-2, 2, 'Total', formatReceiveCost(doc.totalGhs, doc.currencyCode));
  const table = buildTableHtml(columns, doc.lines, { totalRow, emptyText: 'No items received' });
  const note =
    doc.showsCosts && doc.uncostedLines > 0
      ? `<p class="meta">— No buy cost in Units &amp; Pricing for ${lineCountLabel(doc.uncostedLines)}; the total covers costed lines only.</p>`
      : '';
  return wrapReportHtml('Goods Received Note', doc.storeName, table + note, {
    meta: [
      ['Invoice / ref', doc.reference],
      ['Received', documentTime(doc.receivedAtIso)],
      ['Received by', doc.receivedBy],
      ['Supplier', doc.supplierNames.join(', ')],
      ['Into', doc.placeNames.join(', ')],
    ],
    signatures: ['Delivered by', 'Received by', 'Checked by'],
    footer: `${grnDocTitle(doc)} · printed ${documentTime(now)}`,
  });
}

function columnsOf({ placeNames, supplierNames, showsCosts, currencyCode }: GrnDoc): ReportColumn<GrnLine>[] {
  const money = (amount: number | null) => formatReceiveCost(amount, currencyCode);
  // Place and supplier get a column only when the lines differ in them; the head of the note names
  // them in any case.
  const columns: (ReportColumn<GrnLine> | false)[] = [
    { header: '#', value: (_, index) => index + 1, align: 'right', width: '5%' },
    { header: 'Product', value: (line) => line.productName },
    { header: 'SKU', value: (line) => line.sku, nowrap: true, width: '12%' },
    {
      header: 'Qty',
      // Rounding to three decimals hides floating-point noise, and Number drops the trailing
      // zeros: 2.500 prints as 2.5.
      value: (line) => countOfUnit(Number(line.qty.toFixed(3)), line.uomLabel),
      align: 'right',
      width: '13%',
    },
    placeNames.length > 1 && { header: 'Into', value: (line) => line.placeName, width: '13%' },
    supplierNames.length > 1 && { header: 'Supplier', value: (line) => line.supplierName, width: '14%' },
    showsCosts && { header: 'Unit cost', value: (line) => money(line.unitCostGhs), align: 'right', width: '12%' },
    showsCosts && { header: 'Line total', value: (line) => money(line.lineTotalGhs), align: 'right', width: '13%' },
  ];
  return columns.filter((column) => column !== false);
}
