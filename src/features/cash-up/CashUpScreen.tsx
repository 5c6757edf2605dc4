/*
 * Opens the end-of-shift page that suits the person. The gate tells who they are and what they may
 * see: a seller with a drawer gets the count form beside their latest counts, somebody without one
 * but with the right to see staff gets the staff's counts, and the rest get a short notice. For
 * the seller one reading feeds both columns, so the form and the list work from the same summary.
 */
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { useEndShiftVisible } from '@/components/cash-up/use-end-shift';
import { Loaded } from '@/components/data';
import { Card, EmptyState } from '@/components/kit';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { ReportScreenLayout } from '@/components/report';
import { type TillReportGate, useTillReportGate } from '@/components/report/use-till-report-gate';
import type { CashUpRow } from '@/lib/cash-up/summary';
import { formatStoreDateTime } from '@/lib/dates/store-instant';
import { useThemeColor } from '@/theme/theme-store';
import { CountForm } from './CountForm';
import { CountRow } from './CountRow';
import { StaffCashUpsScreen } from './StaffCashUpsScreen';
import { useCashUps } from './use-cash-ups';

const TITLE = 'End shift';
/**
 * Caps the list beside the form only; the summary handed to the form still has its rows in full.
 */
const SHOWN_COUNTS = 7;

/** A seller counts their drawer. Somebody who has none sees their staff's counts, if they may. */
export function CashUpScreen() {
  // The permission decides about the staff's counts. Whether the person counts a drawer themselves
  // is worked out from the same gate just below.
  const gate = useTillReportGate('reports:view_staff');
  const endsShift = useEndShiftVisible(gate);
  // Called ahead of the returns, since a hook has to run on every render, whichever page is
  // chosen.
  const goBack = useSafeBackHandler();
  // Counting one's own drawer comes before seeing the staff's, so somebody who could do both lands
  // here. The key starts the form anew for another seller, which keeps one person's typed count
  // away from the next.
  if (endsShift && gate.userId) return <OwnCashUp key={gate.userId} gate={gate} sellerId={gate.userId} />;
  if (gate.canView) return <StaffCashUpsScreen />;
  // Also reached while the gate is still loading, which the layout is told.
  return (
    <ReportScreenLayout title={TITLE} onBack={goBack} loading={gate.loading}>
      <EmptyState icon="calculator-outline" title="You have no drawer to count at this outlet." />
    </ReportScreenLayout>
  );
}

function OwnCashUp({ gate, sellerId }: { gate: TillReportGate; sellerId: string }) {
  const { reading, timezone, exportMenu } = useCashUps(gate, sellerId, TITLE);
  const paddingBottom = useTabBarSafePadding(16);
  return (
    <ReportScreenLayout
      title={TITLE}
      subtitle="Count the cash in your drawer"
      onBack={useSafeBackHandler()}
      exportMenu={exportMenu}
      bodyStyle={{ paddingBottom }}
    >
      <Loaded from={reading} what="your cash">
        {(summary) => (
          <View style={styles.columns}>
            <View style={styles.column}>
              <CountForm summary={summary} timezone={timezone} />
            </View>
            <View style={styles.column}>
              <RecentCounts rows={summary.rows.slice(0, SHOWN_COUNTS)} timezone={timezone} />
            </View>
          </View>
        )}
      </Loaded>
    </ReportScreenLayout>
  );
}

/**
 * Shows the rows in the order they come in, without sorting. Each is titled with the end of its
 * period in the outlet's timezone, not the device's.
 */
function RecentCounts({ rows, timezone }: { rows: readonly CashUpRow[]; timezone: string }) {
  const colors = useThemeColor();
  return (
    <Card style={styles.card}>
      <SectionHeading inCard>Recent cash ups</SectionHeading>
      {rows.length === 0 ? <AppText style={{ color: colors.neutral }}>No cash ups yet.</AppText> : null}
      {rows.map((row) => (
        <View key={row.id} style={[styles.count, { borderColor: colors.surfaceBorder }]}>
          <CountRow row={row} title={formatStoreDateTime(row.period_end, timezone)} />
        </View>
      ))}
    </Card>
  );
}

/**
 * Two columns need 340 + 12 + 340 = 692 to stand side by side. Below that the list wraps under the
 * form, and each column may shrink further because its minimum width is 0.
 */
const styles = StyleSheet.create({
  columns: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'flex-start', gap: 12, maxWidth: 1080 },
  column: { flexGrow: 1, flexShrink: 1, flexBasis: 340, minWidth: 0 },
  card: { gap: 12 },
  count: { paddingTop: 12, borderTopWidth: 1 },
});
