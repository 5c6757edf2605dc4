/*
 * Reports what partner members bought and saved, as one screen in two kinds, sales and orders.
 * `KINDS` holds the wording of each kind and a `load` that fetches figures and lines and brings
 * the lines into one row shape. Dates and partner make up the filter, the filter is part of the
 * reading's key, and the result feeds the figures and the table. The figures come from the
 * server's report and aren't added up from the rows, which may be only a part.
 */
import { router } from 'expo-router';
import { useEffect, useEffectEvent, useState } from 'react';
import { useServerData } from '@/components/data';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { FilterSelect } from '@/components/kit/FilterSelect';
import { openAtOutlet } from '@/components/organisation/enter-outlet';
import { showToast } from '@/components/overlays/toast';
import { ReportFrame } from '@/components/report/frame';
import { useTillDatePreset } from '@/components/report/use-till-date-preset';
import { partnerErrorMessage, partnerSaleHistoryHref, sortPartnersForList } from '@/lib/customers/partners/record';
import { formatStoreDateTime } from '@/lib/dates/store-instant';
import { formatCurrency } from '@/lib/money';
import { formatCount } from '@/lib/text/count';
import {
  getPartnerOrdersLines,
  getPartnerOrdersReport,
  getPartnerSalesLines,
  getPartnerSalesReport,
  listPartners,
  type PartnerOrderLine,
  type PartnerReportFilter,
  type PartnerSaleLine,
} from '@/services/customers/partners';
import { usePartnersBack } from '../frame/PartnersPage';
import { useOpenScope } from '../frame/scope';

/**
 * One row of the table, the same for both kinds. Amounts are in cents, and `grossCents` is before
 * the savings: what the member paid is `grossCents - savingsCents`.
 */
interface ReportLine {
  id: string;
  ref: string;
  placedAt: string;
  customerName: string | null;
  partnerId: string;
  partnerName: string;
  status: string;
  grossCents: number;
  savingsCents: number;
}

/**
 * Takes over the fields that both kinds of line name alike. Id, reference and status differ, so
 * each `load` adds those itself.
 */
const sharedFields = (line: PartnerSaleLine | PartnerOrderLine) => ({
  placedAt: line.placed_at,
  customerName: line.customer_name,
  partnerId: line.partner_id,
  partnerName: line.partner_name,
  grossCents: line.gross_cents,
  savingsCents: line.savings_cents,
});

/** "out_for_delivery" is "Out for delivery". */
function readableOrderStatus(status: string | null | undefined): string {
  // `replaceAll`, as a plain `replace` with a text would change only the first underscore. A
  // status that is null, empty or blank becomes "Open".
  const words = status?.replaceAll('_', ' ').trim() || 'open';
  return words.charAt(0).toUpperCase() + words.slice(1);
}

const KINDS = {
  sales: {
    title: 'Partner sales',
    counts: 'Sales that members took along at the till, without voided ones. Returns aren’t taken off.',
    async load(storeId: string, filter: PartnerReportFilter) {
      // Both requests get the same filter, so figures and rows are about the same period and
      // partner. If one fails, the reading fails as a whole.
      const [report, { lines }] = await Promise.all([
        getPartnerSalesReport(storeId, filter),
        getPartnerSalesLines(storeId, filter),
      ]);
      // The fixed status only fills the common row shape; the table has a status column for orders
      // alone.
      const rows = lines.map(
        (line): ReportLine => ({
          id: line.sale_id,
          ref: line.receipt_number,
          status: 'Completed',
          ...sharedFields(line),
        }),
      );
      return { report, rows };
    },
  },
  orders: {
    title: 'Partner orders',
    counts:
      'Orders of members that are delivered later. Cancelled ones are listed, and not in the figures. Goods that never came are left out once they are refunded or weren’t paid for at the door, and a refund changes the month of its order. Returns aren’t taken off.',
    async load(storeId: string, filter: PartnerReportFilter) {
      const [report, { lines }] = await Promise.all([
        getPartnerOrdersReport(storeId, filter),
        getPartnerOrdersLines(storeId, filter),
      ]);
      // Cancelled orders are among these rows, so their sum can differ from the figures above the
      // table.
      const rows = lines.map(
        (line): ReportLine => ({
          id: line.order_id,
          ref: line.order_ref,
          status: readableOrderStatus(line.status),
          ...sharedFields(line),
        }),
      );
      return { report, rows };
    },
  },
} as const;

/**
 * The select's value for no particular partner. The filter sends null in its place.
 */
const ALL = 'all';

export const PartnerSalesScreen = () => <PartnerActivityReportScreen kind="sales" hrefOf={partnerSaleHistoryHref} />;

/**
 * The id is encoded to stay whole within the address. The time makes the address differ from one
 * press to the next, even for the same order.
 */
export const PartnerOrdersScreen = () => (
  <PartnerActivityReportScreen
    kind="orders"
    hrefOf={(id) => `/(tabs)/orders?openOrderId=${encodeURIComponent(id)}&openedAt=${Date.now()}`}
  />
);

interface PartnerActivityReportProps {
  kind: keyof typeof KINDS;
  /** Its page at the till of the outlet. */
  hrefOf(id: string): string;
}

/** What members bought, and what they saved by being members. */
function PartnerActivityReportScreen({ kind, hrefOf }: PartnerActivityReportProps) {
  const { title, counts, load } = KINDS[kind];
  const { storeId, storeName } = useOpenScope();
  const timezone = useStoreTimezone(storeId);
  const [rangeId, setRangeId] = useState('thisMonth');
  const [partnerId, setPartnerId] = useState(ALL);
  const { start, end, ready } = useTillDatePreset(timezone, rangeId);
  // All dates need no start or end: the filter then carries `allDates` and leaves `from` and `to`
  // out.
  const allDates = rangeId === 'all';
  const filter: PartnerReportFilter = {
    ...(allDates ? { allDates } : { from: start, to: end }),
    partnerId: partnerId === ALL ? null : partnerId,
  };
  // Null until the dates are ready, except for all dates, which needn't wait for them. The whole
  // filter is in the key, so another period or partner is another reading. For store "s1", all
  // dates and all partners, sales get `partner-sales:s1:{"allDates":true,"partnerId":null}`.
  const key = allDates || ready ? `partner-${kind}:${storeId}:${JSON.stringify(filter)}` : null;
  const reading = useServerData(key, async () => {
    // Inactive partners are included, so their sales and orders can still be picked out.
    const partners = sortPartnersForList(await listPartners(storeId, { includeInactive: true }));
    return { partners, ...(await load(storeId, filter)) };
  });
  // An effect event sees the current `title` without being a dependency of the effect below.
  const tell = useEffectEvent((error: Error) =>
    showToast(`⚠ ${partnerErrorMessage(error, `Could not load ${title.toLowerCase()}.`)}`),
  );
  // Depends on the error alone, so one failure gives one toast and not another with each render.
  useEffect(() => {
    if (reading.error) tell(reading.error);
  }, [reading.error]);

  // While another partner is read, the choice stays where it is.
  const [partners, setPartners] = useState(reading.data?.partners ?? []);
  // Sets state during the render. React then renders again at once, and the comparison is equal by
  // that time, which ends it.
  if (reading.data && reading.data.partners !== partners) setPartners(reading.data.partners);
  // Figures and rows are taken only from a reading that is ready. In any other state both are
  // undefined, even if some data is there.
  const loaded = reading.status === 'ready' ? reading.data : undefined;
  // The currency comes with the report, so this is meant for loaded figures and rows only.
  const money = (cents: number) => formatCurrency(cents, loaded?.report.currency_code);
  const options = [{ value: ALL, label: 'All' }, ...partners.map(({ id, name }) => ({ value: id, label: name }))];
  return (
    <ReportFrame
      title={title}
      subtitle={storeName ?? undefined}
      onBack={usePartnersBack()}
      columnPrefsId={`partner_${kind}`}
      standardDateFilter
      dateRangeId={rangeId}
      defaultDateRangeId="thisMonth"
      onDateRangeSelect={setRangeId}
      timezone={timezone}
      reading={reading}
      refreshing={reading.isRefreshing}
      onRefresh={reading.retry}
      lead={
        <FilterSelect
          label="Partner"
          value={partnerId}
          options={options}
          active={partnerId !== ALL}
          onChange={setPartnerId}
        />
      }
      kpis={
        loaded && [
          {
            key: 'paid',
            label: 'Members bought',
            value: money(loaded.report.gross_cents - loaded.report.savings_cents),
          },
          { key: 'saved', label: 'They saved', value: money(loaded.report.savings_cents) },
          { key: 'count', label: kind === 'sales' ? 'Sales' : 'Orders', value: formatCount(loaded.report.count) },
          { key: 'customers', label: 'Members', value: formatCount(loaded.report.customer_count), meta: 'Who bought' },
        ]
      }
      tableTitle={kind === 'sales' ? 'Sales' : 'Orders'}
      columns={[
        { key: 'customer', label: 'Customer', flex: 1.4, render: (row) => row.customerName ?? 'Unnamed customer' },
        {
          key: 'paid',
          label: 'Total',
          width: 104,
          align: 'right',
          // The same sum as in "Members bought": 1000 gross cents with 150 saved show as 850
          // cents.
          render: (row) => money(row.grossCents - row.savingsCents),
        },
        ...(kind === 'orders'
          ? [{ key: 'status', label: 'Status', flex: 1, render: (row: ReportLine) => row.status }]
          : []),
        { key: 'saved', label: 'Saved', width: 104, align: 'right', render: (row) => money(row.savingsCents) },
        { key: 'partner', label: 'Partner', flex: 1.4, render: (row) => row.partnerName },
        { key: 'ref', label: kind === 'sales' ? 'Receipt' : 'Order', width: 96, render: (row) => row.ref },
        { key: 'when', label: 'When', flex: 1.2, render: (row) => formatStoreDateTime(row.placedAt, timezone) },
      ]}
      rows={loaded?.rows}
      keyExtractor={(row) => row.id}
      onRowPress={({ id }) => void openAtOutlet({ id: storeId, name: storeName ?? '' }, hrefOf(id), router)}
      emptyTitle={kind === 'sales' ? 'No partner sales in this period' : 'No partner orders in this period'}
      emptyHint="Try another period."
      footerText={
        loaded?.report.is_partial ? `${counts} The list shows the newest 500; the figures count all.` : counts
      }
    />
  );
}
