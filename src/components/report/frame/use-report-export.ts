import { useState } from 'react';
import { buildReportExportMenuItems, printDocumentA4 } from '@/components/documents';
import { showSuccessToast, showWarningToast } from '@/components/overlays/toast';
import type { PageOrientation } from '@/lib/documents/kinds';
import { reportExportService } from '@/services/documents/report-export-service';
import type { PageHeaderExportMenu } from '../page-header-actions';
import type { TillReportGate } from '../use-till-report-gate';

export interface ReportFiles {
  title: string;
  /** Without an ending. */
  fileName: string;
  csv?: () => string;
  /** What the report's page says of rows that it lacks. */
  missing?: string | null;
  /** What it says under its table. */
  counts?: string;
  /** In place of `csv`, where the server writes the file. */
  saveCsv?: () => Promise<unknown>;
  /** A whole A4 page. */
  html?: () => string;
  orientation?: PageOrientation;
  rowCount?: number;
  words?: { saved: string; failed: string };
  /** Without them a PDF is saved in silence. */
  pdfWords?: { saved: string; failed: string };
}

const WORDS = { saved: 'Report exported', failed: 'Could not export this report.' };

/** A report's export menu, behind the right to export. There is none while `files` is null: nothing is loaded yet. */
export function useReportExport(
  gate: Pick<TillReportGate, 'canExport' | 'denyExport'>,
  files: ReportFiles | null,
): PageHeaderExportMenu | undefined {
  const [isLoading, setIsLoading] = useState(false);
  if (!files) return undefined;
  const {
    title,
    fileName,
    csv,
    missing,
    counts,
    saveCsv,
    html,
    orientation,
    rowCount,
    words = WORDS,
    pdfWords,
  } = files;
  const guarded =
    (work: () => Promise<unknown>, failed = words.failed) =>
    async () => {
      if (!gate.canExport) return gate.denyExport();
      setIsLoading(true);
      await work().catch((error: unknown) => {
        console.warn('[report] export failed', error);
        showWarningToast(failed);
      });
      setIsLoading(false);
    };
  const items = buildReportExportMenuItems({
    onExportCsv:
      (csv || saveCsv) &&
      guarded(async () => {
        if (csv) await reportExportService.exportCsv({ fileName, content: csv(), missing, counts });
        else await saveCsv?.();
        showSuccessToast(words.saved);
      }),
    onExportPdf:
      html &&
      guarded(async () => {
        const { ok, dialogOnly } = await reportExportService.exportPdf({ fileName, html: html(), orientation });
        if (ok && !dialogOnly && pdfWords) showSuccessToast(pdfWords.saved);
      }, pdfWords?.failed),
    onPrintA4:
      html && guarded(() => printDocumentA4({ title, noun: title, buildA4: html, orientation, rowCount }, 'report')),
  });
  return { items, isLoading };
}
