/*
 * Wraps each local way of paying in the same shell. The tender function takes a persist function
 * and its texts and gives back an async handler, which makes the sale id, awaits persist and turns
 * the outcome into a PaymentResult. Errors thrown inside the checkout end here, where they are
 * logged, reported and put into words, so callers read the result rather than catch.
 */
import { reportUnforeseen } from '@/lib/diagnostics/report-failure';
import { newId } from '@/lib/ids';
import { failedPayment, type PaymentRequest, type PaymentResult } from '@/lib/sales/tenders';
import { messageOr } from '@/lib/values/error-message';
import { resolveStoreLedgerChequeEnabled } from '@/services/settings/pos-payment-policy';
import { persistCashSale } from './cash';
import { persistChequeSale } from './cheque';
import { persistCodSale, persistOnAccountSale } from './pay-later';
import { persistCreditCoveredSale, persistTenderRemainderSale } from './store-credit';

// The tenders that need no network. None of them fails: a refusal comes back as a result, in its own words.

interface LocalTender {
  /** May give the money that the tender took, where that isn't the request's amount. */
  persist(saleId: string, request: PaymentRequest): Promise<unknown>;
  status: 'completed' | 'pending';
  message: string;
  /** For a failure that has no words of its own. */
  fallback: string;
  log: string;
}

function tender({ persist, status, message, fallback, log }: LocalTender) {
  return async (request: PaymentRequest): Promise<PaymentResult> => {
    // Made before the try, so that the failure report can name the sale. Each call makes a new id,
    // so a repeated call can't be matched to the first by it.
    const transactionId = newId();
    try {
      const taken = await persist(transactionId, request);
      // Tested by type, not truthiness: the 0 of a sale covered by store credit must stay 0 and
      // not turn into the request's amount.
      const amount = typeof taken === 'number' ? taken : request.amount;
      const data = { amount, currency: request.currency, method: request.method, timestamp: Date.now() };
      return { success: true, transactionId, status, message, data };
    } catch (error) {
      console.error(`[paymentService] ${log}`, error);
      reportUnforeseen(error, 'Sale', { method: request.method, sale: transactionId });
      return failedPayment(messageOr(error, fallback));
    }
  };
}

export const processCashPayment = tender({
  persist: persistCashSale,
  status: 'completed',
  message: 'Cash payment successful',
  fallback: 'Cash payment failed',
  log: 'Cash payment error:',
});

export const processOnAccountPayment = tender({
  persist: persistOnAccountSale,
  status: 'pending',
  message: 'Sale charged to Customer account.',
  fallback: 'On account sale failed',
  log: 'On account payment error:',
});

export const processChequePayment = tender({
  async persist(saleId, request) {
    const storeId = request.metadata?.store_id;
    // A missing store id refuses without asking for the setting. Thrown inside persist, the
    // refusal takes the same road as other failures, and no checkout has begun.
    if (!storeId || !(await resolveStoreLedgerChequeEnabled(storeId)))
      throw new Error('Cheque is not enabled for this store.');
    await persistChequeSale(saleId, request);
  },
  status: 'completed',
  message: 'Cheque recorded. Due stays until the cheque clears.',
  fallback: 'Cheque sale failed',
  log: 'Cheque payment error:',
});

export const processCodPayment = tender({
  persist: persistCodSale,
  status: 'pending',
  message: 'CoD order created. Payment pending.',
  fallback: 'COD order creation failed',
  log: 'COD payment error:',
});

/**
 * Credit alone pays here, so 0 replaces the request's amount in the result.
 */
export const processStoreCreditCoveredSale = tender({
  persist: (saleId, request) => persistCreditCoveredSale(saleId, request).then(() => 0),
  status: 'completed',
  message: 'Sale paid by store credit',
  fallback: 'Store credit sale failed',
  log: 'Store credit sale error:',
});

/**
 * The persist function gives the part that the other tender paid, and that number becomes the
 * amount in the result.
 */
export const processTenderRemainderSale = tender({
  persist: persistTenderRemainderSale,
  status: 'completed',
  message: 'Payment recorded',
  fallback: 'Could not record the sale',
  log: 'Tender remainder sale error:',
});
