/*
 * Lists the report's sales by day and shows one chosen sale in full, beside the list when the
 * layout is split and under its own row when it is not. One report hook supplies the rows, the
 * linked sale and the gate; the figures, the list and the export are worked out from those same
 * rows on each render. What is open is held as a single key, either a row id or the fixed key of
 * the linked sale, and saleOf turns that key back into a sale.
 */
import { useLocalSearchParams } from 'expo-router';
import { CrmStatStrip } from '@/components/crm';
import { crmCountStatItem, crmMoneyStatItem } from '@/components/crm/stat-items';
import { Banner, EmptyState } from '@/components/kit';
import { useScan } from '@/components/shortcuts';
import { DetailCard, MasterDetailShell, PATTERN_B, useMasterDetailSplit, useOpenRow } from '@/components/split';
import { formatStoreDate } from '@/lib/dates/store-instant';
import { buildHistoryCsv, cancelledNote, type HistoryColumnKey } from '@/lib/orders/report/csv';
import { type OrderReportRow, standingCentsOf } from '@/lib/orders/report/row';
import {
  formatReportMethodLabel,
  orderReturnsListSubtitle,
  orderReturnsTrailingMeta,
} from '@/lib/orders/report/wording';
import { sumCents } from '@/lib/sales/cents';
import { wordOf } from '@/lib/values/words';
import { useUiDensity } from '@/theme/use-type-scale';
import { SaleDetail } from './detail/SaleDetail';
import { useSaleActions } from './detail/use-sale-actions';
import { OrderReportFrame } from './frame/OrderReportFrame';
import { useOrderReport } from './frame/use-order-report';
import { ORDER_RETURNS_VIEW } from './frame/views';
import { byDay } from './list/by-day';
import { OrderRow } from './list/OrderRow';
import { DayHeader, ReportList, Ruled } from './list/ReportList';

const EXPORTED: HistoryColumnKey[] = [
  'orderId',
  'date',
  'status',
  'source',
  'payment',
  'customer',
  'institution',
  'salesperson',
  'delivery',
  'items',
  'total',
];

/**
 * The linked sale gets a key apart from its id, because the same sale may also stand in its day
 * further down. With the id for both, the two rows would be marked as open together.
 */
const FOCUS_KEY = 'focus';

/** Other screens open it on one sale, of whatever day, which then stands open above the list. */
export function OrderHistoryScreen() {
  const { saleId } = useLocalSearchParams<{ saleId?: string | string[] }>();
  // The parameter may be one string, several or none: 'a' and ['a', 'b'] both give 'a' here, and
  // undefined is left for wordOf to turn into the string the prop demands.
  const focusSaleId = wordOf([saleId].flat()[0]);
  // The key makes React mount afresh for another linked sale, so the search text and open row held
  // in hooks below don't carry over from the last one.
  return <OrderHistory key={focusSaleId} focusSaleId={focusSaleId} />;
}

function OrderHistory({ focusSaleId }: { focusSaleId: string }) {
  const report = useOrderReport(ORDER_RETURNS_VIEW, focusSaleId);
  const { gate, timezone, rows } = report;
  useScan(report.setSearch);
  const { actionsOf, dialog } = useSaleActions(report);
  const isSplit = useMasterDetailSplit(PATTERN_B.splitMinWidth);
  const focused = report.snapshot.data?.focused;
  // Gives undefined for null and for a key whose sale is no longer among the rows. The detail and
  // the selection both follow from that.
  const saleOf = (key: string | null) => (key === FOCUS_KEY ? focused : rows.find((row) => row.id === key));
  const openRow = useOpenRow({
    // The linked sale stands on top. Until it is there, no other opens in its place.
    first: focusSaleId && !report.searched ? focused && FOCUS_KEY : rows[0]?.id,
    isSplit,
    // Asked through saleOf and not of the rows alone, since the linked sale may be of a day that
    // the rows don't cover.
    isThere: (key) => saleOf(key) !== undefined,
    search: { text: report.searched, finds: (key) => rows.some((row) => row.id === key) },
    start: focusSaleId ? FOCUS_KEY : null,
  });
  const open = saleOf(openRow.id);
  const detail = open && <SaleDetail inline={!isSplit} report={report} row={open} actions={actionsOf(open)} />;

  // A channel that doesn't start with this prefix counts as in-store, so the two figures add up to
  // Orders: of 10 rows with 3 such channels, 3 are online and 7 in-store.
  const online = rows.filter((row) => row.saleChannel.startsWith('marketplace')).length;
  const stats = [
    crmCountStatItem('orders', 'Orders', rows.length),
    {
      ...crmMoneyStatItem('value', 'Value', sumCents(rows, standingCentsOf), gate.currencyCode),
      emphasize: true,
      flex: 2.25,
    },
    { ...crmCountStatItem('in_store', 'In-store', rows.length - online), flex: 1.3 },
    crmCountStatItem('online', 'Online', online),
  ];
  // The key comes in separately from the row because the linked sale is drawn under its own key. A
  // second press closes the row only when the detail is inline; in the split layout it opens the
  // same key again.
  const renderRow = (row: OrderReportRow, key: string) => (
    <Ruled>
      <OrderRow
        row={row}
        subtitle={orderReturnsListSubtitle(
          row.institutionName,
          formatStoreDate(row.orderDate, timezone),
          formatReportMethodLabel(row.paymentMethod),
        )}
        status={orderReturnsTrailingMeta(row)}
        currencyCode={gate.currencyCode}
        selected={key === openRow.id}
        onPress={() => (key === openRow.id && !isSplit ? openRow.close() : openRow.open(key))}
      />
      {key === openRow.id && !isSplit ? detail : null}
    </Ruled>
  );
  // With large text the figures fill a phone: above the list they would leave it no room.
  const isTall = useUiDensity().stackTitleAndPrice && !isSplit;
  const figures = <CrmStatStrip items={stats} />;
  // The linked sale goes in ahead of the day groups, so standing there adds nothing to a day's sum
  // or count.
  const list = (
    <ReportList
      bare
      report={report}
      head={isTall ? figures : null}
      first={focused && renderRow(focused, FOCUS_KEY)}
      entries={byDay(rows, timezone)}
      keyOf={(entry) => entry.key}
      render={(entry) =>
        entry.type === 'header' ? (
          <DayHeader title={entry.title} sum={gate.money(entry.sumCents)} count={entry.count} noun="ticket" />
        ) : (
          renderRow(entry.item, entry.item.id)
        )
      }
    />
  );
  return (
    <>
      <OrderReportFrame
        report={report}
        csv={{
          rowCount: rows.length,
          // The file is made from the rows alone. A linked sale outside them is on screen but not
          // in the file or its row count.
          build: () => buildHistoryCsv(rows, EXPORTED, false, timezone),
          counts: cancelledNote(rows, EXPORTED, gate.money),
        }}
      >
        {focusSaleId && !focused ? (
          <Banner tone="warning">That sale isn't among the sales you can see on this device.</Banner>
        ) : null}
        {isTall ? null : figures}
        <MasterDetailShell
          {...PATTERN_B}
          framed
          master={list}
          hasSelection={Boolean(open)}
          detail={<DetailCard key={open?.id}>{detail}</DetailCard>}
          emptyDetail={<EmptyState icon="reader-outline" title="Choose a sale to see its items and receipt" />}
        />
      </OrderReportFrame>
      {dialog}
    </>
  );
}
