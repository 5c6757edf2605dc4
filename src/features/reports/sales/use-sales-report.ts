/*
 * Ties a sales report to the current store, the chosen period and the user's permission, and
 * returns what the screen and SalesReportFrame share.
 */
import { useState } from 'react';
import { useLocalData } from '@/components/data';
import { useBusinessToday } from '@/components/dates/use-business-today';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { useLeaveWhenRefused, useTillReportGate } from '@/components/report/use-till-report-gate';
import { loadSalesReport, SALES_REPORT_TABLES, type SalesReportDays } from '@/services/reports/sales';

interface SalesReportSpec<Figures> {
  id: string;
  title: string;
  permission: string;
  preset?: string;
  /** What else the figures depend on. */
  variant?: string;
  load(days: SalesReportDays): Promise<Figures>;
}

/** The period of a report of the whole outlet's sales, and its figures for whoever may see them. */
export function useSalesReport<Figures>({
  id,
  title,
  permission,
  preset = 'today',
  variant,
  load,
}: SalesReportSpec<Figures>) {
  const gate = useTillReportGate(permission);
  useLeaveWhenRefused(gate);
  // The preset is just the starting period; changing it later doesn't move a selection already
  // held in state.
  const [rangeId, setRangeId] = useState(preset);
  const { storeId = '' } = gate;
  const today = useBusinessToday(useStoreTimezone(storeId));
  // Null without a store or the permission. The key must hold whatever changes the figures: today
  // is in it so that a relative period is read again when the business day turns, and variant
  // stands for what load uses besides the days.
  const key = storeId && gate.canView ? [id, storeId, rangeId, today, variant].join(' ') : null;
  const reading = useLocalData(key, SALES_REPORT_TABLES, () => loadSalesReport(storeId, rangeId, load));
  const loaded = reading.data;
  return { id, title, gate, preset, rangeId, setRangeId, reading, days: loaded?.days, figures: loaded?.figures };
}

export type SalesReport = ReturnType<typeof useSalesReport<unknown>>;
