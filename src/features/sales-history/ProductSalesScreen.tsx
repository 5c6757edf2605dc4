/*
 * Breaks the report's sales into lines and shows them either added up by product or one by one, as
 * a table on wide screens and as cards on narrow ones. Columns are described as functions from a
 * row to its text; the chosen keys pick and order them for the line table, while the product table
 * has a fixed set. Both views, the row count and the exported file start from the same lines, so
 * they cover the same sales.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { FilterChip, KIT_WIDE_BREAKPOINT } from '@/components/kit';
import { buildLineItemsCsv, buildProductSalesAggregateCsv, type LineColumnKey } from '@/lib/orders/report/csv';
import {
  aggregateLineItemsByProduct,
  buildLineItemRows,
  type OrderReportLineRow,
  type ProductSalesRow,
} from '@/lib/orders/report/product-sales';
import { salesListColumns } from '@/lib/orders/report/sales-list';
import { formatReportMethodLabel, formatReportStatusLabel, joinFacts, unitLabelOf } from '@/lib/orders/report/wording';
import { AT_LINE_PRICES, COUNTS_ALL_SALES, notSuppliedNote } from '@/lib/reports/counts';
import { sumCents } from '@/lib/sales/cents';
import { useMinWidth } from '@/theme/responsive';
import { detailStyles } from './detail/PurchasedItems';
import { OrderReportFrame } from './frame/OrderReportFrame';
import { useColumnChoice } from './frame/use-column-choice';
import { type OrderReport, useOrderReport } from './frame/use-order-report';
import { LINE_ITEMS_VIEW } from './frame/views';
import { ReportList, Ruled, TableCells, type TableColumn } from './list/ReportList';
import { Words } from './list/Words';

const DEFAULT_COLUMNS: LineColumnKey[] = ['product', 'quantity', 'uom', 'unitPrice', 'lineTotal', 'date', 'customer'];

/**
 * The Record type makes the compiler ask for a column for every key, so a key offered in the
 * column choice can't lack a definition here.
 */
function lineColumnsOf({
  gate: { money, currencyCode },
  timezone,
}: OrderReport): Record<LineColumnKey, TableColumn<OrderReportLineRow>> {
  const sale = salesListColumns(currencyCode, timezone);
  // Takes the alignment and the text from the sales list's own column, so a date or customer reads
  // the same in both reports. Only the header and the width are set here.
  const ofSale = (key: keyof typeof sale, header: string, width = 104): TableColumn<OrderReportLineRow> => ({
    header,
    width,
    align: sale[key].align,
    // The value belongs to the sale and repeats on each of its lines. A sale of 30.00 with three
    // lines shows that order total three times, so such a column must not be added up.
    value: (line) => sale[key].value(line.order),
  });
  return {
    product: { header: 'Product', width: 200, value: (line) => line.productName },
    sku: { header: 'Item code', width: 104, value: (line) => line.productSku ?? '' },
    quantity: { header: 'Quantity', width: 72, align: 'right', value: (line) => `${line.quantity}` },
    uom: { header: 'UOM', width: 56, value: unitLabelOf },
    unitPrice: { header: 'Unit Price', width: 96, align: 'right', value: (line) => money(line.unitPriceCents) },
    lineTotal: {
      header: 'Line Total',
      width: 104,
      isKept: true,
      align: 'right',
      value: (line) => money(line.subtotalCents),
    },
    productId: { header: 'Product ID', width: 180, value: (line) => line.productId ?? '' },
    date: ofSale('date', 'Order Date'),
    customer: ofSale('customer', 'Customer', 150),
    orderId: ofSale('orderId', 'Order ID'),
    status: { header: 'Status', width: 104, value: (line) => line.order.displayStatusLabel },
    institution: ofSale('institution', 'Institution'),
    salesperson: ofSale('salesperson', 'Salesperson', 130),
    payment: {
      header: 'Payment',
      width: 130,
      // Joins the method and the payment status in one cell, which is why this one isn't taken
      // over through ofSale.
      value: ({ order }) =>
        joinFacts(formatReportMethodLabel(order.paymentMethod), formatReportStatusLabel(order.paymentStatus)),
    },
    delivery: ofSale('delivery', 'Delivery Date'),
    orderTotal: ofSale('total', 'Order Total'),
  };
}

/**
 * The order of this array is the order on screen. These columns are not part of the column choice,
 * whose menu item is offered for line items only.
 */
const productColumnsOf = ({ gate: { money } }: OrderReport): TableColumn<ProductSalesRow>[] => [
  { header: 'Product', width: 200, value: (row) => row.productName },
  { header: 'Item code', width: 96, value: (row) => row.productSku ?? '' },
  { header: 'Qty', width: 96, align: 'right', value: (row) => row.qtyLabel },
  { header: 'UOM', width: 56, value: (row) => row.uomLabel },
  {
    header: 'Unit Price',
    width: 96,
    align: 'right',
    // Null stands for a product without one single price. The test is for null and not for a falsy
    // value, so a price of 0 is still shown as money.
    value: (row) => (row.unitPriceCents === null ? 'Mixed' : money(row.unitPriceCents)),
  },
  { header: 'Sales value', width: 104, isKept: true, align: 'right', value: (row) => money(row.salesCents) },
  { header: 'Orders', width: 56, align: 'right', value: (row) => `${row.orderCount}` },
];

/** What was sold, by product or line by line. Returned goods come off. */
export function ProductSalesScreen() {
  const report = useOrderReport(LINE_ITEMS_VIEW);
  const { money, currencyCode, storeId } = report.gate;
  const isTable = useMinWidth(KIT_WIDE_BREAKPOINT);
  const [isByProduct, setIsByProduct] = useState(true);
  const known = lineColumnsOf(report);
  // The store id is part of the key, so a choice of columns made in one store doesn't show up in
  // another.
  const choice = useColumnChoice(`sales-line-items-columns:${storeId}`, known, DEFAULT_COLUMNS);
  // Mapping over the chosen keys keeps their order, and the line table follows it.
  const [lineColumns, productColumns] = [choice.keys.map((key) => known[key]), productColumnsOf(report)];
  // Built in both views: the product totals are made from these lines, and the export's row count
  // is theirs.
  const lines = buildLineItemRows(report.rows, currencyCode);
  // Left empty in the line view, where neither the list nor the file reads it.
  const products = isByProduct ? aggregateLineItemsByProduct(lines) : [];

  // Summed over whole sales and not over lines, as the amount is held once per sale. A sale with
  // several lines would otherwise count more than once.
  const notSupplied = sumCents(report.rows, (row) => row.unpaidShortSupplyCents);
  // One text serves both lists and the export, so the file carries the same explanation of what is
  // counted as the screen.
  const note = `${COUNTS_ALL_SALES} ${AT_LINE_PRICES}${notSuppliedNote(notSupplied, money)}`;
  // The file follows the view on screen. Only the line file takes the chosen columns and the
  // timezone, and only the product file brings a name of its own; for lines, fileName is simply
  // absent from the props.
  const csv = isByProduct
    ? { fileName: 'product_sales_by_product', build: () => buildProductSalesAggregateCsv(products) }
    : { build: () => buildLineItemsCsv(lines, choice.keys, report.timezone) };
  const chips = (
    <>
      <FilterChip label="By product" selected={isByProduct} onPress={() => setIsByProduct(true)} />
      <FilterChip label="Line items" selected={!isByProduct} onPress={() => setIsByProduct(false)} />
    </>
  );
  // The row count is that of the lines even by product: 40 lines of 6 products pass 40. The key on
  // the first list makes React build a new list when the view changes, so that state such as the
  // scroll position isn't carried from one view to the other.
  return (
    <OrderReportFrame
      report={report}
      csv={{ ...csv, counts: note, rowCount: lines.length, needsExportRight: true }}
      chips={chips}
      menuItems={isByProduct ? [] : [choice.menuItem]}
    >
      {isByProduct ? (
        <ReportList
          key="products"
          report={report}
          note={note}
          entries={products}
          keyOf={(row) => row.key}
          columns={isTable ? productColumns : undefined}
          render={(row) => (
            <Ruled>
              {isTable ? (
                <TableCells row={row} columns={productColumns} />
              ) : (
                <SoldCard
                  title={row.productName}
                  value={money(row.salesCents)}
                  facts={[
                    joinFacts(
                      `qty ${row.qtyLabel}`,
                      row.uomLabel,
                      `${row.orderCount} ${row.orderCount === 1 ? 'order' : 'orders'}`,
                    ),
                  ]}
                />
              )}
            </Ruled>
          )}
        />
      ) : (
        <ReportList
          report={report}
          note={note}
          entries={lines}
          keyOf={(line) => line.rowKey}
          columns={isTable ? lineColumns : undefined}
          render={(line) => (
            <Ruled>
              {isTable ? (
                <TableCells row={line} columns={lineColumns} />
              ) : (
                <SoldCard
                  title={joinFacts(line.productSku, line.productName)}
                  value={money(line.subtotalCents)}
                  facts={[
                    joinFacts(`qty ${line.quantity}`, unitLabelOf(line), `${money(line.unitPriceCents)} ea`),
                    joinFacts(known.date.value(line), known.customer.value(line), known.orderId.value(line)),
                  ]}
                />
              )}
            </Ruled>
          )}
        />
      )}
      {choice.sheet}
    </OrderReportFrame>
  );
}

/**
 * One entry for narrow screens, with the amount at the side. Each fact is its own React key, so
 * the facts of one card have to differ from each other.
 */
function SoldCard({ title, value, facts }: { title: string; value: string; facts: string[] }) {
  return (
    <View style={[detailStyles.inline, detailStyles.line]}>
      <View style={detailStyles.grows}>
        <Words as="title">{title}</Words>
        {facts.map((fact) => (
          <Words key={fact} as="note" numberOfLines={2}>
            {fact}
          </Words>
        ))}
      </View>
      <Words as="figure">{value}</Words>
    </View>
  );
}
