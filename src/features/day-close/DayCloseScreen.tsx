/*
 * Shows one outlet's day close for a chosen period, behind the permission to view sales.
 * MayOpenReport hands its gate to the inner report, which turns the chosen chip into a period,
 * loads the figures and restates the totals in the outlet's currency. That one adjusted result
 * feeds the sheets, the print and export outputs and the subtitle, so all of them speak of the
 * same figures. The period chips and the frame are there from the start, while the sheets wait for
 * data.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useLongReading } from '@/components/data/use-long-reading';
import { PeriodChips } from '@/components/dates/PeriodChips';
import { useBusinessToday } from '@/components/dates/use-business-today';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { TillFiscalOutletBanner } from '@/components/receipts/TillFiscalOutletBanner';
import { ReportFrame } from '@/components/report/frame';
import { MayOpenReport } from '@/components/report/MayOpenReport';
import type { TillReportGate } from '@/components/report/use-till-report-gate';
import { useUnsentCount } from '@/components/report/use-unsent-count';
import { formatCalendarYmd } from '@/lib/dates/calendar-date';
import { businessDatesForPreset } from '@/lib/reports/business-range';
import { periodOf } from '@/lib/reports/date-range-id';
import { dayCloseDateLabel } from '@/lib/reports/day-close/print';
import { inMoneyThereIs } from '@/lib/reports/day-close/totals';
import { loadDayClose } from '@/services/reports/day-close';
import { MONEY_IN_TABLES } from '@/services/reports/money-in';
import { DayCloseSheets } from './DayCloseSheets';
import { DAY_CLOSE_TITLE, useDayCloseOutputs } from './use-day-close-outputs';

const PRESETS = ['today', 'yesterday', 'thisWeek', 'thisMonth', 'lastMonth'];

/** The outlet's day in figures, and the cash that should be there at its end. */
export function DayCloseScreen() {
  return (
    <MayOpenReport title={DAY_CLOSE_TITLE} permission="reports:view_sales">
      {(gate) => <DayCloseReport gate={gate} />}
    </MayOpenReport>
  );
}

function DayCloseReport({ gate }: { gate: TillReportGate }) {
  const { storeId = '', money, average, currencyCode } = gate;
  const timezone = useStoreTimezone(storeId);
  const today = useBusinessToday(timezone);
  const [rangeId, setRangeId] = useState('today');
  // The key holds the outlet, the period and the business day. "today" is the same chip after
  // midnight, but the key differs, so yesterday's figures aren't taken for the new day's.
  const reading = useLongReading(`${storeId} ${rangeId} ${today}`, { tables: MONEY_IN_TABLES, calmMs: 80 }, (pace) =>
    loadDayClose(storeId, periodOf(rangeId), pace),
  );
  // Only the totals are replaced; the drawer and the held cents stay as loaded. Before there is
  // data, day is empty, and the sheets and outputs check for that.
  const day = reading.data && { ...reading.data, totals: inMoneyThereIs(reading.data.totals, currencyCode) };
  const { actions, exportMenu } = useDayCloseOutputs(gate, day);
  // Once loaded, the subtitle takes the dates the figures were counted for. Until then it works
  // them out from the preset and the outlet's timezone, so it isn't blank while loading.
  const dates = day?.totals.businessDates ?? businessDatesForPreset({ ...periodOf(rangeId), timezone });
  return (
    <ReportFrame
      title={DAY_CLOSE_TITLE}
      subtitle={`${gate.storeName} · ${dayCloseDateLabel(dates.map(formatCalendarYmd))}`}
      onBack={useSafeBackHandler()}
      headerExtension={
        <View style={styles.toEdges}>
          <PeriodChips presets={PRESETS} rangeId={rangeId} onSelect={setRangeId} timezone={timezone} />
        </View>
      }
      {...{ actions, exportMenu, reading, timezone }}
      pendingSyncCount={useUnsentCount(storeId)}
      syncMessage={day?.olderSales}
      lead={<TillFiscalOutletBanner />}
    >
      {day ? <DayCloseSheets {...{ day, money, average }} /> : null}
    </ReportFrame>
  );
}

/**
 * Takes back 16 on each side, so the chips reach past the inset of the header around them.
 */
const styles = StyleSheet.create({ toEdges: { marginHorizontal: -16 } });
