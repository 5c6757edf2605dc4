import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { useServerData } from '@/components/data';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { ReportFrame, useReportExport } from '@/components/report/frame';
import { useLeaveWhenRefused, useTillReportGate } from '@/components/report/use-till-report-gate';
import { addCalendarDay } from '@/lib/dates/calendar-date';
import { formatStoreDate, parseStoreInstant } from '@/lib/dates/store-instant';
import { businessDateInTimezone } from '@/lib/dates/store-timezone';
import { buildCsv } from '@/lib/documents/csv';
import { joinFacts } from '@/lib/orders/report/wording';
import { REPORT_HUB_HREF } from '@/lib/reports/hub';
import { sumCents } from '@/lib/sales/cents';
import { formatCount } from '@/lib/text/count';
import { type AgreedPriceLine, getAgreedPricesReport } from '@/services/reports/sale-controls';
import { useThemeColor } from '@/theme/theme-store';
import { figureColumn, reportPageHtml, type TextColumn, wordsColumn } from '../text-columns';

const TITLE = 'Agreed prices';
const COUNTS = 'Counts the sales that have reached the server.';
const PERIODS = [
  { id: '7d', label: '7 days' },
  { id: '30d', label: '30 days' },
];
const CSV_FIELDS = [
  'created_at',
  'product_name',
  'quantity',
  'prior_unit_price_cents',
  'agreed_unit_price_cents',
  'given_away_cents',
  'below_cost',
  'customer_name',
  'cashier_name',
  'approver_name',
] as const;

const quantityOf = ({ quantity }: AgreedPriceLine) =>
  Number.isFinite(quantity) ? `${Number(quantity.toFixed(3))}` : '0';

async function loadLines(storeId: string, periodId: string, timezone: string) {
  const asOf = new Date();
  const to = businessDateInTimezone(asOf, timezone);
  const from = addCalendarDay(to, 1 - Number.parseInt(periodId, 10));
  return { asOf, from, to, lines: (await getAgreedPricesReport(storeId, { from, to })).lines ?? [] };
}

export function AgreedPricesReportScreen() {
  const gate = useTillReportGate('reports:view_staff');
  useLeaveWhenRefused(gate);
  const { storeId = '', storeName, money } = gate;
  const goBack = useSafeBackHandler(REPORT_HUB_HREF);
  const timezone = useStoreTimezone(storeId);
  const [periodId, setPeriodId] = useState('7d');
  const reading = useServerData(storeId && gate.canView ? `${storeId} ${periodId} ${timezone}` : null, () =>
    loadLines(storeId, periodId, timezone),
  );
  const { data } = reading;
  const rows = data?.lines ?? [];
  const dateOf = (line: AgreedPriceLine) =>
    parseStoreInstant(line.created_at) ? formatStoreDate(line.created_at, timezone) : '';
  const kpis = [
    { key: 'given', label: 'Given away', value: money(sumCents(rows, (line) => line.given_away_cents)) },
    { key: 'lines', label: 'Lines', value: formatCount(rows.length) },
    { key: 'below', label: 'Below cost', value: formatCount(rows.filter((line) => line.below_cost).length) },
  ];
  const columns: TextColumn<AgreedPriceLine>[] = [
    wordsColumn('product', 'Product', (line) => joinFacts(line.product_name, line.below_cost ? 'below cost' : ''), 2),
    figureColumn('prior', 'Usual', (line) => money(line.prior_unit_price_cents), 88),
    figureColumn('agreed', 'Agreed', (line) => money(line.agreed_unit_price_cents), 88),
    figureColumn('quantity', 'Qty', quantityOf, 48),
    figureColumn('given', 'Given away', (line) => money(line.given_away_cents), 96),
    figureColumn('date', 'Date', dateOf),
    wordsColumn('customer', 'Customer', (line) => line.customer_name ?? '', 1.4),
    wordsColumn('approver', 'Approved by', (line) => line.approver_name ?? ''),
  ];
  const exportMenu = useReportExport(
    gate,
    data
      ? {
          title: TITLE,
          fileName: `agreed_prices_${data.from}_${data.to}`,
          csv: () =>
            buildCsv(
              CSV_FIELDS,
              rows.map((line) => CSV_FIELDS.map((field) => String(line[field] ?? ''))),
            ),
          counts: COUNTS,
          html: () =>
            reportPageHtml({ title: TITLE, subtitle: `${storeName} · ${data.from} – ${data.to}`, kpis, columns, rows }),
          orientation: 'landscape',
          rowCount: rows.length,
        }
      : null,
  );
  if (!gate.canView) return null;
  return (
    <ReportFrame
      {...{ reading, kpis, columns, rows, exportMenu, timezone }}
      title={TITLE}
      subtitle={storeName}
      onBack={goBack}
      dateChips
      datePresets={PERIODS}
      dateRangeId={periodId}
      onDateRangeSelect={setPeriodId}
      asOf={data?.asOf}
      refreshing={reading.isRefreshing}
      onRefresh={reading.retry}
      tableTitle="Lines"
      tablePageSize={20}
      keyExtractor={(line) => line.id}
      renderMobileRow={(line) => <LineCard line={line} date={dateOf(line)} money={money} />}
      emptyTitle="No rows in this range."
      footerText={COUNTS}
    />
  );
}

function LineCard({ line, date, money }: { line: AgreedPriceLine; date: string; money(cents: number): string }) {
  const colors = useThemeColor();
  const quiet = { color: colors.neutral };
  return (
    <View style={styles.card}>
      <AppText weight="semiBold" style={{ color: colors.neutralStrong }}>
        {line.product_name}
      </AppText>
      <AppText variant="sm" style={quiet}>
        <AppText variant="sm" style={styles.struck}>
          {money(line.prior_unit_price_cents)}
        </AppText>
        {` ${joinFacts(money(line.agreed_unit_price_cents), `Qty ${quantityOf(line)}`, line.below_cost ? 'below cost' : '')}`}
      </AppText>
      <AppText variant="sm" style={quiet}>
        {joinFacts(line.customer_name, date, `${money(line.given_away_cents)} given away`)}
      </AppText>
    </View>
  );
}

const styles = StyleSheet.create({
  card: { gap: 2, padding: 12 },
  struck: { textDecorationLine: 'line-through' },
});
