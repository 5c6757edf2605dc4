import { printViaHiddenIframe } from './html-printer';

/** Where a file's location would stand: a browser makes its PDFs in the print dialog. */
const PRINT_DIALOG = 'web:print-dialog';

export async function createPdfFile(html: string, title: string): Promise<string> {
  await printViaHiddenIframe(html, title);
  return PRINT_DIALOG;
}

/** "skipped" while another dialog is open. */
export async function offerAsPdf(html: string, title: string): Promise<'opened' | 'skipped'> {
  return (await printViaHiddenIframe(html, title)).skipped ? 'skipped' : 'opened';
}

/** False where files can't be shared. A browser never has one: its dialog makes the PDF. */
export async function sharePdfFile(_uri: string, _title: string): Promise<boolean> {
  return false;
}
