/*
 * Shows a page for printing, through the desktop app's bridge if there is one and in a browser
 * window otherwise, and reduces the answers of both to four outcomes.
 */
import type { PrintPage } from '@/lib/receipts/print-pages';
import { getElectronApi } from '@/platform/app/runtime';
import { openPreviewWindow } from '@/platform/printers/preview-window';

export type PrintPageOutcome = 'opened' | 'cancelled' | 'blocked' | 'failed';

/** Call it straight from the press: a browser refuses a window that opens later. */
export async function openPrintPage({
  html,
  jobName,
  paperSize,
  windowFeatures,
}: PrintPage): Promise<PrintPageOutcome> {
  const bridge = getElectronApi();
  // Nothing is awaited before this, so the window still opens within the press.
  if (!bridge?.printHtml) return openPreviewWindow(html, windowFeatures) ? 'opened' : 'blocked';
  const answer = await bridge
    .printHtml(html, { jobName, paperSize, marginsType: 'none', silent: false, detailed: true })
    .catch((error: unknown) => ({ ok: false, reason: String(error) }));
  // The bridge may answer with a bare boolean or with an object that gives a reason.
  const { ok, reason } = typeof answer === 'object' ? answer : { ok: answer, reason: undefined };
  if (ok) return 'opened';
  if (reason === 'cancelled') return 'cancelled';
  console.warn('[WebPrint] Desktop print failed', reason);
  return 'failed';
}
