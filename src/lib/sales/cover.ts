/*
 * Splits ticket totals into parts such as received, held, credit used and still due, and leaves
 * what remains as a figure to review. A part return is taken off first, and the net ticket is then
 * measured against its ledger snapshot, found by ticket id. Covers compare all of a customer's
 * open tickets with the account's due, so they have to be worked out beforehand and passed in;
 * without them the due comes from the ledger alone. The headers, summary, reconciliation and list
 * filter build on the same ticket functions, so a change to one of those moves several figures at
 * once.
 */
import { storeInstantMillis } from '@/lib/dates/store-instant';
import { isPaidLast } from '@/lib/orders/fulfillment-stages';
import { applyCustomerDueCover, compareDebtLines } from '@/lib/receivables/debt-lines';
import {
  isDebitRow,
  isLedgerDebtSaleMethod,
  ledgerDebtSaleOwedFromSnapshot,
  returnDebtReductionsCents,
} from '@/lib/receivables/sale-debt';
import { groupBy } from '@/lib/values/group-by';
import { wordOf } from '@/lib/values/words';
import { sumCents, wholeCents } from './cents';
import { heldBesideAccount } from './held-funds';
import { isOnAccountPaymentMethod } from './payment-methods';
import { storeCreditLinkedCents } from './sale-charge';
import { openChequeCents, owedBeforeChequesCents, type SaleLedgerSnapshot } from './sale-due';
import { isSaleExcludedFromOutstanding, matchesSalesMoneyView, type SalesMoneyView } from './sale-money';

// What of a ticket's total came in, what store credit paid, what is still due, and what nothing explains.

export interface SalesCoverTicket {
  id: string;
  customerId: string | null;
  totalCents: number;
  amountPaidCents: number;
  creditAppliedCents: number;
  /** What a wallet paid and waits to be paid out, also for what has come back since. */
  heldCents?: number;
  /** Of what was ordered and not supplied, what nobody paid. */
  unpaidShortSupplyCents?: number;
  paymentMethod: string | null;
  paymentStatus?: string | null;
  orderStatus?: string | null;
  fulfillmentStatus?: string | null;
  displayStatusKey?: string | null;
  storeFundsReceived: boolean;
  createdAt: number | string;
  metadata?: Readonly<Record<string, unknown>>;
  moneyStatusLabel?: string;
}

export interface SalesTicketCover {
  remainingCents: number;
  /** The part of the ticket that the account's balance doesn't carry. */
  coveredCents: number;
  coveredByCredit: boolean;
  /**
   * What took the covered part off: 'no_debit' where the ticket's ledger has no debit row,
   * 'balance_lower' where it has one.
   */
  adjustment: 'none' | 'no_debit' | 'balance_lower';
}

type Ticket = SalesCoverTicket;
type Ledgers = ReadonlyMap<string, SaleLedgerSnapshot>;
type Covers = ReadonlyMap<string, SalesTicketCover>;

const hasOpenCheque = (ticket: Ticket, ledgers: Ledgers) => openChequeCents(ledgers.get(ticket.id)?.rows) > 0;

/**
 * A full refund is tested first, so that it counts as returned and not as cancelled. A part refund
 * stays open even where the exclusion check would drop it, because the goods that stayed still
 * need explaining.
 */
function classOf(ticket: Ticket) {
  const status = wordOf(ticket.paymentStatus);
  if (status === 'refunded') return 'returned';
  return status !== 'partially_refunded' && isSaleExcludedFromOutstanding(ticket) ? 'cancelled' : 'open';
}

/**
 * The status changes along with the total, so a net ticket passed in again comes back unchanged.
 * Callers can therefore hand over either form without the return coming off twice. A 7800 ticket
 * with 4333 returned becomes one of 3467.
 */
export function salesNetOfPartialReturn<T extends Ticket>(ticket: T, ledgers: Ledgers): T {
  if (wordOf(ticket.paymentStatus) !== 'partially_refunded') return ticket;
  const [returned, total] = [wholeCents(ledgers.get(ticket.id)?.returnedCents), wholeCents(ticket.totalCents)];
  // A return that equals or exceeds the total is not taken off here, so a reduced total stays
  // above zero.
  if (returned === 0 || returned >= total) return ticket;
  return {
    ...ticket,
    totalCents: total - returned,
    paymentStatus: ticket.storeFundsReceived ? 'completed' : 'pending',
  };
}

const notSuppliedOn = (net: Ticket): number =>
  Math.min(wholeCents(net.totalCents), wholeCents(net.unpaidShortSupplyCents));

/** On account, the ledger takes returned goods off the debt itself: off the net total they would come twice. */
function followUpDue(net: Ticket, ledgers: Ledgers): number {
  const ledger = ledgers.get(net.id);
  // Only the part of the return that the ledger has really taken off the debt is added back. With
  // 10,000 on account and 2500 returned in both records, the net 7500 goes in as 10,000 and the
  // ledger's own 2500 comes off once.
  const takenOff = isOnAccountPaymentMethod(net.paymentMethod)
    ? Math.min(wholeCents(ledger?.returnedCents), returnDebtReductionsCents(ledger?.rows))
    : 0;
  const total = wholeCents(net.totalCents);
  // The amount added back must not raise the due above the net total.
  return Math.min(total, owedBeforeChequesCents({ ...net, totalCents: total + takenOff }, ledgers));
}

export function salesTicketVerifiedCreditCents(ticket: Ticket, ledgers: Ledgers): number {
  const ledger = ledgers.get(ticket.id);
  const [atTill, later] = [storeCreditLinkedCents(ledger?.rows), wholeCents(ledger?.creditSettledCents)];
  // The ticket and the ledger can both record the same credit, so the larger figure counts and not
  // their sum: 3500 on each side is 3500, not 7000.
  const credit = Math.max(wholeCents(ticket.creditAppliedCents), atTill + later);
  // What was moved from returns is taken out of the credit here, because the cleared amount below
  // counts it as money received. Counting it in both would explain the same cents twice.
  return Math.min(wholeCents(ticket.totalCents), wholeCents(credit - wholeCents(ledger?.movedFromReturnsCents)));
}

export function salesTicketCountsAsOutstanding(ticket: Ticket, ledgers: Ledgers): boolean {
  const net = salesNetOfPartialReturn(ticket, ledgers);
  if (net.totalCents < 0 || isSaleExcludedFromOutstanding(net)) return false;
  // An open cheque leaves the ticket outstanding as long as something is due, whatever the sale's
  // own money status says. The exclusion check above has to come first, or a cancelled sale with a
  // cheque would count.
  if (hasOpenCheque(net, ledgers) && followUpDue(net, ledgers) > 0) return true;
  if (isLedgerDebtSaleMethod(net.paymentMethod) && ledgerDebtSaleOwedFromSnapshot(ledgers.get(net.id))) return true;
  return matchesSalesMoneyView(net.storeFundsReceived, 'outstanding', net);
}

export function salesTicketStillDueCents(ticket: Ticket, ledgers: Ledgers, covers?: Covers): number {
  const net = salesNetOfPartialReturn(ticket, ledgers);
  if (!salesTicketCountsAsOutstanding(net, ledgers)) return 0;
  // Covers are ignored while a cheque is open, so the full due stays visible until the cheque is
  // settled. The split into parts follows the same rule and has to change with this one.
  const cover = hasOpenCheque(net, ledgers) ? undefined : covers?.get(net.id);
  // A remaining amount of 0 is a real answer and must not fall through to the ledger's due; only a
  // missing cover does.
  return cover?.remainingCents ?? followUpDue(net, ledgers);
}

/** A cheque counts once it has cleared. What a wallet paid is in it, also while it is held. */
export function salesTicketClearedReceivedCents(ticket: Ticket, ledgers: Ledgers): number {
  const net = salesNetOfPartialReturn(ticket, ledgers);
  if (isSaleExcludedFromOutstanding(net)) return 0;
  const ledger = ledgers.get(net.id);
  // The most that money could have paid: the net total without goods that were not supplied and
  // without store credit.
  const payable = wholeCents(
    wholeCents(net.totalCents) - notSuppliedOn(net) - salesTicketVerifiedCreditCents(net, ledgers),
  );
  // The sale's paid figure may hold the later payments already: what is still due hasn't come in, whatever both add up to.
  const most = wholeCents(payable - salesTicketStillDueCents(net, ledgers));
  // On a 10,000 ticket with 5000 paid, 2000 collected later and 5000 still due, the records add up
  // to 7000 but the result is 5000. The due is taken without covers, so a cover doesn't turn
  // unpaid debt into money received.
  return Math.min(
    most,
    wholeCents(net.amountPaidCents) + wholeCents(ledger?.collectedCents) + wholeCents(ledger?.movedFromReturnsCents),
  );
}

const heldForTicket = (ticket: Ticket, ledgers: Ledgers): number =>
  heldBesideAccount(ticket.heldCents, ledgers.get(ticket.id)?.collectedCents);

/** Of its total, less what came back. */
const heldOnTicket = (ticket: Ticket, ledgers: Ledgers): number =>
  Math.min(heldForTicket(ticket, ledgers), salesTicketClearedReceivedCents(ticket, ledgers));

/** What has reached the outlet. */
const receivedOnTicket = (ticket: Ticket, ledgers: Ledgers): number =>
  salesTicketClearedReceivedCents(ticket, ledgers) - heldOnTicket(ticket, ledgers);

export const salesReceivedHeaderCents = (tickets: readonly Ticket[], ledgers: Ledgers): number =>
  sumCents(tickets, (ticket) => receivedOnTicket(ticket, ledgers));

/**
 * Unlike the held part of a ticket, this is not capped at what the ticket received. The header can
 * therefore be higher than the sum of those parts, for instance after goods came back.
 */
export const salesHeldHeaderCents = (tickets: readonly Ticket[], ledgers: Ledgers): number =>
  sumCents(tickets, (ticket) => heldForTicket(ticket, ledgers));

export const onAccountCoveredByExistingCredit = (ticket: Ticket, ledgers: Ledgers, accountDueCents: number): boolean =>
  accountDueCents <= 0 &&
  ticket.totalCents > 0 &&
  isOnAccountPaymentMethod(ticket.paymentMethod) &&
  !hasOpenCheque(ticket, ledgers) &&
  salesTicketClearedReceivedCents(ticket, ledgers) === 0;

/** Where a customer's open tickets add up to more than the account's Due, the difference comes off those that money pays first. */
export function salesCreditCoverByTicket(
  tickets: readonly Ticket[],
  ledgers: Ledgers,
  dueById: ReadonlyMap<string, number>,
  needingCover?: ReadonlySet<string>,
): Map<string, SalesTicketCover> {
  const covers = new Map<string, SalesTicketCover>();
  const open = [];
  for (const ticket of tickets) {
    const net = salesNetOfPartialReturn(ticket, ledgers);
    const accountDue = dueById.get(net.customerId ?? '');
    // A customer without a known due gets no cover at all, which leaves the ledger's due in force.
    // That differs from a due of 0, which can cover everything.
    if (accountDue === undefined || !salesTicketCountsAsOutstanding(net, ledgers)) continue;
    const pickableCents = followUpDue(net, ledgers);
    if (pickableCents > 0) {
      open.push({
        net,
        pickableCents,
        awaitingCents: 0,
        saleId: net.id,
        createdAt: storeInstantMillis(net.createdAt),
        isPaidLast: isPaidLast(net.fulfillmentStatus, net.paymentMethod),
      });
    } else if (
      salesTicketVerifiedCreditCents(net, ledgers) &&
      onAccountCoveredByExistingCredit(net, ledgers, accountDue)
    ) {
      // Nothing is left to pick, yet the ticket still reads as outstanding. This entry explains it
      // by credit, and as its adjustment is 'none', no cents go to the account parts.
      covers.set(net.id, {
        remainingCents: 0,
        coveredCents: net.totalCents,
        coveredByCredit: true,
        adjustment: 'none',
      });
    }
  }
  // Sorted before grouping, because the cover is dealt out in list order within a customer.
  open.sort(compareDebtLines);
  for (const [customerId, debts] of groupBy(open, ({ net }) => net.customerId)) {
    // The comparison with false matters: without a set the lookup gives undefined and the
    // account's due still caps the debts. Only a customer missing from a given set gets the
    // unlimited cap, under which nothing is covered.
    const cap = needingCover?.has(customerId) === false ? Number.MAX_SAFE_INTEGER : (dueById.get(customerId) ?? 0);
    for (const { net, pickableCents, coveredCents } of applyCustomerDueCover(debts, cap)) {
      const removal = ledgers.get(net.id)?.rows.some(isDebitRow) ? 'balance_lower' : 'no_debit';
      const adjustment = coveredCents > 0 ? removal : 'none';
      // At this point pickableCents is what the cover has left on the ticket, no longer the full
      // due that was pushed above.
      covers.set(net.id, { remainingCents: pickableCents, coveredCents, coveredByCredit: false, adjustment });
    }
  }
  return covers;
}

/**
 * The zero for each part and also the source of the type. A new part needs its own sum in the
 * reconciliation and a word in the terms below, or the printed sum no longer adds up.
 */
const NO_PARTS = {
  receivedCents: 0,
  heldCents: 0,
  creditUsedCents: 0,
  stillDueCents: 0,
  accountAdjustedCents: 0,
  noAccountDebitCents: 0,
  cancelledCents: 0,
  returnedCents: 0,
  notSuppliedCents: 0,
  needsReviewCents: 0,
};

/** The total is the sum of the other parts. */
export type TicketMoneyParts = typeof NO_PARTS & { totalCents: number };

export function salesTicketParts(ticket: Ticket, ledgers: Ledgers, covers?: Covers): TicketMoneyParts {
  const totalCents = wholeCents(ticket.totalCents);
  const kind = classOf(ticket);
  if (kind === 'cancelled') return { ...NO_PARTS, totalCents, cancelledCents: totalCents };
  if (kind === 'returned') return { ...NO_PARTS, totalCents, returnedCents: totalCents };
  const net = salesNetOfPartialReturn(ticket, ledgers);
  const cover = hasOpenCheque(net, ledgers) ? undefined : covers?.get(net.id);
  // A cover only moves cents between parts. If 2000 of a 4000 debt is covered, 2000 stays due and
  // 2000 goes to one of the two account parts, chosen by whether a debit was found.
  const others = {
    returnedCents: totalCents - wholeCents(net.totalCents),
    notSuppliedCents: notSuppliedOn(net),
    receivedCents: receivedOnTicket(net, ledgers),
    heldCents: heldOnTicket(net, ledgers),
    stillDueCents: salesTicketStillDueCents(net, ledgers, covers),
    noAccountDebitCents: cover?.adjustment === 'no_debit' ? cover.coveredCents : 0,
    accountAdjustedCents: cover?.adjustment === 'balance_lower' ? cover.coveredCents : 0,
  };
  const restCents = totalCents - sumCents(Object.values(others), (cents) => cents);
  // Credit that was given back, for goods that returned, fell short or were taken off the order, pays for none of the rest.
  const creditUsedCents = Math.min(salesTicketVerifiedCreditCents(net, ledgers), wholeCents(restCents));
  // The review part is whatever remains, so the parts add up to the total by construction. An
  // order of 2100 paid by credit and 1050 short has 1050 left after the short supply; credit takes
  // all of it and 0 is left to review.
  return { ...NO_PARTS, ...others, creditUsedCents, totalCents, needsReviewCents: restCents - creditUsedCents };
}

export function salesOutstandingSummary(
  tickets: readonly Ticket[],
  ledgers: Ledgers,
  covers: Covers,
  dueById: ReadonlyMap<string, number>,
  walkInIds: ReadonlySet<string> = new Set(),
) {
  const summary = { outstandingCents: 0, unmatchedCents: 0, walkInCents: 0 };
  for (const [customerId, owed] of groupBy(tickets, (ticket) => ticket.customerId?.trim() ?? '')) {
    const due = sumCents(owed, (ticket) => salesTicketStillDueCents(ticket, ledgers));
    // Without a customer account there is no balance to check against, so the whole due goes to
    // the walk-in figure.
    if (!customerId || walkInIds.has(customerId)) {
      summary.walkInCents += due;
      continue;
    }
    const capped = sumCents(owed, (ticket) => salesTicketStillDueCents(ticket, ledgers, covers));
    // The account's due caps the sum once more, since covers may be missing or lifted for a
    // customer. Tickets of 8000 against a due of 6000 give 6000 outstanding and 2000 unmatched.
    const confirmed = Math.min(capped, wholeCents(dueById.get(customerId)));
    summary.outstandingCents += confirmed;
    summary.unmatchedCents += due - confirmed;
  }
  return summary;
}

export function salesReconcileTickets(tickets: readonly Ticket[], ledgers: Ledgers, covers?: Covers) {
  const parts = tickets.map((ticket) => salesTicketParts(ticket, ledgers, covers));
  const sumOf = (part: keyof TicketMoneyParts) => sumCents(parts, (ticket) => ticket[part]);
  return {
    ticketCents: sumOf('totalCents'),
    cancelledCents: sumOf('cancelledCents'),
    returnedCents: sumOf('returnedCents'),
    notSuppliedCents: sumOf('notSuppliedCents'),
    receivedCents: sumOf('receivedCents'),
    heldCents: sumOf('heldCents'),
    creditUsedCents: sumOf('creditUsedCents'),
    outstandingCents: sumOf('stillDueCents'),
    accountAdjustedCents: sumOf('accountAdjustedCents'),
    noAccountDebitCents: sumOf('noAccountDebitCents'),
    needsReviewCents: sumOf('needsReviewCents'),
    needsReviewTicketCount: parts.filter((ticket) => ticket.needsReviewCents !== 0).length,
  };
}

/**
 * The order here is the order of the words in the printed sum. The ticket total is absent because
 * it stands before the equals sign.
 */
const TERMS = [
  ['cancelledCents', 'cancelled'],
  ['returnedCents', 'returned'],
  ['notSuppliedCents', 'not supplied'],
  ['receivedCents', 'received'],
  ['heldCents', 'held'],
  ['creditUsedCents', 'credit used'],
  ['outstandingCents', 'outstanding'],
  ['accountAdjustedCents', 'account adjusted'],
  ['noAccountDebitCents', 'no account debit'],
  ['needsReviewCents', 'needs review'],
] as const;

export function salesReconciliationText(
  totals: ReturnType<typeof salesReconcileTickets>,
  money: (cents: number) => string,
) {
  const { needsReviewCents, needsReviewTicketCount: count } = totals;
  const terms = TERMS.filter(([key]) => totals[key] !== 0).map(([key, word]) => `${money(totals[key])} ${word}`);
  const sum = terms.length > 0 ? ` = ${terms.join(' + ')}` : '';
  // Differences of +500 and -500 cancel out and drop the review term from the sum. The ticket
  // count still shows that something is open.
  const tail = needsReviewCents === 0 && count > 0 ? ` · ${count} tickets need review` : '';
  return {
    text: `${money(totals.ticketCents)} tickets${sum}${tail}`,
    needsReview: count > 0 || needsReviewCents !== 0,
  };
}

export const salesCancelledCreditRetainedCents = (ticket: Ticket): number =>
  classOf(ticket) === 'cancelled' ? wholeCents(ticket.metadata?.cancel_store_credit_cents) : 0;

/**
 * The first match wins: a kept credit explains a cancelled ticket fully, and a cover gives a more
 * exact cause than the general review text.
 */
export function salesTicketReviewDetail(
  cover: SalesTicketCover | undefined,
  { retainedLabel, parts }: { retainedLabel?: string | null; parts?: TicketMoneyParts },
): string | null {
  if (retainedLabel?.trim()) return `Cancelled. ${retainedLabel.trim()} was kept as store credit.`;
  if (cover?.adjustment === 'no_debit') return 'This ticket still owes, and no account debit was found for it.';
  if (cover?.adjustment === 'balance_lower') {
    return 'The account balance is lower than this ticket. This is inferred, not store credit.';
  }
  return parts?.needsReviewCents
    ? 'Recorded payments, credit and remaining debt do not explain this ticket. Review its payment records.'
    : null;
}

/** The buyer has paid these; only the money is still on its way. */
const NOT_OWED_LABELS: readonly unknown[] = ['In escrow', 'Awaiting buyer', 'Payout queued', 'Covered by credit'];

/**
 * The label has to match the listed text exactly, so rewording a label elsewhere makes its tickets
 * count as owed again.
 */
export const salesTicketOwedByBuyerCents = (ticket: Ticket, ledgers: Ledgers, covers: Covers): number =>
  NOT_OWED_LABELS.includes(ticket.moneyStatusLabel) ? 0 : salesTicketStillDueCents(ticket, ledgers, covers);

export function filterSalesListRows<T extends Ticket>(rows: readonly T[], view: SalesMoneyView, ledgers: Ledgers): T[] {
  return rows.filter((row) => {
    if (view === 'all') return true;
    // The sales that the figure above the list counts, also those of which only a part came in.
    if (view === 'received') return receivedOnTicket(row, ledgers) > 0;
    const net = salesNetOfPartialReturn(row, ledgers);
    // Any view other than the two handled above gets the outstanding test. The net ticket serves
    // only for the test; the caller gets its own rows back, with their original totals.
    return !NOT_OWED_LABELS.includes(net.moneyStatusLabel) && salesTicketCountsAsOutstanding(net, ledgers);
  });
}
