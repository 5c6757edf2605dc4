/*
 * Turns a loaded day close into what the report's header offers: a print button and a menu with
 * files, an A4 print and a receipt print. The HTML, CSV and receipt are all built from one figures
 * object, and only when an entry is used. The hook can run before there are figures; it then
 * returns no actions and no menu.
 */
import { documentPrintMenuItem, useDocumentPrint } from '@/components/documents';
import { useReportExport } from '@/components/report/frame';
import type { PageHeaderAction, PageHeaderExportMenu } from '@/components/report/page-header-actions';
import type { TillReportGate } from '@/components/report/use-till-report-gate';
import { buildDayCloseCsv } from '@/lib/reports/day-close/csv';
import { buildDayCloseHtml, dayCloseCounts } from '@/lib/reports/day-close/print';
import type { DayClose } from '@/services/reports/day-close';

export const DAY_CLOSE_TITLE = 'Day close';

/** The print button and the export menu; neither is there before the figures are. */
export function useDayCloseOutputs(
  gate: TillReportGate,
  day: DayClose | undefined,
): { actions: PageHeaderAction[]; exportMenu?: PageHeaderExportMenu } {
  const { storeName, generatedBy, money, average } = gate;
  // The day joined with the outlet's name and formatters. Two drawer amounts are also lifted to
  // the top level, where the builders of the printed and saved forms read them.
  const figures = day && {
    ...day,
    storeName,
    generatedBy,
    money,
    average,
    cashExpectedCents: day.drawer.expectedCents,
    broughtCents: day.drawer.broughtCents,
  };
  const html = () => (figures ? buildDayCloseHtml({ ...figures, title: DAY_CLOSE_TITLE }) : '');
  const printReceipt = figures && (() => loadPrinting().then((printing) => printing.printDayCloseReceipt(figures)));
  const printer = useDocumentPrint('day_close', { title: DAY_CLOSE_TITLE, buildA4: html, printReceipt });
  const dates = day?.totals.businessDates ?? [];
  // The set merges equal ends: a month gives day_close_first_last, and a single day gives
  // day_close_first.
  const fileName = ['day_close', ...new Set([dates[0], dates.at(-1)])].join('_');
  const menu = useReportExport(
    gate,
    figures
      ? {
          title: DAY_CLOSE_TITLE,
          fileName,
          html,
          csv: () => buildDayCloseCsv(figures),
          missing: day?.olderSales,
          counts: dayCloseCounts(figures),
        }
      : null,
  );
  if (!menu) return { actions: [] };
  // Whoever may see a day close may print it. The menu's own entry asks for the right to export.
  const onA4 = documentPrintMenuItem({ title: DAY_CLOSE_TITLE, html });
  // The menu's own A4 entry is taken out by its key and the ungated one put in its place. Without
  // this filter there would be two A4 entries, one of them refusing people who may not export.
  const files = menu.items.filter(({ key }) => key !== onA4.key);
  const onReceipt = {
    key: 'print-receipt',
    label: 'Print (receipt)',
    icon: 'receipt-outline',
    onPress: () => void printer.print('receipt'),
  } as const;
  return {
    actions: [
      {
        key: 'print',
        label: 'Print',
        icon: 'print-outline',
        primary: true,
        loading: printer.busy,
        // Names no paper, unlike the receipt entry above, so the choice is left to
        // useDocumentPrint.
        onPress: () => void printer.print(),
      },
    ],
    exportMenu: { ...menu, items: [...files, onA4, onReceipt] },
  };
}

/**
 * Imported on demand, so the receipt printing code isn't loaded just by opening the report.
 */
const loadPrinting = () => import('@/services/printing/receipts/day-close');
