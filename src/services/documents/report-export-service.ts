import { csvFile, csvText } from '@/lib/documents/csv';
import { cleanFileName, withoutPdfEnding } from '@/lib/documents/file-name';
import type { PageOrientation } from '@/lib/documents/kinds';
import { exportTextFile } from '@/platform/files/export-file';
import { useDocumentPrintStore } from '@/stores/document-print-store';
import { type DocumentPrintResult, printHtmlDocument, saveHtmlAsPdf } from './print-html';

interface CsvExport {
  fileName: string;
  content: string;
  /** What the report lacks and counts stands under its rows: whoever opens the file later hasn't seen the screen. */
  missing?: string | null;
  counts?: string;
}

interface PageExport {
  fileName: string;
  /** A whole A4 page. */
  html: string;
  orientation?: PageOrientation;
}

const withEnding = (name: string, ending: string) => (name.endsWith(ending) ? name : name + ending);

function succeeded(result: DocumentPrintResult, failure: string): DocumentPrintResult {
  if (!result.ok && !result.cancelled) throw new Error(result.error || failure);
  return result;
}

/**
 * Lets people take their data away. Callers build the content and say how it went; of a `cancelled` answer they say
 * nothing, nor of a `dialogOnly` one: the system doesn't tell whether its dialog was cancelled.
 */
export class ReportExportService {
  async exportCsv({ fileName, content, missing, counts }: CsvExport): Promise<void> {
    const said = [missing, counts].filter(Boolean).join(' ');
    await exportTextFile({
      fileName: withEnding(cleanFileName(fileName), '.csv'),
      content: csvFile(said ? `${content}\n\n${csvText([[{ quoted: said }]])}` : content),
      mimeType: 'text/csv',
      title: 'Export report',
    });
  }

  async exportPdf({ fileName, html, orientation }: PageExport): Promise<DocumentPrintResult> {
    const result = await saveHtmlAsPdf(html, { fileName: withEnding(fileName, '.pdf'), orientation });
    return succeeded(result, 'Could not create the PDF.');
  }

  async printPdf({ fileName, html, orientation }: PageExport): Promise<DocumentPrintResult> {
    const { a4PrinterName, a4Silent } = useDocumentPrintStore.getState();
    const result = await printHtmlDocument(html, {
      jobName: withoutPdfEnding(fileName),
      orientation,
      deviceName: a4PrinterName,
      silent: a4Silent,
    });
    return succeeded(result, 'Could not print the report.');
  }
}

export const reportExportService = new ReportExportService();
