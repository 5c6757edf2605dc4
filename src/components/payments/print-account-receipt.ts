/*
 * Prints the receipt of an account payment or of a paid sale, or offers it digitally where there
 * is no printer. Each exported function supplies a way to read its data, and run turns that into a
 * slip that can be either printed or loaded for the digital copy. Failures end in a warning whose
 * wording depends on whether money was just taken.
 */
import { showPrintResultFeedback } from '@/components/documents/print-feedback';
import { showWarningToast } from '@/components/overlays/toast';
import { openPlace } from '@/components/place';
import { loadReceiptPrinting } from '@/components/receipts/load-receipt-printing';
import { describePrintResult, type PrintResult } from '@/lib/printing/print-result';
import type { AccountReceiptInput } from '@/lib/receipts/account-receipt';
import type { ReceiptData } from '@/lib/receipts/receipt-data';
import type { ReceiptFormatOptions } from '@/lib/receipts/slip/blocks';
import { saleLookTransaction } from '@/lib/receipts/source-receipt';
import { messageOr } from '@/lib/values/error-message';
import { customerService } from '@/services/customers';
import { runPrintOrOfferSetup } from '@/services/documents/printer-setup';
import { readPaymentAccount } from '@/services/receivables/debtors';
import { salesService } from '@/services/sales/records';
import { loadStoreTimezone } from '@/services/settings/store-timezone';
import { refreshCustomerDebtsBeforePayment } from '@/services/sync/pre-payment-refresh';
import { useAuthStore } from '@/stores/auth-store';

/**
 * Callers leave out the outlet and the currency, which print fills in for them.
 */
type Receipt = Omit<AccountReceiptInput, 'selectedStore' | 'currencyCode'>;

type Printing = Awaited<ReturnType<typeof loadReceiptPrinting>>;

/** A slip for the printer, and the same for who has none. */
interface Slip {
  print(printing: Printing): Promise<PrintResult>;
  load(printing: Printing): Promise<{ data: ReceiptData; options: ReceiptFormatOptions }>;
}

/**
 * For a receipt printed on its own, where no payment has to be vouched for.
 */
const failureText = (failure: unknown) => messageOr(failure, 'Failed to print receipt');

/** Nobody is to take the money again. */
const failureAfterPayment = (failure: unknown) =>
  `Payment saved. ${messageOr(failure, 'Could not print the receipt.')}`;

async function run(read: () => Promise<Slip>, textOf: typeof failureText): Promise<void> {
  const { withoutPrinter } = await import('@/components/receipts/digital-receipt');
  // A function and not a promise, so the digital way reads the data again when it is chosen and
  // doesn't reuse what the print attempt had read.
  const ready = () => Promise.all([loadReceiptPrinting(), read()]);
  await runPrintOrOfferSetup(
    async () => {
      const [printing, slip] = await ready();
      const result = await slip.print(printing);
      // A cancelled print isn't treated as a failure: it goes on to the ordinary feedback, while
      // other unsuccessful results are thrown with their description.
      if (!result.success && !result.cancelled) throw new Error(describePrintResult(result).message);
      showPrintResultFeedback(result, 'toast');
    },
    (failure) => showWarningToast(textOf(failure), { duration: 'long', position: 'top' }),
    withoutPrinter(async () => {
      const [printing, slip] = await ready();
      return slip.load(printing);
    }),
  );
}

function print(read: (storeId: string) => Promise<Receipt>, textOf: typeof failureText): Promise<void> {
  // The outlet is taken once, when printing is asked for, so the data read and the outlet on the
  // receipt belong together even if another one is selected meanwhile.
  const { selectedStore } = useAuthStore.getState();
  return run(async () => {
    const receipt = await read(selectedStore?.id ?? '');
    const input = { ...receipt, selectedStore, currencyCode: openPlace().currencyCode };
    return {
      print: (printing) => printing.printCustomerAccountReceipt(input),
      load: (printing) => printing.loadCustomerAccountReceipt(input),
    };
  }, textOf);
}

/** For a payment that stands on nobody's account: the receipt of its sale, as it is paid now. */
export function printPaidSaleReceipt(saleId: string): Promise<void> {
  const { selectedStore: outlet } = useAuthStore.getState();
  const storeId = outlet?.id ?? '';
  return run(async () => {
    const [detail, timezone] = await Promise.all([
      salesService.getSaleDetail(storeId, saleId),
      loadStoreTimezone(storeId),
    ]);
    // The message is shown behind "Payment saved.", so the person learns that just the receipt is
    // lacking.
    if (!detail) throw new Error('The receipt of this sale is not on this till yet.');
    // Both ways get the same arguments, which keeps the digital copy in line with the printed one.
    const copy = [saleLookTransaction(detail), { outlet, currencyCode: outlet?.currency_code, timezone }] as const;
    return {
      print: (printing) => printing.reprintSaleReceipt(...copy),
      load: (printing) => printing.loadSaleCopy(...copy),
    };
  }, failureAfterPayment);
}

/** Never fails: whatever the printer does, the payment stands. */
export const printAccountReceipt = (receipt: Receipt): Promise<void> => print(async () => receipt, failureText);

/** For a payment that was just taken, with the balance as it is now. */
export const printFreshPaymentReceipt = (
  customerId: string,
  payment: Pick<Receipt, 'creditTx' | 'breakdownText'>,
): Promise<void> =>
  print(async (storeId) => {
    // Another till may have taken the same debt a moment ago: then this payment is the customer's credit.
    await refreshCustomerDebtsBeforePayment();
    // Read after the refresh, or the balance could miss what another till took. If 30.00 was paid
    // here and only 20.00 was still owed, the balance is -10.00.
    const account = await readPaymentAccount(storeId, customerId);
    // The account read above stands in where the customer's own record isn't found.
    const customer = (await customerService.getCustomerById(account.id)) ?? account;
    // The transaction and the breakdown describe the payment as it was taken, while the balance
    // and the debts come from the fresh account.
    return { ...payment, customer, balanceAfterCents: account.balanceCents, paidLater: account.debts };
  }, failureAfterPayment);
