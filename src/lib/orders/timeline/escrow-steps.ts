/*
 * Makes payment steps for money that the ledger rows don't tell: what the checkout took, and what
 * a payment service holds or has released. The payment method and sale channel decide which kind
 * fits, and the ledger is looked at first so that a payment with its own row isn't told again.
 * Where a held payment and an ordinary payment step describe the same money, the ordinary one is
 * dropped. That relies on the `escrow-` and `tender-` id prefixes.
 */
import { changeDepositedToStoreCreditCents, isChangeDepositedToStoreCredit } from '@/lib/receivables/running-balance';
import type { SalePaymentApplication } from '@/lib/receivables/sale-payments';
import { sumCents, wholeCents } from '@/lib/sales/cents';
import { escrowTenderKeyForSale, escrowTimelineTitle } from '@/lib/sales/escrow-titles';
import { creditAppliedCentsFromMetadata } from '@/lib/sales/part-paid';
import { isChargedByProvider, isCodPaymentMethodName, PAID_AT_ONCE } from '@/lib/sales/payment-methods';
import { isLegacyPartialPaymentDebit } from '@/lib/sales/sale-charge';
import { trimmedText, wordOf } from '@/lib/values/words';
import {
  clearedPaidCentsFromLedger,
  isClearedCheque,
  isOfType,
  type LedgerRows,
  ledgerCollectionTowardSaleCents,
  sizeOf,
  storeCreditAppliedCentsFromRows,
} from './ledger';
import { type OrderTimelineEvent, PLAIN_STEP } from './records';
import { settledAs } from './settlement-modes';
import { tenderTitleForKey } from './tender-steps';
import type { SaleMetadata } from './totals';

// Money that no ledger row tells: what was paid at the checkout, and what the payment service holds of it.

type Text = string | null | undefined;

interface PaidHow {
  paymentMethod?: Text;
  saleChannel?: Text;
}

/**
 * Brings spellings to one form before the lookup: `mobile-money` and `momo` both become
 * `mobile_money`. The anchors keep a longer name that contains "momo" unchanged.
 */
const methodOf = (sale: PaidHow) =>
  wordOf(sale.paymentMethod)
    .replaceAll('-', '_')
    .replace(/^momo$/, 'mobile_money');
const isDirectTender = (sale: PaidHow) => PAID_AT_ONCE.includes(methodOf(sale));

/**
 * "marketplace" may stand anywhere in the channel, but "online" must be the whole of it.
 */
export const isEscrowTimelineEligibleSale = (sale: PaidHow): boolean =>
  isChargedByProvider(sale.paymentMethod) || /marketplace|^online$/.test(wordOf(sale.saleChannel));

/**
 * Debits, adjustments and credits aren't payments, and a cheque is one only once it has cleared.
 * Change put on store credit is left out too, or it would hide the checkout payment it came from.
 */
export const hasExplicitSaleLinkedPaymentLedgerRow = (rows: LedgerRows): boolean =>
  rows.some(
    (row) =>
      sizeOf(row) > 0 &&
      !isChangeDepositedToStoreCredit(row) &&
      (isClearedCheque(row) || !isOfType(row, 'cheque', 'debit', 'adjustment', 'credit')),
  );

type PaidSale = PaidHow & { totalCents: number; ledgerRows: LedgerRows };

export function saleHeaderPaidTowardOrderCents(sale: PaidSale & { owedCents?: number }): number {
  // A method that isn't paid at once, or an amount still owed, means that the header proves
  // nothing.
  if (!isDirectTender(sale) || wholeCents(sale.owedCents) > 0) return 0;
  // Cleared ledger money goes first; where it is 0, the sale counts as paid in full.
  return clearedPaidCentsFromLedger(sale.totalCents, sale.ledgerRows) || wholeCents(sale.totalCents);
}

export function shouldSkipEscrowSettlementTimelineEvent(
  sale: PaidSale & { applications: readonly SalePaymentApplication[] },
): boolean {
  const shared = sumCents(sale.applications, (share) =>
    share.status === 'applied' ? wholeCents(share.amountCents) : 0,
  );
  // Money that other steps already tell. With a total of 10000, shares of 4000 and ledger
  // collections of 6000 leave nothing for an escrow step to add.
  const told = shared + ledgerCollectionTowardSaleCents(sale.ledgerRows);
  // Nobody holds money that is collected at the door.
  const isHeld = isEscrowTimelineEligibleSale(sale) && !isCodPaymentMethodName(sale.paymentMethod);
  return !isHeld || told >= wholeCents(sale.totalCents);
}

export function escrowSettlementTimelineAt(sale: {
  storeFundsReceived: boolean;
  storeFundsReceivedAt?: Text;
  buyerPaidAt?: Text;
  createdAt: string;
}): string {
  const receivedAt = trimmedText(sale.storeFundsReceivedAt) ?? trimmedText(sale.buyerPaidAt);
  // The received or paid time counts only once the funds have reached the store; until then the
  // step stands at the time of the sale.
  return (sale.storeFundsReceived && receivedAt) || sale.createdAt;
}

export function buildEscrowSettlementTimelineEvent(
  sale: PaidHow & {
    saleId: string;
    at: string;
    storeFundsStatus: Text;
    storeFundsReceived: boolean;
    amountPaidCents: number;
  },
): OrderTimelineEvent | null {
  const status = wordOf(sale.storeFundsStatus);
  // Null when the sale can't have held money or has no usable status, so the caller must allow for
  // no step.
  if (!isEscrowTimelineEligibleSale(sale) || !status || status === 'not_applicable') return null;
  const step = { ...PLAIN_STEP, id: `escrow-${sale.saleId}`, at: sale.at };
  const tenderKey = escrowTenderKeyForSale(sale);
  // An amount of 0 becomes null, so the step carries no amount rather than a payment of nothing.
  const moneyStep = (mode: string, state: Parameters<typeof escrowTimelineTitle>[1]): OrderTimelineEvent => ({
    ...step,
    ...settledAs(mode),
    title: escrowTimelineTitle(tenderKey, state),
    tenderKey,
    amountCents: wholeCents(sale.amountPaidCents) || null,
    tone: state === 'released' ? 'success' : 'warning',
  });
  // The received flag wins over the status, so this goes before the held states. The id still
  // starts with `escrow-`, which isEscrowStep needs.
  if (sale.storeFundsReceived || status === 'received' || status === 'paid_out')
    return { ...moneyStep('funds.released_to_store', 'released'), id: `escrow-released-${sale.saleId}` };
  if (status === 'held_in_escrow' || status === 'in_escrow') return moneyStep('funds.held_in_escrow', 'held');
  if (status === 'awaiting_buyer_confirmation') return moneyStep(`funds.${status}`, 'awaiting_buyer');
  // These states set no amount or escrow title here, and a status that isn't known gives no step.
  return ['queued', 'disputed', 'failed'].includes(status) ? { ...step, ...settledAs(`funds.${status}`) } : null;
}

export const isEscrowStep = ({ kind, id }: OrderTimelineEvent): boolean =>
  kind === 'tender_payment' && id.startsWith('escrow-');

export function dedupeEscrowOverlayTenderSteps(events: readonly OrderTimelineEvent[]): OrderTimelineEvent[] {
  // Checked for each method, so a held card payment doesn't hide a mobile money one.
  const held = ['momo', 'card'].filter((key) => events.some((event) => isEscrowStep(event) && event.tenderKey === key));
  // The title has to be the plain one for its method: a step with another title says something
  // more and is kept.
  const isToldByEscrow = ({ kind, id, tenderKey = '', title }: OrderTimelineEvent) =>
    kind === 'tender_payment' &&
    id.startsWith('tender-') &&
    held.includes(tenderKey) &&
    title.trim() === tenderTitleForKey(tenderKey);
  return events.filter((event) => !isToldByEscrow(event));
}

export function buildSynthesizedTenderEvent(tender: {
  saleId: string;
  saleCreatedAt: string;
  paymentMethod?: Text;
  amountCents: number;
  sourcePaymentCents?: number | null;
  detail?: string | null;
}): OrderTimelineEvent {
  // A method that isn't paid at once is told as cash.
  return {
    ...settledAs(`method.${isDirectTender(tender) ? methodOf(tender) : 'cash'}`),
    id: `tender-synth-${tender.saleId}`,
    at: tender.saleCreatedAt,
    detail: tender.detail ?? null,
    amountCents: tender.amountCents,
    sourcePaymentCents: tender.sourcePaymentCents ?? null,
    actorName: null,
    tone: 'success',
  };
}

interface CheckoutTender extends PaidSale {
  saleId: string;
  saleCreatedAt: string;
  saleOwedCents: number;
  metadata?: SaleMetadata;
  useCreditAllocCents?: number;
  changeDueCents?: number | null;
  amountReceivedCents?: number | null;
  /** What the checkout took, of an order that was edited since: its total says nothing of that any more. */
  takenCents?: number;
}

export function buildSynthesizedSaleTenderTimelineEvents(sale: CheckoutTender): OrderTimelineEvent[] {
  const { ledgerRows, metadata } = sale;
  // The debit for the rest of a part payment tells what the checkout did not take.
  const leftToPay = sumCents(ledgerRows.filter(isLegacyPartialPaymentDebit), sizeOf);
  // One real payment row is enough to stop here, as a made-up step beside it would tell the money
  // twice.
  if (hasExplicitSaleLinkedPaymentLedgerRow(ledgerRows)) return [];
  if (sale.takenCents) {
    // After an edit that brings the total from 10000 to 8000, the step shows 8000 paid out of
    // 10000 handed over. If the total rose to 12000 instead, it shows the 10000 taken and no
    // larger source.
    const amountCents = Math.min(sale.takenCents, wholeCents(sale.totalCents));
    const sourcePaymentCents = sale.takenCents > amountCents ? sale.takenCents : null;
    return [buildSynthesizedTenderEvent({ ...sale, amountCents, sourcePaymentCents })];
  }
  // Something is owed and no debit says how much was left, so the amount paid at the checkout
  // can't be worked out.
  if (sale.saleOwedCents > 0 && leftToPay === 0) return [];

  // Two records of the same later credit, hence the larger and not the sum. It is then taken off
  // the metadata's credit to find what was used at the checkout itself.
  const creditLater = Math.max(wholeCents(metadata?.useCreditSettledCents), wholeCents(sale.useCreditAllocCents));
  const creditAtCheckout = Math.max(
    creditAppliedCentsFromMetadata(metadata) - creditLater,
    storeCreditAppliedCentsFromRows(ledgerRows),
  );
  // Store credit that came later paid the rest of a part payment, where there is one.
  const amountCents = saleHeaderPaidTowardOrderCents(sale) - creditAtCheckout - (leftToPay || creditLater);
  // A total of 10000 with 1000 of credit at the checkout and a debit of 4000 leaves 5000 as
  // tendered. At 0 or below, no tender is left to tell.
  if (amountCents <= 0) return [];

  // The first source that isn't 0 wins, with the ledger ahead of the sale's metadata. `newCredit`
  // is passed over for a part payment, so it isn't read as change there.
  const changeKept =
    changeDepositedToStoreCreditCents(ledgerRows) ||
    (metadata?.isPartial === true ? 0 : wholeCents(metadata?.newCredit)) ||
    wholeCents(metadata?.creditDeposit) ||
    wholeCents(sale.changeDueCents);
  const received = wholeCents(sale.amountReceivedCents);
  // For 6000 to pay, 10000 received is what was handed over. If the amount received is no more
  // than 6000, kept change of 500 makes it 6500.
  const handedOver = received > amountCents ? received : amountCents + changeKept;
  return [
    buildSynthesizedTenderEvent({
      ...sale,
      amountCents,
      sourcePaymentCents: handedOver > amountCents ? handedOver : null,
    }),
  ];
}
