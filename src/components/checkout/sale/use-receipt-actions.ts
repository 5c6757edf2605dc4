import { useState } from 'react';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { showAlert } from '@/components/overlays/alerts';
import { useFiscalPrintArtifact, useReceiptPhone } from '@/components/receipts';
import type { CompletedSale } from '@/lib/checkout/checkout-sale';
import { hasReceiptDialog } from '@/lib/receipts/digital-delivery';
import { messageOr } from '@/lib/values/error-message';
import { dropPreviewWindow, holdPreviewWindow } from '@/platform/printers/preview-window';
import { awaitStamp } from '@/services/printing/fiscal';
import { useAuthStore } from '@/stores/auth-store';
import type { ReceiptJob } from './receipt-delivery';

/** The wizard's sheet is gone by then, and the new printer has had a moment. */
const AFTER_WIZARD_MS = 300;

type Delivery = typeof import('./receipt-delivery');

/** What can be done with the receipt of the sale that was just made. None of it touches the sale. */
export function useReceiptActions(sale: CompletedSale | null) {
  const outlet = useAuthStore((auth) => auth.selectedStore);
  const phone = useReceiptPhone(outlet);
  const timezone = useStoreTimezone(outlet?.id);
  const fiscal = useFiscalPrintArtifact(sale);
  // Of the sale, so that a slow printer holds up no later receipt.
  const [printingId, setPrintingId] = useState<string | null>(null);
  // Likewise: the person may have gone on to the next customer before the printer was missed.
  const [setupId, setSetupId] = useState<string | null>(null);
  const setShowPrinterSetup = (isShown: boolean) => setSetupId(isShown && sale ? sale.id : null);

  async function deliver(verb: 'print' | 'share', action: (delivery: Delivery, job: ReceiptJob) => Promise<void>) {
    if (!sale) return showAlert('Error', `No transaction to ${verb}`);
    setPrintingId(sale.id);
    const stamp = fiscal.evatOn ? await awaitStamp(sale).catch(() => fiscal.event) : fiscal.event;
    const job: ReceiptJob = {
      sale,
      outlet,
      phone,
      options: {
        timezone,
        evatEnabled: fiscal.evatOn,
        fiscalMode: fiscal.outletMode ?? null,
        fiscalSeller: fiscal.outletSeller ?? null,
        fiscal: stamp,
      },
      notePrinted: () => fiscal.notePrinted(stamp),
    };
    await import('./receipt-delivery')
      .then((delivery) => action(delivery, job))
      .catch((error) => {
        dropPreviewWindow();
        console.error('Print error:', error);
        showAlert('Print Error', messageOr(error, 'Failed to print receipt. Please try again.'));
      });
    setPrintingId((id) => (id === sale.id ? null : id));
  }

  return {
    isPrinting: sale !== null && printingId === sale.id,
    showPrinterSetup: sale !== null && setupId === sale.id,
    setShowPrinterSetup,
    handlePrintReceipt() {
      // The customer waits for change, and the slip may wait for its stamp.
      const drawerOpened =
        sale && fiscal.evatOn
          ? import('./receipt-delivery').then((delivery) => delivery.openDrawerAhead(sale)).catch(() => false)
          : undefined;
      return deliver('print', (delivery, job) =>
        delivery.printReceipt({ ...job, drawerOpened }, () => setShowPrinterSetup(true)),
      );
    },
    handleShareReceiptPdf: () => deliver('share', (delivery, job) => delivery.shareReceiptPdf(job)),
    handleAirPrintReceipt() {
      if (!hasReceiptDialog()) holdPreviewWindow();
      return deliver('print', (delivery, job) => delivery.printThroughDialog(job));
    },
    handleWizardComplete(printerId: string) {
      setShowPrinterSetup(false);
      if (!printerId || !sale) return;
      setTimeout(
        () => void deliver('print', (delivery, job) => delivery.printOnNewPrinter(job, printerId)),
        AFTER_WIZARD_MS,
      );
    },
  };
}
