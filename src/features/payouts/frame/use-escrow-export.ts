import { useState } from 'react';
import { documentPrintMenuItem } from '@/components/documents/export-menu';
import { showInfoToast, showSuccessToast, showWarningToast } from '@/components/overlays/toast';
import type { PageHeaderExportMenu } from '@/components/report/page-header-actions';
import { buildCsv } from '@/lib/documents/csv';
import { buildTableHtml, wrapReportHtml } from '@/lib/documents/report-page';
import type { EscrowExportColumn } from '@/lib/payouts/export-columns';
import { reportExportService } from '@/services/documents/report-export-service';

interface EscrowExport<Row> {
  title: string;
  subtitle: string;
  /** Stands on paper and in the file. */
  missing?: string | null;
  fileBase: string;
  columns: readonly EscrowExportColumn<Row>[];
  rowCount: number;
  /** Read when they are taken away: the screen shows less of them. */
  readRows(): Promise<readonly Row[]>;
  generatedLabel(): string;
}

const ORIENTATION = 'landscape';

/** A list of held or paid-out money as a file or on paper. */
export function useEscrowExportMenu<Row>(list: EscrowExport<Row>): PageHeaderExportMenu {
  const { title, subtitle, missing, fileBase, columns, rowCount, readRows, generatedLabel } = list;
  const [isLoading, setIsLoading] = useState(false);
  const pageOf = (rows: readonly Row[]) =>
    wrapReportHtml(
      title,
      [subtitle, missing, `Generated ${generatedLabel()}.`].filter(Boolean).join(' '),
      buildTableHtml(columns, rows, { emptyText: 'No records' }),
      { orientation: ORIENTATION },
    );
  const csvOf = (rows: readonly Row[]) => {
    const inFile = columns.map((column) => column.inFile ?? column);
    return buildCsv(
      inFile.map(({ header }) => header),
      rows.map((row) => inFile.map(({ value }) => value(row))),
    );
  };

  const save = (kind: 'csv' | 'pdf') => async () => {
    if (rowCount === 0) return showInfoToast('There is nothing to export for the current filters.');
    setIsLoading(true);
    const fileName = `${fileBase}_${new Date().toISOString().slice(0, 10)}.${kind}`;
    try {
      const rows = await readRows();
      if (kind === 'csv') {
        await reportExportService.exportCsv({ fileName, content: csvOf(rows), missing });
        showSuccessToast('Report exported');
      } else {
        const html = pageOf(rows);
        const { ok, dialogOnly } = await reportExportService.exportPdf({ fileName, html, orientation: ORIENTATION });
        if (ok && !dialogOnly) showSuccessToast('PDF ready');
      }
    } catch (error) {
      console.error(`[${fileBase}] ${kind} export failed`, error);
      showWarningToast(
        kind === 'pdf' ? 'Failed to create PDF. Please try again.' : 'Failed to export report. Please try again.',
      );
    }
    setIsLoading(false);
  };
  const print = async () => {
    if (rowCount === 0) return showInfoToast('There is nothing to print for the current filters.');
    try {
      const rows = await readRows();
      documentPrintMenuItem({ title, html: () => pageOf(rows), orientation: ORIENTATION, rowCount }).onPress?.();
    } catch (error) {
      console.error(`[${fileBase}] print failed`, error);
      showWarningToast('Could not print the report.');
    }
  };
  return {
    isLoading,
    items: [
      { key: 'csv', label: 'Download CSV', icon: 'download-outline', onPress: save('csv') },
      { key: 'pdf', label: 'Download PDF', icon: 'document-text-outline', onPress: save('pdf') },
      { key: 'print-a4', label: 'Print (A4)', icon: 'print-outline', onPress: print },
    ],
  };
}
