/*
 * Shows an outlet's sales grouped by day, with one sale at a time opened in place, and offers the
 * same sales as a file and in print. The report's rows are narrowed by the chosen money view, and
 * that narrowed set feeds the day groups, the export and the printed list. Column keys are shared
 * by all three, while widths, badges and review marks are added for the screen only. The account
 * data arrives with the report's snapshot; until then the money view, the review notes and the
 * money figures have no effect or are absent.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { documentPrintMenuItem } from '@/components/documents/export-menu';
import { KIT_WIDE_BREAKPOINT, StatusBadge } from '@/components/kit';
import { useIsLowOverTabBar } from '@/components/navigation/tab-bar-clearance';
import { useScan } from '@/components/shortcuts';
import { formatStoreDateTime, formatStoreTime } from '@/lib/dates/store-instant';
import { buildHistoryCsv, cancelledNote, type HistoryColumnKey } from '@/lib/orders/report/csv';
import { FACETS } from '@/lib/orders/report/filters';
import type { OrderReportRow } from '@/lib/orders/report/row';
import { buildSalesListPrintHtml, salesListColumns } from '@/lib/orders/report/sales-list';
import { salesPerspectivesTrailingMeta } from '@/lib/orders/report/wording';
import { formatPaymentFollowUpMethodLabel } from '@/lib/receivables/follow-up/tickets';
import { dateRangeLabel } from '@/lib/reports/date-range-id';
import {
  filterSalesListRows,
  salesCancelledCreditRetainedCents,
  salesTicketParts,
  salesTicketReviewDetail,
} from '@/lib/sales/cover';
import type { SalesMoneyView } from '@/lib/sales/sale-money';
import { saleOriginFilteredEmptyMessage, saleOriginFilterLabel } from '@/lib/sales/sale-origin';
import { useMinWidth } from '@/theme/responsive';
import { useUiDensity } from '@/theme/use-type-scale';
import { detailStyles } from './detail/PurchasedItems';
import { SaleDetail } from './detail/SaleDetail';
import { useSaleActions } from './detail/use-sale-actions';
import { cutNoticeOf, OrderReportFrame } from './frame/OrderReportFrame';
import { useColumnChoice } from './frame/use-column-choice';
import { useOrderReport } from './frame/use-order-report';
import { SALES_VIEW } from './frame/views';
import { byDay } from './list/by-day';
import { DayHeader, ReportList, TableCells, type TableColumn } from './list/ReportList';
import { SalesMoney } from './list/SalesMoney';
import { ReviewMark, Ticket } from './list/Ticket';
import { Words } from './list/Words';

const COLUMNS_STORAGE_PREFIX = 'sales-transactions-columns-v2';

const DEFAULT_HISTORY_COLUMNS: HistoryColumnKey[] = [
  'orderId',
  'date',
  'status',
  'payment',
  'customer',
  'salesperson',
  'total',
];

/**
 * A column not named here gets 104 where the columns are put together below.
 */
const WIDTHS: Partial<Record<HistoryColumnKey, number>> = {
  orderId: 72,
  status: 124,
  customer: 150,
  salesperson: 116,
  items: 48,
};

/** The outlet's sales as a ledger of tickets, day by day. */
export function SalesScreen() {
  const report = useOrderReport(SALES_VIEW);
  const { gate, timezone, filters } = report;
  useScan(report.setSearch);
  const { actionsOf, dialog } = useSaleActions(report);
  const isTable = useMinWidth(KIT_WIDE_BREAKPOINT);
  const [moneyView, setMoneyView] = useState<SalesMoneyView>('all');
  // Only one sale can be open, as a single id is held. If a filter takes that sale off the list
  // the id stays, and the sale stands open again when it comes back.
  const [openId, setOpenId] = useState<string | null>(null);
  const known = salesListColumns(gate.currencyCode, timezone);
  const choice = useColumnChoice(`${COLUMNS_STORAGE_PREFIX}:${gate.storeId}`, known, DEFAULT_HISTORY_COLUMNS);

  const accounts = report.snapshot.data?.money;
  // Without the ledgers it can't be told what was received on a sale, so all the report's rows are
  // shown until they are there.
  const rows = accounts ? filterSalesListRows(report.rows, moneyView, accounts.ledgers) : report.rows;
  const groups = byDay(rows, timezone);

  // Null means that there is nothing to look into. The same answer decides the mark in the table,
  // the mark on the ticket and the text in the opened detail, so they can't disagree about a sale.
  const reviewNoteOf = (row: OrderReportRow) => {
    if (!accounts) return null;
    // The kept amount is passed on as a label only when it is above zero; a zero becomes null and
    // isn't worded as money.
    const retained = salesCancelledCreditRetainedCents(row);
    return salesTicketReviewDetail(accounts.covers.get(row.id), {
      retainedLabel: retained > 0 ? gate.money(retained) : null,
      parts: salesTicketParts(row, accounts.ledgers, accounts.covers),
    });
  };
  // Changes to the shared columns for this table alone. The file and the print are given only the
  // keys, so nothing set here reaches them.
  const onScreen: Partial<Record<HistoryColumnKey, Partial<TableColumn<OrderReportRow>>>> = {
    orderId: { isKept: true },
    date: { value: (row) => formatStoreDateTime(row.orderDate, timezone), width: 130 },
    payment: { value: (row) => formatPaymentFollowUpMethodLabel(row.paymentMethod) },
    total: { isKept: true, render: (row) => <Words as="figure">{gate.money(row.totalCents)}</Words> },
    status: {
      // A badge doesn't get narrower.
      isKept: true,
      render: (row) => (
        <View style={detailStyles.buttons}>
          <StatusBadge {...salesPerspectivesTrailingMeta(row)} />
          {reviewNoteOf(row) ? <ReviewMark /> : null}
        </View>
      ),
    },
  };
  // Later spreads win, so the order matters. The date first gets the fallback of 104 and then 130
  // from onScreen; the status keeps its 124 from WIDTHS, as onScreen sets no width for it.
  const columns = choice.keys.map((key) => ({ ...known[key], width: WIDTHS[key] ?? 104, ...onScreen[key] }));

  const printItem = documentPrintMenuItem({
    title: 'Sales',
    orientation: 'landscape',
    rowCount: rows.length,
    // Built when called and not on each render, so the time printed as generated is that of the
    // printing. The filters go along as pairs of a title and its chosen values, where the money
    // view 'all' gives an empty list and 'received' gives ['Received'].
    html: () =>
      buildSalesListPrintHtml({
        columns: choice.keys,
        groups,
        currencyCode: gate.currencyCode,
        timezone,
        dateLabel: dateRangeLabel(report.period),
        generatedAtLabel: formatStoreDateTime(new Date(), timezone),
        filters: [
          ...SALES_VIEW.facets.map((key) => [FACETS[key].title, filters[key]] as const),
          ['Van / Till', filters.origin === 'all' ? [] : [saleOriginFilterLabel(filters.origin)]],
          ['Search', [report.search]],
          ['Money', { all: [], received: ['Received'], outstanding: ['Outstanding'] }[moneyView]],
          ['Incomplete', [cutNoticeOf(report) ?? '']],
        ],
      }),
  });
  // Gets the report's rows and not the narrowed ones. Otherwise choosing Received would also
  // change the rows from which the figures to choose between are worked out.
  const money = accounts ? (
    <SalesMoney rows={report.rows} accounts={accounts} money={gate.money} view={moneyView} onView={setMoneyView} />
  ) : null;
  // With large text the figures fill a phone: above the list they would leave it no room.
  const hasLargeText = useUiDensity().stackTitleAndPrice;
  // The tab bar hook stands to the left of ||, and the text size was read on its own line above. A
  // hook on the right would be skipped whenever the left side is true, and React needs the same
  // hooks on every render.
  const isTall = useIsLowOverTabBar() || hasLargeText;
  const csv = {
    rowCount: rows.length,
    // Takes the narrowed rows and the chosen keys, so the file has the sales and columns picked on
    // screen.
    build: () => buildHistoryCsv(rows, choice.keys, true, timezone),
    counts: cancelledNote(rows, choice.keys, gate.money),
  };
  return (
    <>
      <OrderReportFrame report={report} csv={csv} menuItems={[printItem, choice.menuItem]}>
        {isTall ? null : money}
        <ReportList
          report={report}
          head={isTall ? money : null}
          entries={groups}
          keyOf={(entry) => entry.key}
          columns={isTable ? columns : undefined}
          emptyCopy={filters.origin === 'all' ? undefined : saleOriginFilteredEmptyMessage(filters.origin)}
          render={(entry) => {
            // Headers and sales come in one flat list. Returning here also tells TypeScript that
            // what follows is a sale and has an item.
            if (entry.type === 'header')
              return <DayHeader title={entry.title} sum={gate.money(entry.sumCents)} count={entry.count} noun="sale" />;
            const row = entry.item;
            const note = reviewNoteOf(row);
            // Pressing the open sale closes it, and pressing another moves the one open id there,
            // which closes the first. The detail is built only for the open sale.
            return (
              <Ticket
                row={row}
                time={formatStoreTime(row.orderDate, timezone)}
                amount={gate.money(row.totalCents)}
                needsReview={note !== null}
                cells={isTable ? <TableCells row={row} columns={columns} /> : undefined}
                detail={
                  row.id === openId ? (
                    <SaleDetail inline report={report} row={row} actions={actionsOf(row)} reviewNote={note} />
                  ) : null
                }
                onPress={() => setOpenId(row.id === openId ? null : row.id)}
              />
            );
          }}
        />
      </OrderReportFrame>
      {dialog}
      {choice.sheet}
    </>
  );
}
