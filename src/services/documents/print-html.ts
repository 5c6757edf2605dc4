/*
 * Sends an HTML page to the desktop shell's print bridge when running there, and otherwise to the
 * system's print or PDF dialog. Each route turns its own kind of answer, a boolean, an object,
 * 'skipped' or a thrown error, into one result shape that names the channel taken. Saving a PDF in
 * the desktop shell is an ordinary print job, so it returns through the print route.
 */
import { pdfFileName, withoutPdfEnding } from '@/lib/documents/file-name';
import type { PageOrientation } from '@/lib/documents/kinds';
import { A4_PT } from '@/lib/documents/report-page';
import type { PrintResult } from '@/lib/printing/print-result';
import { messageOr } from '@/lib/values/error-message';
import { getElectronApi, isElectron } from '@/platform/app/runtime';
import { type HtmlPrinter, htmlPrinter, type PrintedPage } from '@/platform/printers/html-printer';

/** Putting whole HTML pages on A4 paper, or into a PDF file. Nothing here throws: the outcome says what happened. */

type DocumentPrintChannel = 'electron' | 'native-dialog' | 'native-share';

export interface DocumentPrintOptions {
  jobName: string;
  orientation?: PageOrientation;
  /** The system printer, which only the desktop shell can choose. */
  deviceName?: string | null;
  /**
   * Taken up by the desktop shell alone, and there only together with a printer name.
   */
  silent?: boolean;
}

export interface DocumentPrintResult {
  ok: boolean;
  channel: DocumentPrintChannel;
  error?: string;
  /**
   * Comes with ok false and without an error, so callers must look at it before they report a
   * failure.
   */
  cancelled?: boolean;
  /** The system's dialog was opened; whether it printed is not known. */
  dialogOnly?: boolean;
}

/**
 * Known by the wording of the message alone: 'Printing did not complete' and 'User cancelled' both
 * match. An error worded otherwise is reported as a failure.
 */
const isCancellation = (error: unknown) => /did not complete|cancel/i.test(messageOr(error, ''));

const dialogPage = (html: string, title: string, orientation: PageOrientation): PrintedPage => ({
  html,
  title,
  orientation,
  ...A4_PT[orientation],
});

async function throughSystem(
  channel: DocumentPrintChannel,
  failure: string,
  open: () => ReturnType<HtmlPrinter['print']>,
): Promise<DocumentPrintResult> {
  try {
    // A second dialog over an open one would be lost: the person answers the first.
    if ((await open()) === 'skipped') return { ok: false, channel, cancelled: true };
    return { ok: true, channel, dialogOnly: true };
  } catch (error) {
    if (isCancellation(error)) return { ok: false, channel, cancelled: true };
    return { ok: false, channel, error: messageOr(error, failure) };
  }
}

async function throughDesktopShell(html: string, options: DocumentPrintOptions): Promise<DocumentPrintResult> {
  const channel = 'electron';
  const bridge = getElectronApi();
  if (!bridge?.printHtml) {
    return { ok: false, channel, error: 'The desktop print bridge is not available. Update the Vesk app.' };
  }
  // A missing or blank name becomes an empty string, which also turns silent off below: nothing
  // prints unseen on a printer nobody named.
  const deviceName = options.deviceName?.trim() ?? '';
  const answer = await bridge.printHtml(html, {
    jobName: options.jobName,
    paperSize: 'A4',
    landscape: options.orientation === 'landscape',
    marginsType: 'default',
    deviceName,
    silent: Boolean(options.silent && deviceName),
    detailed: true,
  });
  // The bridge may answer with a bare boolean or with an object. The booleans go first, so that
  // what is left has ok and reason to read.
  if (answer === true) return { ok: true, channel };
  if (answer === false) return { ok: false, channel, error: 'Printing failed.' };
  if (answer.ok) return { ok: true, channel };
  if (answer.reason === 'cancelled') return { ok: false, channel, cancelled: true };
  return { ok: false, channel, error: 'Printing failed. Check the printer in Printer settings → Documents (A4).' };
}

export async function printHtmlDocument(html: string, options: DocumentPrintOptions): Promise<DocumentPrintResult> {
  try {
    // The await keeps a rejection from the bridge inside this try; a bare return would let it past
    // the catch.
    if (isElectron()) return await throughDesktopShell(html, options);
    const page = dialogPage(html, options.jobName, options.orientation ?? 'portrait');
    return await throughSystem('native-dialog', 'Could not open the print dialog.', () => htmlPrinter.print(page));
  } catch (error) {
    // Worked out again because the error can come from either branch.
    const channel = isElectron() ? 'electron' : 'native-dialog';
    return { ok: false, channel, error: messageOr(error, 'Could not print.') };
  }
}

export interface SavePdfOptions {
  fileName: string;
  orientation?: PageOrientation;
}

export async function saveHtmlAsPdf(
  html: string,
  { fileName, orientation = 'portrait' }: SavePdfOptions,
): Promise<DocumentPrintResult> {
  // The name with its ending is for the file; the title and the job name go without it.
  const name = pdfFileName(fileName);
  // The desktop's own dialog offers a PDF printer.
  if (isElectron()) return printHtmlDocument(html, { jobName: withoutPdfEnding(name), orientation });
  const page = { ...dialogPage(html, withoutPdfEnding(name), orientation), fileName: name };
  return throughSystem('native-share', 'Could not create the PDF.', () => htmlPrinter.savePdf(page));
}

export function docPrintToPrintResult(result: DocumentPrintResult): PrintResult {
  const { ok, channel, error, cancelled, dialogOnly } = result;
  // The id names the route, not the job: two prints through the system dialog both get
  // 'document:native-dialog'.
  return { success: ok, jobId: `document:${channel}`, error, cancelled, dialogOnly };
}
