/*
 * Lists the orders of the delivery view under a header for each day, with figures above and the
 * open order in a detail pane. Rows are sorted by due moment, grouped by day and flattened into
 * headers and orders; the same groups give the number of delivery days. useOpenRow holds the open
 * id, which is looked up in the loaded orders.
 */
import { CrmStatStrip } from '@/components/crm';
import { crmCountStatItem, crmMoneyStatItem } from '@/components/crm/stat-items';
import { EmptyState } from '@/components/kit';
import { DetailCard, MasterDetailShell, PATTERN_B, useMasterDetailSplit, useOpenRow } from '@/components/split';
import { formatStoreDate, storeInstantMillis } from '@/lib/dates/store-instant';
import { buildDeliveryCsv } from '@/lib/orders/report/csv';
import { type OrderReportRow, standingCentsOf } from '@/lib/orders/report/row';
import { deliveryDateOf, deliveryTrailingMeta, joinFacts } from '@/lib/orders/report/wording';
import { sumCents } from '@/lib/sales/cents';
import { groupBy } from '@/lib/values/group-by';
import { useUiDensity } from '@/theme/use-type-scale';
import { DeliveryDetailBody } from './detail/DeliveryDetailBody';
import { OrderReportFrame } from './frame/OrderReportFrame';
import { useOrderReport } from './frame/use-order-report';
import { DELIVERY_SCHEDULE_VIEW } from './frame/views';
import { OrderRow } from './list/OrderRow';
import { DayHeader, ReportList, Ruled } from './list/ReportList';

const NO_DAY = 'No date yet';

const dueAt = (row: OrderReportRow) => storeInstantMillis(deliveryDateOf(row)) || Number.MAX_SAFE_INTEGER;

/** What has to go out, the earliest day first. */
export function DeliveryScheduleScreen() {
  const report = useOrderReport(DELIVERY_SCHEDULE_VIEW);
  const { gate, timezone, rows } = report;

  const dayOf = (row: OrderReportRow) =>
    deliveryDateOf(row) ? formatStoreDate(deliveryDateOf(row), timezone) : NO_DAY;
  // Sorting must come before grouping, as the days appear in the order in which their first orders
  // are met. The copy leaves the report's own rows untouched.
  const days = groupBy(
    [...rows].sort((a, b) => dueAt(a) - dueAt(b)),
    dayOf,
  );
  // A day with two orders gives three entries. The 'orders' field is what tells a header from an
  // order below, so an order row must not have a field of that name.
  const entries = [...days].flatMap(([day, orders]) => [{ id: day, orders }, ...orders]);
  const isSplit = useMasterDetailSplit(PATTERN_B.splitMinWidth);
  // The first entry is a header whose id is a day, so the first real order is searched for
  // instead.
  const openRow = useOpenRow({
    first: entries.find((entry) => !('orders' in entry))?.id,
    isSplit,
    isThere: (id) => report.loaded.some((row) => row.id === id),
    search: { text: report.searched, finds: (id) => rows.some((row) => row.id === id) },
  });
  const selected = report.loaded.find((row) => row.id === openRow.id);
  const countOf = (...keys: string[]) => rows.filter((row) => keys.includes(row.displayStatusKey)).length;
  // Orders without a date form a group but not a delivery day: two dated days plus that group make
  // 3 - 1 = 2. Packed orders count as ready.
  const stats = [
    crmCountStatItem('orders', 'Orders', rows.length),
    {
      ...crmMoneyStatItem('value', 'Value', sumCents(rows, standingCentsOf), gate.currencyCode),
      emphasize: true,
      flex: 2.25,
    },
    crmCountStatItem('days', 'Delivery days', days.size - Number(days.has(NO_DAY))),
    {
      key: 'ready',
      label: 'Ready / Out',
      value: `${countOf('packed', 'ready_for_delivery')} / ${countOf('out_for_delivery')}`,
    },
  ];
  // With large text the figures fill a phone: above the list they would leave it no room.
  const isTall = useUiDensity().stackTitleAndPrice && !isSplit;
  const figures = <CrmStatStrip items={stats} />;
  // Day sums and the Value figure both add up standingCentsOf, so the headers' sums come to the
  // total.
  const list = (
    <ReportList
      bare
      report={report}
      head={isTall ? figures : null}
      entries={entries}
      keyOf={(entry) => entry.id}
      render={(entry) =>
        'orders' in entry ? (
          <DayHeader
            title={entry.id}
            sum={gate.money(sumCents(entry.orders, standingCentsOf))}
            count={entry.orders.length}
            noun="order"
          />
        ) : (
          <Ruled>
            <OrderRow
              row={entry}
              subtitle={joinFacts(entry.institutionName, dayOf(entry), `${entry.quantityTotal} qty`)}
              status={deliveryTrailingMeta(entry)}
              currencyCode={gate.currencyCode}
              selected={entry.id === openRow.id}
              onPress={() => openRow.open(entry.id)}
            />
          </Ruled>
        )
      }
    />
  );
  // The key on DetailCard mounts a fresh card for each order, so nothing typed or opened for one
  // carries over to the next. The CSV gets the report's rows in their own order, not the sorted
  // copy.
  return (
    <OrderReportFrame report={report} csv={{ rowCount: rows.length, build: () => buildDeliveryCsv(rows, timezone) }}>
      {isTall ? null : figures}
      <MasterDetailShell
        {...PATTERN_B}
        framed
        master={list}
        hasSelection={Boolean(selected)}
        detail={
          selected && (
            <DetailCard key={selected.id}>
              <DeliveryDetailBody report={report} row={selected} />
            </DetailCard>
          )
        }
        emptyDetail={<EmptyState icon="reader-outline" title="Choose an order to confirm its day and its fee" />}
        page={{ title: 'Delivery', onClose: openRow.close }}
      />
    </OrderReportFrame>
  );
}
