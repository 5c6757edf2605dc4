import { showAlert } from '@/components/overlays/alerts';
import { DOCUMENT_KINDS, type DocumentKind, type PageOrientation } from '@/lib/documents/kinds';
import type { PrintResult } from '@/lib/printing/print-result';
import { formatCount } from '@/lib/text/count';
import { docPrintToPrintResult, printHtmlDocument } from '@/services/documents/print-html';
import { useDocumentPrintStore } from '@/stores/document-print-store';
import { showPrintResultFeedback } from './print-feedback';

/** What a screen hands over to be printed. */
export interface DocumentPrintJob {
  /** The job's name in the print system, and the file name of a PDF. */
  title: string;
  /** What messages call the document; the kind's label when it is left out. */
  noun?: string;
  /** The whole A4 page. Built only once it is needed. */
  buildA4: () => string | Promise<string>;
  /** A dialog that opened counts too: whether it printed is not known. */
  onPrinted?: () => void;
  orientation?: PageOrientation;
  rowCount?: number;
  /** The short version, for kinds that the receipt printer takes. */
  printReceipt?: () => Promise<PrintResult>;
}

/** Longer documents take a phone so long that it asks first. */
export const LARGE_DOCUMENT_ROW_WARNING = 1500;

export function confirmLargeDocument(rowCount = 0): Promise<boolean> {
  if (rowCount <= LARGE_DOCUMENT_ROW_WARNING) return Promise.resolve(true);
  return new Promise((resolve) => {
    showAlert(
      'Large document',
      `This document has ${formatCount(rowCount)} lines and may take a while to prepare on this device.`,
      [
        { text: 'Cancel', style: 'cancel', onPress: () => resolve(false) },
        { text: 'Continue', onPress: () => resolve(true) },
      ],
    );
  });
}

export const nounOf = (job: DocumentPrintJob, kind: DocumentKind) => job.noun || DOCUMENT_KINDS[kind].label;
export const orientationOf = (job: DocumentPrintJob, kind: DocumentKind) =>
  job.orientation ?? DOCUMENT_KINDS[kind].orientation;

/** Prints on A4 and tells the person how it went. Throws only what building the page throws. */
export async function printDocumentA4(job: DocumentPrintJob, kind: DocumentKind = 'report'): Promise<void> {
  const { a4PrinterName, a4Silent } = useDocumentPrintStore.getState();
  if (!(await confirmLargeDocument(job.rowCount))) return;
  const result = await printHtmlDocument(await job.buildA4(), {
    jobName: job.title,
    orientation: orientationOf(job, kind),
    deviceName: a4PrinterName,
    silent: a4Silent,
  });
  if (result.ok) job.onPrinted?.();
  showPrintResultFeedback(docPrintToPrintResult(result), 'toast', { noun: nounOf(job, kind) });
}
