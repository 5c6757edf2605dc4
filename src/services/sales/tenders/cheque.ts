/*
 * Records sales paid by cheque, alone or after cash, and cheques for sales already saved. For a
 * new sale, takeCheque first settles whether store credit covers everything; if not, it fixes the
 * share charged to the cheque, builds the pending cheque details and sends both to
 * recordTenderedSale within the checkout's write. recordChequeTenderForExistingSale opens a write
 * of its own and adds a ledger entry without making a sale.
 */
import { nowIso } from '@/lib/dates/time';
import { areGoodsToCome } from '@/lib/orders/fulfillment-stages';
import { wholeCents } from '@/lib/sales/cents';
import { chequeCheckoutLedgerRows } from '@/lib/sales/recording/ledger-rows';
import {
  type ChequeCheckoutPayload,
  deliveryFlagsFromMetadata,
  pendingChequeDetails,
  readChequeCheckoutPayload,
  salePaidCentsOf,
} from '@/lib/sales/recording/tender-metadata';
import type { PaymentRequest } from '@/lib/sales/tenders';
import { writeLocally } from '@/services/local-write';
import { recordCreditTransaction } from '@/services/receivables';
import {
  assertStoreCreditIsForNamedCustomer,
  type Checkout,
  inCheckout,
  loadCheckoutCredit,
  recordTenderedSale,
} from './checkout-sale';
import { spentCredit } from './store-credit';

const INCOMPLETE_MESSAGE = 'Could not save the cheque sale: sale details are incomplete. Nothing was recorded.';
const NO_AMOUNT_MESSAGE = 'Enter a valid cheque amount';

/** The sale is charged to the account at once; the cheque takes it off again only when it clears. */
export function persistChequeSale(saleId: string, request: PaymentRequest): Promise<void> {
  return inCheckout(saleId, request, (checkout) => takeCheque(checkout, request.amount), INCOMPLETE_MESSAGE);
}

async function takeCheque(checkout: Checkout, requestedCents: number): Promise<void> {
  const { metadata, saleId } = checkout;
  if (!checkout.customerId) throw new Error('Named customer required for cheque payment');
  const [cashCents, debtClearedCents] = [wholeCents(metadata.splitCashReceivedCents), wholeCents(metadata.debtCleared)];
  await assertStoreCreditIsForNamedCustomer(checkout, wholeCents(metadata.creditApplied));

  // After cash, the cash step has settled with the customer what store credit pays.
  const plan = cashCents > 0 ? null : await loadCheckoutCredit(checkout, 'cheque');
  // Returns before the cheque is read, so a fully covered sale needs no cheque details.
  if (plan?.paidByCredit)
    return recordTenderedSale(checkout, {
      paymentMethod: 'cheque',
      amountReceivedCents: 0,
      ...spentCredit(checkout, plan),
    });

  // With a plan, its remainder is the charge. After cash, the request's amount is capped at the
  // total: 12000 asked on a sale of 10000 charges 10000, and 6000 stays 6000.
  const saleChargeCents = plan?.tenderCents ?? Math.min(wholeCents(requestedCents), checkout.totalCents);
  if (saleChargeCents <= 0) throw new Error(NO_AMOUNT_MESSAGE);
  const cheque = readChequeCheckoutPayload(metadata);
  if (!cheque) throw new Error('Cheque details are required');

  const creditAppliedCents = plan?.creditAppliedCents ?? wholeCents(metadata.creditApplied);
  // The cheque keeps its own amount, which may differ from the sale's charge: 15000 in the payload
  // is kept beside a charge of 10000. The charge fills in only when the payload has no amount.
  const chequeDetails = {
    ...pendingChequeDetails(cheque, cheque.amountCents ?? saleChargeCents, checkout.createdAt),
    for_unfinished_order: areGoodsToCome(deliveryFlagsFromMetadata(metadata).fulfillmentStatus),
  };
  // Without a paid figure in the metadata, cash that went to older debts doesn't count for this
  // sale: 4000 taken and 1000 cleared leaves 3000.
  await recordTenderedSale(checkout, {
    paymentMethod: 'cheque',
    amountReceivedCents: salePaidCentsOf(metadata) ?? wholeCents(cashCents - debtClearedCents),
    metadata: { cheque_details: chequeDetails, creditApplied: creditAppliedCents },
    chequeDetails,
    ledgerRows: chequeCheckoutLedgerRows({
      transactionId: saleId,
      creditAppliedCents,
      debtClearedCents,
      saleChargeCents,
      chequeAmountCents: chequeDetails.amount_cents,
      chequeNumber: cheque.chequeNumber,
    }),
  });
}

export async function recordChequeTenderForExistingSale(tender: {
  amountCents: number;
  cheque: ChequeCheckoutPayload;
  customerId: string;
  storeId: string;
  transactionId: string;
  notes?: string | null;
  recordedBy?: string | null;
  visitId?: string | null;
}): Promise<void> {
  const { customerId, storeId, transactionId, recordedBy, visitId } = tender;
  const cents = wholeCents(tender.amountCents);
  if (cents === 0) throw new Error(NO_AMOUNT_MESSAGE);
  // The amount goes in negative, 5000 as -5000. An empty note also falls back to the default text.
  await writeLocally(
    { reason: 'credit-transaction', tables: [], label: `recordChequeTender:${transactionId}` },
    (write) =>
      recordCreditTransaction(write, customerId, storeId, -cents, 'cheque', {
        transactionId,
        recordedBy,
        visitId,
        notes: tender.notes || `Cheque for sale ${transactionId}`,
        chequeDetails: pendingChequeDetails(tender.cheque, cents, nowIso()),
        skipCustomerSync: true,
      }),
  );
}
