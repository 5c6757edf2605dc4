// @vitest-environment jsdom
import { act, renderHook, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { answerSheet, registerActionSheet, type SheetRequest } from '@/components/overlays/alerts';
import { useToastStore } from '@/components/overlays/toast';
import { STORAGE_KEYS } from '@/constants/printing';
import { keyValueStore } from '@/platform/storage/key-value';
import { useDocumentPrintStore } from '@/stores/document-print-store';
import { usePrinterSetupPrompt } from '@/stores/printer-setup-prompt';
import { buildReportExportMenuItems, type DocumentPrintJob, useDocumentPrint } from '.';

/**
 * Stands in for the desktop app's printing, and its `true` counts as a successful print.
 */
const printHtml = vi.fn(async () => true);
const buildA4 = vi.fn(() => '<p>page</p>');
const GRN: DocumentPrintJob = { title: 'GRN 218', noun: 'Goods received note', buildA4 };

/**
 * The latest question put to the person, caught here because no real sheet is drawn in these
 * tests.
 */
let asked: SheetRequest | null = null;
const toast = () => useToastStore.getState().message;

beforeEach(() => {
  vi.stubGlobal('electronAPI', { isElectron: true, printHtml });
  registerActionSheet((request) => {
    asked = request;
  });
});

// The toast, the chosen targets and the stored printers live outside the hook, so they would carry
// over into the next test. Clearing the mocks forgets their calls but keeps what `printHtml` and
// `buildA4` return.
afterEach(async () => {
  vi.unstubAllGlobals();
  vi.clearAllMocks();
  useToastStore.getState().show('');
  useDocumentPrintStore.getState().resetTargets();
  await keyValueStore.removeItem(STORAGE_KEYS.PRINTERS);
});

const pressed = (text: string) => {
  if (asked)
    answerSheet(
      asked,
      asked.buttons.find((button) => button.text === text),
    );
};

describe('a print button', () => {
  it('prints on A4 without a receipt printer, once for two presses', async () => {
    const { result } = renderHook(() => useDocumentPrint('grn', GRN));
    expect(result.current).toMatchObject({ target: 'a4', alternateTarget: null });
    // Both presses come before React can render again, so the second still sees the old `busy`.
    // The hook has to refuse it by other means than a disabled button.
    await act(() => Promise.all([result.current.print(), result.current.print()]));
    expect(printHtml).toHaveBeenCalledOnce();
    expect(result.current.busy).toBe(false);
    expect(toast()).toBe('Goods received note sent to the printer.');
  });

  it('offers the receipt printer as soon as there is one', async () => {
    // One stored printer is enough to make the receipt the default target. The printers are read
    // asynchronously, hence the wait for the targets below.
    await keyValueStore.setItem(STORAGE_KEYS.PRINTERS, '[{"id":"printer_1"}]');
    const printReceipt = vi.fn(async () => ({ success: true }));
    const { result } = renderHook(() => useDocumentPrint('grn', { ...GRN, printReceipt }));
    await waitFor(() => expect(result.current).toMatchObject({ target: 'receipt', alternateTarget: 'a4' }));
    await act(() => result.current.print());
    expect(printReceipt).toHaveBeenCalledOnce();
    // A choice in the store overrules that default, and the two targets change places without a
    // new render being asked for.
    act(() => useDocumentPrintStore.getState().setTarget('grn', 'a4'));
    expect(result.current).toMatchObject({ target: 'a4', alternateTarget: 'receipt' });
  });

  it('prints again once the missing printer has been set up', async () => {
    // Fails on the first call and succeeds from the second on, like a printer that is set up in
    // between.
    const printReceipt = vi
      .fn()
      .mockRejectedValueOnce(new Error('No printer configured'))
      .mockResolvedValue({ success: true });
    const { result } = renderHook(() => useDocumentPrint('grn', { ...GRN, printReceipt }));
    // The target is named because no printer is stored here, and a plain `print()` would go to A4.
    await act(() => result.current.print('receipt'));
    expect(usePrinterSetupPrompt.getState().visible).toBe(true);
    // The setup prompt takes the place of an error message, so the toast must still be empty.
    expect(toast()).toBe('');
    // Nothing calls `print` again after this: finishing the setup has to repeat the job by itself.
    usePrinterSetupPrompt.getState().finish();
    await waitFor(() => expect(toast()).toBe('Goods received note sent to the printer.'));
  });

  it('asks before it prepares a long document', async () => {
    // One more than `LARGE_DOCUMENT_ROW_WARNING`. A document of exactly 1500 rows is printed
    // without a question.
    const job = { ...GRN, rowCount: 1501 };
    const { result } = renderHook(() => useDocumentPrint('grn', job));
    for (const answer of ['Cancel', 'Continue']) {
      await act(async () => {
        // Not awaited yet, since this promise settles only after the question is answered, and
        // awaiting it here would block the test.
        const printing = result.current.print();
        await waitFor(() => expect(asked?.message).toContain('1,501 lines'));
        pressed(answer);
        await printing;
      });
      // The calls add up over the loop: none after "Cancel", then one after "Continue". The page
      // must not be built before the answer.
      expect(buildA4).toHaveBeenCalledTimes(answer === 'Cancel' ? 0 : 1);
    }
  });
});

it('builds the export menu from what a screen can do', () => {
  const nothing = () => {};
  const items = buildReportExportMenuItems({ onExportPdf: nothing, onPrintA4: nothing, printLabel: 'Print list' });
  expect(items.map(({ key, label }) => [key, label])).toEqual([
    ['pdf', 'Download PDF'],
    ['print-a4', 'Print list'],
  ]);
  // A title without a page to print gives no entry at all.
  expect(buildReportExportMenuItems({ printTitle: 'Low stock' })).toEqual([]);
  expect(buildReportExportMenuItems({ printTitle: 'Low stock', buildPrintHtml: buildA4 })).toMatchObject([
    { key: 'print-a4', label: 'Print (A4)', icon: 'print-outline' },
  ]);
});
