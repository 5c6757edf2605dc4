import { showPrintResultFeedback } from '@/components/documents/print-feedback';
import { showWarningToast } from '@/components/overlays/toast';
import { loadReceiptPrinting } from '@/components/receipts/load-receipt-printing';
import type { AccountReceiptInput } from '@/lib/receipts/account-receipt';
import { messageOr } from '@/lib/values/error-message';
import { customerService } from '@/services/customers';
import { runPrintOrOfferSetup } from '@/services/documents/printer-setup';
import { readPaymentAccount } from '@/services/receivables/debtors';
import { useAuthStore } from '@/stores/auth-store';

type Receipt = Omit<AccountReceiptInput, 'selectedStore' | 'currencyCode'>;

function print(read: (storeId: string) => Promise<Receipt>): Promise<void> {
  const { selectedStore } = useAuthStore.getState();
  return runPrintOrOfferSetup(
    async () => {
      const [printing, receipt] = await Promise.all([loadReceiptPrinting(), read(selectedStore?.id ?? '')]);
      const outlet = { selectedStore, currencyCode: selectedStore?.currency_code };
      showPrintResultFeedback(await printing.printCustomerAccountReceipt({ ...receipt, ...outlet }), 'toast');
    },
    (failure) => showWarningToast(messageOr(failure, 'Failed to print receipt')),
  );
}

/** Never fails: whatever the printer does, the payment stands. */
export const printAccountReceipt = (receipt: Receipt): Promise<void> => print(async () => receipt);

/** For a payment that was just taken, with the balance as it is now. */
export const printFreshPaymentReceipt = (
  customerId: string,
  payment: Pick<Receipt, 'creditTx' | 'breakdownText'>,
): Promise<void> =>
  print(async (storeId) => {
    const account = await readPaymentAccount(storeId, customerId);
    const customer = (await customerService.getCustomerById(customerId)) ?? account;
    return { ...payment, customer, balanceAfterCents: account.balanceCents };
  });
