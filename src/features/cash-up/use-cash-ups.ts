/*
 * Reads the cash-ups of a store and prepares their export from the same data, so that screen and
 * document can't show different summaries. The reading comes first; once it is ready its summary
 * goes both to the caller and into the document.
 */
import { useLongReading } from '@/components/data/use-long-reading';
import { useBusinessToday } from '@/components/dates/use-business-today';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { useReportExport } from '@/components/report/frame/use-report-export';
import type { TillReportGate } from '@/components/report/use-till-report-gate';
import { CASH_UP_TABLES, loadCashUpSummary } from '@/services/reports/cash-up/summary';
import { buildCashUpCsv, buildCashUpHtml } from './documents';

/** The cash-ups of one seller, or with null of all, and the menu that exports them. */
export function useCashUps(gate: TillReportGate, sellerId: string | null, title: string) {
  const { storeId = '', storeName: subtitle, currencyCode } = gate;
  const timezone = useStoreTimezone(storeId);
  const today = useBusinessToday(timezone);
  // Store, seller and business day are all part of the key, so a change of any of them, midnight
  // in the store's timezone included, counts as another reading.
  const reading = useLongReading(
    `cash-ups:${storeId}:${sellerId}:${today}`,
    { tables: CASH_UP_TABLES, calmMs: 80 },
    () => loadCashUpSummary(storeId, sellerId),
  );
  const summary = reading.status === 'ready' ? reading.data : undefined;
  // Stays undefined while the reading isn't ready, and the menu is then given null instead of a
  // document.
  const document = summary && { title, subtitle, summary, timezone, currencyCode };
  // Anybody may take their own counts with them.
  const exportMenu = useReportExport(
    { ...gate, canExport: gate.canExport || sellerId !== null },
    document
      ? {
          title,
          fileName: `cash_ups_${today}`,
          // Each format is built only when it is asked for.
          csv: () => buildCashUpCsv(document),
          html: () => buildCashUpHtml(document),
        }
      : null,
  );
  return { reading, summary, timezone, exportMenu };
}
