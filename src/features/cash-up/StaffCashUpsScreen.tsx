/*
 * Shows a manager's view of the outlet's cash: who still holds uncounted cash, three totals, and
 * the recent counts as a table or, on a phone, as rows. MayOpenReport supplies the gate,
 * useCashUps reads the summary with it, and the lead card, the totals and the rows are all taken
 * from that one summary. Until it is ready, they are left undefined and the frame has only the
 * reading to go by.
 */
import { StyleSheet, View } from 'react-native';
import type { KpiItem } from '@/components/charts';
import { Card } from '@/components/kit';
import { LinkRow } from '@/components/kit/LinkRow';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { ReportFrame, type ReportFrameColumn } from '@/components/report/frame';
import { MayOpenReport } from '@/components/report/MayOpenReport';
import type { TillReportGate } from '@/components/report/use-till-report-gate';
import type { CashUpRow, CashUpSummary } from '@/lib/cash-up/summary';
import { formatStoreDateTime } from '@/lib/dates/store-instant';
import { sumCents } from '@/lib/sales/cents';
import { CountRow, serverDisagrees } from './CountRow';
import { sellerOf } from './documents';
import { useCashUps } from './use-cash-ups';
import { Variance } from './Variance';

const TITLE = 'Staff cash-ups';

type Money = TillReportGate['money'];

/** Who still has cash to count, and how the counts came out. */
export function StaffCashUpsScreen() {
  // The gate exists only inside this render function, so the hooks that need it live in a
  // component of their own.
  return (
    <MayOpenReport title={TITLE} permission="reports:view_staff">
      {(gate) => <StaffCashUps gate={gate} />}
    </MayOpenReport>
  );
}

function StaffCashUps({ gate }: { gate: TillReportGate }) {
  const { money } = gate;
  // The null asks for the counts of all sellers instead of one.
  const { reading, summary, timezone, exportMenu } = useCashUps(gate, null, TITLE);
  const when = (time: string) => formatStoreDateTime(time, timezone);
  // Shows the device's figure and adds the server's only where the two differ: 2100 against 4200
  // gives the first amount with the second in brackets. A null from the server adds nothing. The
  // exported documents work out their expected cash in another way, from the count and its
  // variance.
  const expected = (row: CashUpRow) =>
    money(row.cash_expected_cents) +
    (serverDisagrees(row) ? ` (server: ${money(row.server_expected_cents ?? 0)})` : '');
  const columns: ReportFrameColumn<CashUpRow>[] = [
    { key: 'staff', label: 'Staff', render: sellerOf },
    { key: 'submitted', label: 'Submitted', render: (row) => when(row.period_end) },
    { key: 'expected', label: 'Expected', align: 'right', flex: 1.4, render: expected },
    { key: 'counted', label: 'Counted', align: 'right', render: (row) => money(row.cash_counted_cents) },
    {
      key: 'variance',
      label: 'Variance',
      align: 'right',
      render: (row) => <Variance cents={row.cash_variance_cents} />,
    },
  ];
  // Before the summary arrives these are empty lists, which would read as no cash waiting. The
  // card is therefore passed on as `summary && uncounted`, so that line can't show while nothing
  // is known yet.
  const { notCashedUp = [], heldByOthers = [], olderCash = [] } = summary ?? {};
  // Empty groups are dropped here, so a heading never stands over nothing, and the all-clear line
  // appears only when all three are empty.
  const groups = [
    { title: 'Still to cash up', sellers: notCashedUp, word: 'Since' },
    { title: 'Held by people without End shift', sellers: heldByOthers, word: 'Since' },
    { title: 'Older cash that was never counted', sellers: olderCash, word: 'From before' },
  ].filter(({ sellers }) => sellers.length > 0);
  const uncounted = (
    <Card style={styles.uncounted}>
      {groups.map(({ title, sellers, word }) => (
        <View key={title}>
          <SectionHeading inCard>{title}</SectionHeading>
          <View style={styles.sellers}>
            {sellers.map(({ sellerUserId, sellerName, since, cashExpectedCents }) => (
              <LinkRow
                key={sellerUserId}
                icon="person-outline"
                label={sellerName ?? sellerUserId}
                hint={`${word} ${when(since)}`}
                figure={money(cashExpectedCents)}
              />
            ))}
          </View>
        </View>
      ))}
      {groups.length === 0 ? (
        <LinkRow icon="checkmark-circle-outline" label="No cash is waiting to be counted." />
      ) : null}
    </Card>
  );
  // The freshness label compares with false on purpose: while there is no summary the value is
  // undefined, and nothing should be said about where the figures come from.
  return (
    <ReportFrame
      title={TITLE}
      subtitle={gate.storeName}
      onBack={useSafeBackHandler()}
      {...{ reading, exportMenu, timezone, columns }}
      freshnessLabel={summary?.isFromDevice === false ? 'From the server' : undefined}
      onRefresh={reading.retry}
      lead={summary && uncounted}
      kpis={summary && kpisOf(summary, money)}
      tableTitle="Recent cash ups"
      rows={summary?.rows}
      keyExtractor={(row) => row.id}
      renderMobileRow={(row) => (
        <View style={styles.count}>
          <CountRow row={row} title={sellerOf(row)} when={when(row.period_end)} />
        </View>
      )}
      emptyTitle="No cash ups yet."
    />
  );
}

function kpisOf({ cashExpectedCents, rows }: CashUpSummary, money: Money): KpiItem[] {
  // Adds up one side of the variances, so that one person's surplus can't hide another's shortage.
  // With variances of -2100 and 500, sign -1 gives 2100 + 0 for short, and sign 1 gives 0 + 500
  // for over.
  const off = (sign: number) => money(sumCents(rows, (row) => Math.max(0, sign * row.cash_variance_cents)));
  return [
    { key: 'expected', label: 'Expected cash', meta: 'Not counted yet', value: money(cashExpectedCents) },
    { key: 'short', label: 'Short', meta: 'In the counts below', value: off(-1) },
    { key: 'over', label: 'Over', meta: 'In the counts below', value: off(1) },
  ];
}

const styles = StyleSheet.create({
  count: { flexGrow: 1, padding: 12 },
  sellers: { gap: 4, marginTop: 8 },
  uncounted: { gap: 16 },
});
