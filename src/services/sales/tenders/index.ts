import { unsellableReason } from '@/lib/cart/stock-caps';
import {
  failedPayment,
  getCashOnlyMethods,
  isTenderId,
  type PaymentRequest,
  type PaymentResult,
  type TenderId,
} from '@/lib/sales/tenders';
import { salesRefusal } from '@/services/access/selling';
import { partnerMinimumRefusal } from '@/services/sales/till/partner-minimum';
import { useCartStore } from '@/stores/cart';
import { recordMeaningfulActivity } from '@/stores/last-activity';
import { processCardPayment, processMobileMoneyPayment } from '../online-payments';
import {
  processCashPayment,
  processChequePayment,
  processCodPayment,
  processOnAccountPayment,
  processStoreCreditCoveredSale,
  processTenderRemainderSale,
} from './local-tenders';
import { buildOfflineMethods } from './offline-methods';

export { recordChequeTenderForExistingSale } from './cheque';

const TENDERS: Readonly<Record<TenderId, (request: PaymentRequest) => Promise<PaymentResult>>> = {
  cash: processCashPayment,
  on_account: processOnAccountPayment,
  cheque: processChequePayment,
  cod: processCodPayment,
  card: processCardPayment,
  mobile_money: processMobileMoneyPayment,
};

/** Why no money may be taken now, whatever the tender; null when it may. */
async function refusalOfAnyTender(): Promise<string | null> {
  const refusal = await salesRefusal();
  if (refusal) return refusal;
  const { items } = useCartStore.getState();
  if (items.some((line) => line.unavailable_reason))
    return 'Remove lines that are no longer sold here before taking payment.';
  const misfit = items.find(unsellableReason);
  return misfit ? `${misfit.name}: ${unsellableReason(misfit)}.` : partnerMinimumRefusal();
}

/** Every call makes a sale of its own: the caller sees to it that a cart is paid for once. */
async function processPayment(request: PaymentRequest): Promise<PaymentResult> {
  const { method, metadata } = request;
  // That money has been taken, for a cart that may be another by now.
  if (metadata?.recordTenderRemainder === true) return processTenderRemainderSale(request);
  const refusal = await refusalOfAnyTender();
  if (refusal) return failedPayment(refusal);
  recordMeaningfulActivity().catch(() => {});

  if (metadata?.settleWithStoreCredit === true) return processStoreCreditCoveredSale(request);
  return isTenderId(method) ? TENDERS[method](request) : failedPayment(`Unsupported payment method: ${method}`);
}

/** The till's one entry for taking money. What else asks the payment provider is in `online-payments`. */
export const paymentService = {
  processPayment,
  refusalOfAnyTender,
  buildOfflineMethods,
  getOfflinePaymentMethods: buildOfflineMethods,
  getCashOnlyMethods,
};
