/*
 * Decides whether a past sale may be returned and by what tender its refund goes out. The
 * eligibility check takes a raw record and normalizes it itself, while the tender and escrow
 * functions expect a finished snapshot. The tender verdict is worked out apart from eligibility,
 * so a caller has to look at both. Nothing here keeps state or moves money.
 */
import { wordOf } from '@/lib/values/words';
import { isCodPaymentMethodName, isOnAccountPaymentMethod } from '../payment-methods';
import { RETURN_CODES, type ReturnCode } from '../return-codes';
import { PAID_TILL_STATUSES } from '../sale-due';
import { isVoidStatus } from '../void-rules';
import { countedPaidCents, hasCheque, normalizeSaleSnapshot, type ReturnSaleSnapshot } from './snapshot';

const HANDED_OVER = ['not_required', 'completed', 'fulfilled', 'takeaway', 'take_now', 'take-now', 'delivered'];
/**
 * Part-paid states count as paid here, so such a sale gets past the checks for unpaid ones.
 */
const PAID = [...PAID_TILL_STATUSES, 'partially_paid', 'partially_refunded', 'partial_refund', 'partial-refund'];
const PROVIDERS = ['card', 'momo', 'mobile_money', 'paystack', 'hubtel'];
const CREDIT = ['store_credit', 'credit'];
const CHEQUE_FATES: Record<string, string> = {
  bounced: 'bounced',
  cancelled: 'was cancelled',
  canceled: 'was cancelled',
};
export const WALK_IN_CREDIT_MESSAGE = 'Walk-in sales cannot receive store credit';

/**
 * The first check that fails names the refusal, so their order matters: a voided sale without
 * lines is SALE_VOIDED, not NO_ITEMS.
 */
export function evaluateReturnEligibility(record: unknown, { requireLines = true } = {}) {
  const refuse = (code: ReturnCode, message: string) => ({ eligible: false, code, message });
  const sale = normalizeSaleSnapshot(record);
  const isPaid = PAID.includes(sale.paymentState) || sale.buyerPaid;
  if (!sale.id) return refuse('SALE_NOT_FOUND', 'Original sale not found');
  if (isVoidStatus(sale.paymentState)) return refuse('SALE_VOIDED', 'Cannot return items from a voided sale');
  if (sale.paymentState === 'refunded')
    return refuse('SALE_FULLY_REFUNDED', 'This sale has already been fully returned');
  // A fulfillment status decides alone where there is one. Payment stands in only when it is
  // empty, so a paid sale whose status is 'pending' is refused.
  if (!(sale.fulfillmentStatus ? HANDED_OVER.includes(sale.fulfillmentStatus) : isPaid)) {
    return refuse('SALE_INELIGIBLE_FULFILLMENT', 'Only completed take-now sales and delivered sales can be returned');
  }
  if (isCodPaymentMethodName(sale.paymentMethod) && !isPaid)
    return refuse('INELIGIBLE_SALE', 'Unpaid cash on delivery can only be cancelled');
  // Cash paid beside a cheque that hasn't cleared makes the counted sum positive, and the sale
  // stays returnable for that part.
  if (hasCheque(sale) && sale.chequeStatus !== 'cleared' && countedPaidCents(sale) === 0) {
    return refuse(
      'INELIGIBLE_SALE',
      `This cheque ${CHEQUE_FATES[sale.chequeStatus] ?? 'has not cleared'}. No cash is handed back.`,
    );
  }
  if (!isPaid && !isOnAccountPaymentMethod(sale.paymentMethod))
    return refuse('SALE_INELIGIBLE_FULFILLMENT', 'Only paid completed sales can be returned');
  if (requireLines && sale.lines.length === 0) return refuse('NO_ITEMS', 'Sale has no returnable lines');
  return { eligible: true, code: RETURN_CODES.ELIGIBLE, message: '' };
}

/** Null unless a cheque that has cleared paid the sale. */
export function clearedChequeRefundChoice(record: unknown) {
  const { chequeStatus, walkIn } = normalizeSaleSnapshot(record);
  if (chequeStatus !== 'cleared') return null;
  // The first method is also the default, so the order of these lists matters.
  const methods = walkIn ? (['cash'] as const) : (['store_credit', 'cash'] as const);
  return { methods, defaultMethod: methods[0] };
}

export function resolveEscrowRefundPath({
  storeFundsStatus: funds,
  escrowStatus: escrow,
  payoutStatus,
}: ReturnSaleSnapshot) {
  // Held money is tested first, so it is reversed in escrow even when the payout status is 'paid'.
  if (funds === 'in_escrow' || escrow === 'held' || escrow === 'held_in_escrow') return 'escrow_reversal';
  return payoutStatus === 'paid' || (funds === 'received' && escrow === 'released') ? 'finance_review' : 'standard';
}

export interface RefundWish {
  requestedRefundMethod?: string | null;
  providerSupported?: boolean;
  allowOverride?: boolean;
  refundFailed?: boolean;
}

interface TenderVerdict {
  method: string;
  status?: 'pending' | 'needs_override' | 'finance_review';
  override?: true;
  invalidReason?: string;
}

export function resolveRefundTender({ sale, ...wish }: RefundWish & { sale: ReturnSaleSnapshot }) {
  // A verdict without a status is one that can be completed at once; 'pending' is the one that
  // needs the provider.
  const { status = 'completed', ...verdict } = tenderVerdict(sale, wish);
  const originalTender = sale.paymentMethod || 'cash';
  return {
    ...verdict,
    status,
    originalTender,
    needsProvider: status === 'pending',
    escrowPath: resolveEscrowRefundPath(sale),
  };
}

function tenderVerdict(sale: ReturnSaleSnapshot, wish: RefundWish): TenderVerdict {
  const original = sale.paymentMethod || 'cash';
  const word = wordOf(wish.requestedRefundMethod);
  const asked = word === '' || word === 'original' ? original : word;
  // The original method is always known, even if no list here names it, so a refund by the same
  // tender isn't turned away.
  const isKnown =
    [original, 'cash', 'replacement', 'cheque', ...CREDIT, ...PROVIDERS].includes(asked) ||
    isOnAccountPaymentMethod(asked) ||
    isCodPaymentMethodName(asked);
  if (!isKnown) return { method: asked, invalidReason: 'Choose store credit or cash' };
  if (sale.walkIn && CREDIT.includes(asked)) return { method: 'store_credit', invalidReason: WALK_IN_CREDIT_MESSAGE };
  if (resolveEscrowRefundPath(sale) === 'finance_review') return { method: 'finance_review', status: 'finance_review' };
  // A card sale asked for in cash stays on the card as 'pending'. It turns to cash only with
  // allowOverride and a provider that can't refund or has failed to. An undefined
  // providerSupported counts as supported.
  if (PROVIDERS.includes(original) && [original, 'cash', 'store_credit'].includes(asked)) {
    const isUnsupported = wish.providerSupported === false;
    if (asked !== original && wish.allowOverride && (isUnsupported || wish.refundFailed))
      return { method: asked, override: true };
    return { method: original, status: isUnsupported ? 'needs_override' : 'pending' };
  }
  if (asked === 'replacement') return { method: asked };
  // This tests the word as asked, not the resolved method. A blank wish on a cash sale with a
  // cleared cheque would otherwise pass for a request for cash, and a known customer would miss
  // the store credit default.
  if (sale.chequeStatus === 'cleared') return { method: sale.walkIn || word === 'cash' ? 'cash' : 'store_credit' };
  return { method: asked === 'store_credit' || CREDIT.includes(original) ? 'store_credit' : asked };
}

export function returnQuantityStep(line: { isFractional?: boolean; minSellQuantity?: number | null }): number {
  const least = line.minSellQuantity ?? 0;
  if (!line.isFractional) return 1;
  // A least quantity of 0.25 is itself the step; one of 2, or none, gives 0.1.
  return least > 0 && least < 1 ? least : 0.1;
}
