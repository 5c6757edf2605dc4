/*
 * Gives a screen its print and PDF actions, and tells it where the main button would print. Both
 * actions run through alone, which lets one of them in at a time and hands it the job of the
 * latest render. The target that is shown comes from state, while the one that is used is worked
 * out again at the press, so that a newly set up printer counts at once. Receipts go through
 * runPrintOrOfferSetup, the rest through the A4 path.
 */
import { useEffect, useRef, useState } from 'react';
import { showErrorToast } from '@/components/overlays/toast';
import {
  DOCUMENT_KINDS,
  type DocumentKind,
  type DocumentPrintTarget,
  resolveDocumentTarget,
} from '@/lib/documents/kinds';
import { messageOr } from '@/lib/values/error-message';
import { saveHtmlAsPdf } from '@/services/documents/print-html';
import { runPrintOrOfferSetup } from '@/services/documents/printer-setup';
import { hasSavedThermalPrinter } from '@/services/documents/saved-printers';
import { useDocumentPrintStore } from '@/stores/document-print-store';
import { confirmLargeDocument, type DocumentPrintJob, nounOf, orientationOf, printDocumentA4 } from './print-document';
import { showPrintResultFeedback } from './print-feedback';

export interface DocumentPrintControls {
  /**
   * True during a print and during a PDF save, since both share one lock.
   */
  busy: boolean;
  /** Where the main button prints. */
  target: DocumentPrintTarget;
  /** The other choice, where there is one. */
  alternateTarget: DocumentPrintTarget | null;
  /**
   * Without a target, the choice is made at the press. A dropped press resolves without doing
   * anything.
   */
  print(target?: DocumentPrintTarget): Promise<void>;
  savePdf(): Promise<void>;
}

/** What a screen's print button needs. One action at a time: presses that arrive meanwhile are dropped. */
export function useDocumentPrint(kind: DocumentKind, job: DocumentPrintJob): DocumentPrintControls {
  const { receiptCapable } = DOCUMENT_KINDS[kind];
  const targets = useDocumentPrintStore((state) => state.targets);
  const [hasThermalPrinter, setHasThermalPrinter] = useState(false);
  const [busy, setBusy] = useState(false);
  const isRunning = useRef(false);
  // Lets an action that was started from an older closure still print the latest job.
  const newest = useRef(job);

  useEffect(() => {
    newest.current = job;
  });
  useEffect(() => {
    if (!receiptCapable) return;
    // Set on unmount, so that a late answer is not put into state.
    let isGone = false;
    void hasSavedThermalPrinter().then((has) => {
      if (!isGone) setHasThermalPrinter(has);
    });
    return () => {
      isGone = true;
    };
  }, [receiptCapable]);

  const alone = async (action: (current: DocumentPrintJob) => Promise<void>) => {
    // The ref changes at once, but busy only with the next render: two quick presses could both
    // get past a check of busy.
    if (isRunning.current) return;
    isRunning.current = true;
    setBusy(true);
    // The lock is freed after a failure too, or the buttons would stay dead.
    await action(newest.current).finally(() => {
      isRunning.current = false;
      setBusy(false);
    });
  };

  /** The printer may have been set up, or chosen, since the screen was opened. */
  const targetNow = async ({ printReceipt }: DocumentPrintJob): Promise<DocumentPrintTarget> => {
    if (!receiptCapable) return 'a4';
    const has = await hasSavedThermalPrinter();
    setHasThermalPrinter(has);
    if (!printReceipt) return 'a4';
    // Read from the store itself, because the targets of this render may have changed during the
    // wait above.
    return resolveDocumentTarget(kind, useDocumentPrintStore.getState().targets, { hasThermalPrinter: has });
  };

  const print = (target?: DocumentPrintTarget) =>
    alone(async (current) => {
      const noun = nounOf(current, kind);
      const fail = (error: unknown) => showErrorToast(messageOr(error, `Could not print the ${noun.toLowerCase()}.`));
      const { printReceipt } = current;
      // A receipt that is asked for without a printReceipt in the job is printed as A4.
      if ((target ?? (await targetNow(current))) === 'receipt' && printReceipt) {
        const work = async () => showPrintResultFeedback(await printReceipt(), 'toast', { noun });
        await runPrintOrOfferSetup(work, fail);
      } else {
        await printDocumentA4(current, kind).catch(fail);
      }
    });

  const savePdf = () =>
    alone(async (current) => {
      if (!(await confirmLargeDocument(current.rowCount))) return;
      try {
        const { title } = current;
        const options = { fileName: title, orientation: orientationOf(current, kind) };
        const result = await saveHtmlAsPdf(await current.buildA4(), options);
        // A saved PDF counts as printed for the caller. A cancelled one is neither reported nor
        // shown as an error.
        if (result.ok) current.onPrinted?.();
        if (!result.ok && !result.cancelled) showErrorToast(result.error || 'Could not create the PDF.');
      } catch (error) {
        showErrorToast(messageOr(error, 'Could not create the PDF.'));
      }
    });

  const hasChoice = receiptCapable && job.printReceipt !== undefined;
  const target = hasChoice ? resolveDocumentTarget(kind, targets, { hasThermalPrinter }) : 'a4';
  // With a choice it is the opposite of target: 'receipt' gives 'a4', and 'a4' gives 'receipt'.
  const alternateTarget = hasChoice ? (target === 'a4' ? 'receipt' : 'a4') : null;
  return { busy, target, alternateTarget, print, savePdf };
}
