/*
 * Loads the receipt that a cheque request points to, shows it in the history look of the receipt
 * modal, and prints it on demand. Until the data is there an opening overlay stands in its place;
 * a failed load shows a toast and closes the host. What was loaded decides the route: with an
 * `account` the customer account receipt is printed, otherwise a copy of the sale.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { useLocalData } from '@/components/data';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { showPrintResultFeedback } from '@/components/documents';
import { showErrorToast } from '@/components/overlays/toast';
import type { ChequeSourceReceiptRequest } from '@/lib/receipts/source-receipt';
import { messageOr } from '@/lib/values/error-message';
import { runPrintOrOfferSetup } from '@/services/documents/printer-setup';
import { loadChequeSourceReceipt } from '@/services/printing/receipts/cheque-source';
import { useAuthStore } from '@/stores/auth-store';
import { loadReceiptPrinting } from './load-receipt-printing';
import { OpeningReceipt } from './OpeningReceipt';
import { ReceiptModal } from './ReceiptModal';

interface HostProps {
  /** Null while no receipt is open. */
  request: ChequeSourceReceiptRequest | null;
  currencyCode?: string | null;
  onClose: () => void;
}

/** Shows the receipt behind a cheque, and prints it again. */
export function ChequeSourceReceiptHost({ request, ...rest }: HostProps) {
  // The key is the content of the request, not its identity. An equal request in a new object
  // keeps the open receipt, while a different one mounts a fresh panel, without the old data or
  // printing state.
  return request && <SourceReceipt key={JSON.stringify(request)} request={request} {...rest} />;
}

function SourceReceipt({ request, currencyCode, onClose }: HostProps & { request: ChequeSourceReceiptRequest }) {
  const outlet = useAuthStore((state) => state.selectedStore);
  const timezone = useStoreTimezone(outlet?.id);
  const [isPrinting, setIsPrinting] = useState(false);
  // The request is left out of this key because a different request mounts a new component anyway.
  // Outlet and currency can change while this one stays.
  const { data, error } = useLocalData(`${outlet?.id} ${currencyCode}`, [], () =>
    loadChequeSourceReceipt(request, outlet, currencyCode),
  );

  // An effect event sees the latest `onClose` without being a dependency. Otherwise a parent that
  // passes a new function at each render would bring the toast up again.
  const giveUp = useEffectEvent((failure: Error) => {
    showErrorToast(messageOr(failure, 'Could not open this receipt'));
    onClose();
  });
  useEffect(() => {
    if (error) giveUp(error);
  }, [error]);

  // After an error nothing is drawn, since the effect above is about to close the host.
  if (!data) return error ? null : <OpeningReceipt onClose={onClose} />;
  const { transaction, account } = data;
  // Doesn't catch anything itself: `runPrintOrOfferSetup` is given `fail` for reporting.
  const send = async () => {
    const printing = await loadReceiptPrinting();
    const result = account
      ? await printing.printCustomerAccountReceipt(account)
      : await printing.reprintSaleReceipt(transaction, { outlet, currencyCode, timezone });
    showPrintResultFeedback(result, 'toast');
  };
  const print = async () => {
    if (isPrinting) return;
    setIsPrinting(true);
    const { withoutPrinter } = await import('./digital-receipt');
    // Must choose between account and sale just as `send` does, so that the way without a printer
    // gives the same receipt.
    const load = async () => {
      const printing = await loadReceiptPrinting();
      return account
        ? printing.loadCustomerAccountReceipt(account)
        : printing.loadSaleCopy(transaction, { outlet, currencyCode, timezone });
    };
    const fail = (failure: unknown) => showErrorToast(messageOr(failure, 'Could not print this receipt'));
    await runPrintOrOfferSetup(send, fail, withoutPrinter(load));
    setIsPrinting(false);
  };
  return (
    <ReceiptModal
      visible
      mode="history"
      transaction={transaction}
      isPrinting={isPrinting}
      onPrint={print}
      onClose={onClose}
    />
  );
}
