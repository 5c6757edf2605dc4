/*
 * Turns the money on a sale into timeline steps and sums those steps into the paid breakdown.
 * Steps come from four sources: ledger rows, shares of payments applied to the sale, uses of store
 * credit, and promotions in the sale's metadata. A payment told by its shares must have its id in
 * allocationPaymentCreditIds, or the ledger steps tell the same money again. The breakdown works
 * on finished steps, so it relies on the tender key, tone and reversedLater mark that the builders
 * set.
 */
import { chequeStatus, isMoneyRow } from '@/lib/receivables/credit-balance';
import {
  changeDepositedToStoreCreditAmounts,
  isChangeDepositedToStoreCredit,
  timeOf,
} from '@/lib/receivables/running-balance';
import type { SalePaymentApplication, SaleUseCreditApplication } from '@/lib/receivables/sale-payments';
import { signedCents, sumCents } from '@/lib/sales/cents';
import { isStoreCreditAppliedDebit } from '@/lib/sales/sale-charge';
import { MONEY_KINDS } from '@/lib/sales/tenders';
import { isVoidReversalNote } from '@/lib/sales/void-rules';
import { groupBy } from '@/lib/values/group-by';
import { trimmedText, wordOf } from '@/lib/values/words';
import { buildChequeTenderTimelineEvents, chequeStepTitle, defaultTimelineDate } from './cheque-steps';
import { formatOrderTimelineDetail, isOfType, type LedgerRows, sizeOf } from './ledger';
import {
  type FormatDate,
  joinFacts,
  type LedgerTimelineRow,
  type OrderTimelineEvent,
  type PaidTenderLine,
  PLAIN_STEP,
  type TimelineTone,
} from './records';
import { modeOfTender, settledAs, settlementModeForLedgerRow } from './settlement-modes';
import { promotionCentsOf, type SaleMetadata } from './totals';

export const tenderTitleForKey = (key: string, status?: string | null): string =>
  key === 'cheque' ? chequeStepTitle(status) : modeOfTender(key).label;

/** No step tells this money, as nobody put it on the sale. */
export const COVERED_KEY = 'covered';

const SUM_LABELS = new Map([
  ['account_applied', 'Account payments'],
  [COVERED_KEY, 'Covered by other payments'],
]);

export const paidBreakdownShortLabel = (key: string): string => SUM_LABELS.get(key) ?? tenderTitleForKey(key);

const NOTE_TENDERS = [
  [/voucher/, 'voucher'],
  [/coupon/, 'coupon'],
  [/bank[ _]transfer/, 'bank_transfer'],
  [/card|visa/, 'card'],
  [/refund|returned to customer/, 'refund'],
] as const;

/**
 * The patterns are tried from the top and the first match wins, so a note that has both card and
 * refund in it gives card.
 */
export const inferTenderKeyFromNotes = (notes: string | null): string | null =>
  NOTE_TENDERS.find(([words]) => words.test(wordOf(notes)))?.[1] ?? null;

const TYPE_TENDERS = new Map([
  ['mobile_money', 'momo'],
  ['momo', 'momo'],
  ['cheque', 'cheque'],
  ['credit', 'store_credit'],
]);

/**
 * The notes outrank the type: a mobile_money row whose notes speak of a bank transfer becomes
 * bank_transfer. A type that is not in the map counts as cash.
 */
export const tenderKeyFromLedgerType = (type: string | null, notes: string | null): string =>
  inferTenderKeyFromNotes(notes) ?? TYPE_TENDERS.get(wordOf(type)) ?? 'cash';

function toneOfTender(key: string): TimelineTone {
  if (key === 'refund') return 'danger';
  if (key === 'cheque') return 'warning';
  return ['change_credit', 'store_credit', 'coupon', 'voucher'].includes(key) ? 'neutral' : 'success';
}

export const NOT_COUNTED_DETAIL = 'Not counted toward this order total';

export interface LedgerStepsInput {
  saleId: string;
  ledgerRows: LedgerRows;
  /** Rows whose money the steps of their shares tell. */
  allocationPaymentCreditIds?: ReadonlySet<string>;
  formatDate?: FormatDate;
  checkoutSaleFullyPaid?: boolean;
}

export const buildLedgerTenderPaymentEvents = (input: LedgerStepsInput): OrderTimelineEvent[] =>
  input.ledgerRows.filter((row) => sizeOf(row) > 0).flatMap((row) => stepsOfRow(row, input));

function stepsOfRow(row: LedgerTimelineRow, input: LedgerStepsInput): OrderTimelineEvent[] {
  // The settlement mode is spread first so that the fields after it win. The prefix goes into the
  // id, which keeps steps of different kinds apart in the list.
  const step = (prefix: string, mode: string): OrderTimelineEvent => ({
    ...settledAs(mode),
    id: prefix + row.id,
    at: row.createdAt,
    detail: formatOrderTimelineDetail(row.notes, input.saleId, input.checkoutSaleFullyPaid),
    amountCents: sizeOf(row),
    tone: toneOfTender(settledAs(mode).tenderKey),
    actorName: row.actorName,
    creditTransactionId: row.id,
  });
  const isShared = input.allocationPaymentCreditIds?.has(row.id);
  const ownMode = settlementModeForLedgerRow(row, { voidReversal: isVoidReversalNote(row.notes) });

  // The special cases must be tested before the plain types. Further down a debit gets no step at
  // all and a credit gets only the general one, so the more exact title and detail would be lost.
  if (isStoreCreditAppliedDebit(row)) return [step('tender-sc-', 'step.store_credit_applied')];
  if (isChangeDepositedToStoreCredit(row))
    return [{ ...step('tender-chg-', 'step.change_to_credit'), detail: NOT_COUNTED_DETAIL }];
  // A shared cheque is left to the steps of its shares, like the shared money rows below.
  if (isOfType(row, 'cheque')) return isShared ? [] : buildChequeTenderTimelineEvents(row, input.formatDate);
  if (isMoneyRow(row)) {
    // The sign tells the direction: a payment row above zero is money handed back. A payment of
    // 500 is titled and coloured as a refund, while one of -500 takes its tender from the notes
    // and type.
    const isPaidOut = isOfType(row, 'payment') && signedCents(row.amountCents) > 0;
    const tender = isPaidOut ? 'refund' : tenderKeyFromLedgerType(row.type, row.notes);
    return isShared
      ? []
      : [{ ...step('tender-', ownMode), title: tenderTitleForKey(tender), tone: toneOfTender(tender) }];
  }
  // Only a credit below zero lowers what the customer owes here, so a credit above zero gives no
  // step.
  if (isOfType(row, 'credit')) return row.amountCents < 0 ? [step('tender-credit-', 'ledger.credit')] : [];
  // Plain debits and adjustments are not tenders. A type that none of the tests knows still gets a
  // general step, so its money does not vanish from the timeline.
  return isOfType(row, 'debit', 'adjustment') ? [] : [step('tender-generic-', ownMode)];
}

interface AllocationStepsInput {
  applications: readonly SalePaymentApplication[];
  saleId: string;
  saleCreatedAt: string;
  formatDate?: FormatDate;
}

export const buildAllocationTenderTimelineEvents = (input: AllocationStepsInput): OrderTimelineEvent[] =>
  input.applications.filter((share) => sizeOf(share) > 0).flatMap((share) => stepsOfShare(share, input));

/** Money that was paid before the sale is told when it reached the sale. */
function latestInstant(floor: string, ...candidates: (string | null)[]): string {
  // Missing instants are dropped. For a sale made at 10:00, money paid at 09:00 is placed at
  // 10:00, and money linked at 11:00 stays at 11:00. The floor stands last, so on a tie the
  // candidate's own text is kept.
  const instants = [...candidates, floor].filter((instant): instant is string => Boolean(instant));
  return instants.reduce((latest, next) => (timeOf(next) > timeOf(latest) ? next : latest), instants[0] ?? floor);
}

/**
 * A link made within a minute of the payment counts as part of it and gets no line of its own.
 */
const LINKED_LATER_MS = 60_000;

function shareFactLines(share: SalePaymentApplication, saleId: string, formatDate: FormatDate): string[] {
  const { paymentType, paymentNotes, paymentCreatedAt: paidAt, allocationCreatedAt: linkedAt } = share;
  const tender =
    wordOf(paymentType) === 'cheque' ? 'Cheque' : tenderTitleForKey(tenderKeyFromLedgerType(paymentType, paymentNotes));
  const note = formatOrderTimelineDetail(paymentNotes, saleId);
  // Lines without content are left as falsy values and fall out at the final filter. The server
  // note of a reversed share is held back here, because the reversal step uses it as its detail.
  return [
    joinFacts(
      `${tender} payment${paidAt ? ` received ${formatDate(paidAt)}` : ''}`,
      share.paymentRecordedByLabel && `recorded by ${share.paymentRecordedByLabel}`,
    ),
    linkedAt &&
      Math.abs(timeOf(linkedAt) - timeOf(paidAt)) > LINKED_LATER_MS &&
      joinFacts(`Linked to this order ${formatDate(linkedAt)}`, share.recordedByLabel && `by ${share.recordedByLabel}`),
    note && `Note: ${note}`,
    share.status !== 'reversed' && trimmedText(share.serverNote),
  ].filter((line): line is string => Boolean(line));
}

/**
 * Gives a share that is not a cheque one step, plus a second one if it was reversed. A cheque
 * share can have several steps, which come from the same builder that serves the ledger rows.
 */
function stepsOfShare(share: SalePaymentApplication, input: AllocationStepsInput): OrderTimelineEvent[] {
  const { saleId, saleCreatedAt, formatDate = defaultTimelineDate } = input;
  const { allocationId, creditTransactionId, chequeDetails } = share;
  const isReversed = share.status === 'reversed';
  // Without its own link time, a share counts as linked when the payment was made.
  const linkedAt = trimmedText(share.allocationCreatedAt) ?? share.paymentCreatedAt;
  const facts = shareFactLines(share, saleId, formatDate);
  const id = `tender-alloc-${allocationId}`;
  // amountCents is what this share brings to the sale, while sourcePaymentCents is the size of the
  // signed amount it carries, with zero turned into null. These fields are common to all steps of
  // the share.
  const ofShare = {
    amountCents: sizeOf(share),
    sourcePaymentCents: Math.abs(signedCents(share.signedAmountCents)) || null,
    actorName: share.recordedByLabel,
    creditTransactionId,
    allocationId,
  };
  const reversal: OrderTimelineEvent = {
    ...settledAs('allocation.reversed'),
    ...ofShare,
    id: `tender-alloc-rev-${allocationId}`,
    at: latestInstant(saleCreatedAt, share.allocationUpdatedAt, linkedAt),
    detail:
      trimmedText(share.serverNote) ?? 'No longer applied to this order. The payment stays on the customer account.',
    tone: 'warning',
    tenderKey: 'refund',
  };

  if (wordOf(share.paymentType) !== 'cheque') {
    // The first step of a reversed share stays in the story but is marked reversedLater, which
    // makes isStandingPayment leave its money out of the breakdown.
    const step: OrderTimelineEvent = {
      ...settledAs(share.status === 'pending' ? 'allocation.pending' : 'allocation.applied'),
      ...ofShare,
      id,
      at: latestInstant(saleCreatedAt, linkedAt),
      detail: null,
      detailLines: facts,
      tone: 'success',
      reversedLater: isReversed,
    };
    return isReversed ? [step, reversal] : [step];
  }
  // The share is given the shape of a ledger row so that the cheque builder can read it. Its id is
  // that of the credit transaction, and the ids are replaced by ones of the allocation below.
  const cheque = { ...ofShare, id: creditTransactionId, createdAt: share.paymentCreatedAt ?? '', chequeDetails };
  // The cheque step is spread after the common fields, so its own values win. Only the first step
  // carries the facts and the bare id; the next ones end in -1, -2 and so on, which keeps the ids
  // unique.
  const steps = buildChequeTenderTimelineEvents(cheque, formatDate).map((step, index) => ({
    ...ofShare,
    ...step,
    id: index === 0 ? id : `${id}-${index}`,
    at: latestInstant(saleCreatedAt, step.at, linkedAt),
    detailLines: [...(step.detailLines ?? []), ...(index === 0 ? facts : [])],
    reversedLater: isReversed && step.chequeStatus === 'cleared',
  }));
  // A reversal is told only for a cheque that had cleared, in line with reversedLater, which marks
  // just the cleared step.
  return isReversed && chequeStatus(chequeDetails) === 'cleared' ? [...steps, reversal] : steps;
}

export function buildUseCreditTimelineEvents({
  rows,
}: {
  rows: readonly SaleUseCreditApplication[];
}): OrderTimelineEvent[] {
  return rows
    .filter((row) => sizeOf(row) > 0)
    .map((row) => ({
      ...PLAIN_STEP,
      ...settledAs('step.store_credit_applied'),
      id: `tender-use-credit-${row.id}`,
      at: row.createdAt ?? '',
      amountCents: sizeOf(row),
      actorName: row.recordedByLabel,
    }));
}

/**
 * Promotions are read from the sale's metadata, not from the ledger, so their steps take the time
 * of the sale itself. Only a coupon shows its code, and a promotion worth nothing gives no step.
 */
export function buildPromoTenderTimelineEvents(sale: {
  saleId: string;
  saleCreatedAt: string;
  metadata?: SaleMetadata;
}): OrderTimelineEvent[] {
  const code = trimmedText(sale.metadata?.coupon_code ?? sale.metadata?.couponCode);
  return (['coupon', 'voucher'] as const)
    .map((key) => ({
      ...PLAIN_STEP,
      ...settledAs(`step.${key}`),
      id: `tender-${key}-${sale.saleId}`,
      at: sale.saleCreatedAt,
      detail: key === 'coupon' && code ? `Code ${code}` : null,
      amountCents: promotionCentsOf(sale.metadata, key),
    }))
    .filter(({ amountCents }) => amountCents > 0);
}

export const EXTRA_PAID_TENDER_KEYS = ['voucher', 'coupon', 'bank_transfer', 'account_applied', COVERED_KEY];
const PAID_TENDER_KEYS: readonly string[] = [...MONEY_KINDS, 'store_credit', ...EXTRA_PAID_TENDER_KEYS];

/** Money that stands: not taken back, and of a cheque only its clearing. */
export const isStandingPayment = (event: OrderTimelineEvent): boolean =>
  event.kind === 'tender_payment' && !event.reversedLater && (event.tenderKey !== 'cheque' || event.tone === 'success');

export function summarizePaidBreakdownFromTimeline(
  events: readonly OrderTimelineEvent[],
  { ledgerRows = [], hasGrown = false }: { ledgerRows?: LedgerRows; hasGrown?: boolean } = {},
): PaidTenderLine[] {
  // The amounts of change put on store credit are gathered from the ledger rows and from the
  // steps, so either source is enough to recognise them.
  const change = new Set([
    ...changeDepositedToStoreCreditAmounts(ledgerRows),
    ...events.filter(({ tenderKey }) => tenderKey === 'change_credit').map(sizeOf),
  ]);
  // Kept change is recognised by its amount alone. With 500 of change deposited, an
  // account_applied step of 500 is left out and one of 700 is counted. For a sale that has grown
  // the test is off, and both count.
  const isKeptChange = (event: OrderTimelineEvent) =>
    !hasGrown && event.tenderKey === 'account_applied' && change.has(sizeOf(event));
  const paid = events.filter((event) => isStandingPayment(event) && !isKeptChange(event));
  // Steps of one tender key become one line. A key outside PAID_TENDER_KEYS is dropped here even
  // if its steps passed the filter, so a new tender must be listed there to show up.
  return [...groupBy(paid, ({ tenderKey }) => tenderKey)]
    .map(([key, steps]) => ({ key, label: paidBreakdownShortLabel(key), cents: sumCents(steps, sizeOf) }))
    .filter(({ key, cents }) => cents > 0 && PAID_TENDER_KEYS.includes(key))
    .sort((a, b) => a.label.localeCompare(b.label));
}
