// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { ElectronApi } from '@/platform/app/electron-api';
import { isWebDocumentPrintInFlight, printViaHiddenIframe } from '@/platform/printers/html-printer';
import { useDocumentPrintStore } from '@/stores/document-print-store';
import { printHtmlDocument, reportExportService, saveHtmlAsPdf } from '.';

const PAGE = '<p>Low stock</p>';

describe('in the desktop shell', () => {
  // One mock serves the whole block and nothing here clears it. The first test compares its full
  // list of calls, so a test that prints before it would upset that list.
  const printHtml = vi.fn<NonNullable<ElectronApi['printHtml']>>();
  beforeEach(() => vi.stubGlobal('electronAPI', { isElectron: true, printHtml }));
  // Without this the browser tests below would still find the desktop shell.
  afterEach(() => vi.unstubAllGlobals());

  it('prints without a dialog only on the named printer', async () => {
    printHtml.mockResolvedValue(true);
    const options = { jobName: 'Low stock', silent: true };
    expect(await printHtmlDocument(PAGE, options)).toEqual({ ok: true, channel: 'electron' });
    await printHtmlDocument(PAGE, { ...options, deviceName: ' Office ' });
    // Both calls ask for silent printing, but the first names no printer and so goes out with
    // silent false. The second name arrives trimmed.
    expect(printHtml.mock.calls.map(([, { deviceName, silent }]) => [deviceName, silent])).toEqual([
      ['', false],
      ['Office', true],
    ]);
  });

  it.each([
    [false, { ok: false, error: 'Printing failed.' }],
    [
      { ok: false, reason: 'cancelled' },
      { ok: false, cancelled: true },
    ],
    [
      { ok: false, reason: 'offline' },
      { ok: false, error: 'Printing failed. Check the printer in Printer settings → Documents (A4).' },
    ],
  ])('reads the answer %o', async (answer, outcome) => {
    printHtml.mockResolvedValue(answer);
    // Saving as PDF goes through the shell's print call as well, hence the 'electron' channel.
    expect(await saveHtmlAsPdf(PAGE, { fileName: 'Low stock' })).toEqual({ channel: 'electron', ...outcome });
  });

  it('tells callers of a failed export, and nothing of a cancelled one', async () => {
    useDocumentPrintStore.getState().setA4Printer('Office');
    // The two answers are used up in order: the failure by the first printPdf, the cancellation by
    // the second.
    printHtml.mockResolvedValueOnce(false).mockResolvedValueOnce({ ok: false, reason: 'cancelled' });
    const page = { fileName: 'low.PDF', html: PAGE };
    await expect(reportExportService.printPdf(page)).rejects.toThrow('Printing failed.');
    expect(await reportExportService.printPdf(page)).toMatchObject({ cancelled: true });
    // The ending goes whatever its case, so 'low.PDF' becomes the job 'low'. The printer comes
    // from the store, not from the caller.
    expect(printHtml.mock.lastCall?.[1]).toMatchObject({ jobName: 'low', deviceName: 'Office' });
  });
});

describe('in a browser', () => {
  it('saves a CSV file under a name that leads nowhere else', async () => {
    const saved: Blob[] = [];
    vi.stubGlobal('URL', {
      // push returns the new length, which is at least 1, so the expression keeps the file and
      // still yields the address.
      createObjectURL: (file: Blob) => saved.push(file) && 'blob:csv',
      revokeObjectURL: () => {},
    });
    // The replaced click records the link it was called on, and the link carries the download name
    // checked below.
    const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {});
    await reportExportService.exportCsv({
      fileName: '../sales_2025-01-31',
      content: 'a,b',
      missing: 'Older sales are missing.',
    });
    // The slash has become a dash, so '../' can't climb out of the folder, and the missing ending
    // has been added.
    expect(click.mock.contexts).toMatchObject([{ download: '..-sales_2025-01-31.csv' }]);
    const reader = new FileReader();
    await new Promise((read) => {
      reader.onload = read;
      reader.readAsText(saved[0] ?? new Blob());
    });
    // The reader takes the mark for Excel off.
    expect(reader.result).toBe('a,b\n\n"Older sales are missing."');
    vi.unstubAllGlobals();
  });

  /** The frame's own window, whose dialog a test can't open. */
  function printedFrame() {
    const frame = document.querySelector<HTMLIFrameElement>('[data-document-print]');
    if (!frame?.contentWindow) throw new Error('no frame');
    return frame.contentWindow;
  }

  it('prints one document at a time, under its own title', async () => {
    document.title = 'Till';
    // Not awaited yet: the frame already stands in the page, and its focus and print must be
    // replaced before the dialog would open.
    const first = printViaHiddenIframe(PAGE, 'Low stock');
    vi.spyOn(printedFrame(), 'focus').mockImplementation(() => {});
    const dialog = vi.spyOn(printedFrame(), 'print').mockImplementation(() => {});
    // The second call returns while the first is still in flight, and opens no dialog of its own.
    expect(await printViaHiddenIframe(PAGE, 'Another')).toEqual({ skipped: true });
    expect(await first).toEqual({ skipped: false });
    expect(dialog).toHaveBeenCalledOnce();
    // The promise has settled, but the borrowed title stays until the frame reports afterprint.
    expect(document.title).toBe('Low stock');

    // This event ends the job: the old title returns, the frame goes, and another document may
    // print.
    printedFrame().dispatchEvent(new Event('afterprint'));
    expect(document.title).toBe('Till');
    expect(isWebDocumentPrintInFlight()).toBe(false);
    expect(document.querySelector('iframe')).toBeNull();
  });
});
