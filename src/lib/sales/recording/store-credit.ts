/*
 * Plans how a sale is divided between store credit, the chosen tender and the customer's account.
 * Credit is applied first, and the tender then decides whether the rest is paid now or becomes
 * debt. A customer who isn't named has neither credit nor debt here, whatever balance is passed
 * in.
 */
import { numberOr } from '@/lib/values/server-row';
import { signedCents, wholeCents } from '../cents';
import { TENDERS, type TenderId } from '../tenders';

// A customer's balance above 0 is owed; below 0 it is store credit, which a sale uses up first.

export const WALK_IN_STORE_CREDIT_MESSAGE = 'A walk-in cannot receive or spend store credit.';

type Balance = number | null | undefined;

export const storeCreditAvailableCents = (balanceCents: Balance, named: boolean): number =>
  named ? wholeCents(-signedCents(balanceCents)) : 0;

export const customerOwesCents = (balanceCents: Balance, named: boolean): number =>
  named ? wholeCents(balanceCents) : 0;

interface SaleToCustomer {
  saleTotalCents: number;
  balanceCents?: Balance;
  /** A customer with an account: no walk-in. */
  named: boolean;
}

/**
 * A total of 1200 with a balance of -500 applies 500, leaves 700 to pay and no credit. With a
 * balance of -2000 it applies 1200 and leaves 800 credit.
 */
export function storeCreditCheckoutLines({ saleTotalCents, balanceCents, named }: SaleToCustomer) {
  const [total, available] = [wholeCents(saleTotalCents), storeCreditAvailableCents(balanceCents, named)];
  const appliedCents = Math.min(available, total);
  return { appliedCents, leftToPayCents: total - appliedCents, creditLeftCents: available - appliedCents };
}

export interface TenderCreditPlan {
  availableCreditCents: number;
  /** Before the sale. */
  owedCents: number;
  creditAppliedCents: number;
  /** What the tender must pay now. */
  tenderCents: number;
  accountDebtCents: number;
  /**
   * What the sale adds to the balance: credit used up and new debt both raise it.
   */
  balanceDeltaCents: number;
  paidByCredit: boolean;
  partialCredit: boolean;
}

/**
 * For that sale of 1200 at -500, a tender that leaves debt asks for 0 now and moves the balance by
 * 1200, to 700. Any other tender asks for 700 and moves it by 500, to 0.
 */
export function planTenderStoreCredit(sale: SaleToCustomer & { tender: TenderId }): TenderCreditPlan {
  const { appliedCents, leftToPayCents, creditLeftCents } = storeCreditCheckoutLines(sale);
  const accountDebtCents = TENDERS[sale.tender].leaves === 'debt' ? leftToPayCents : 0;
  return {
    availableCreditCents: appliedCents + creditLeftCents,
    owedCents: customerOwesCents(sale.balanceCents, sale.named),
    creditAppliedCents: appliedCents,
    tenderCents: leftToPayCents - accountDebtCents,
    accountDebtCents,
    balanceDeltaCents: appliedCents + accountDebtCents,
    paidByCredit: appliedCents > 0 && leftToPayCents === 0,
    partialCredit: appliedCents > 0 && leftToPayCents > 0,
  };
}

/** A tender never counts for more than was planned for it. */
export function resolvedTenderCents(plannedCents: number | null | undefined, amountCents: number): number {
  // Without a plan the amount itself is the limit. With 700 planned, an amount of 1000 counts as
  // 700.
  const amount = wholeCents(amountCents);
  return Math.min(amount, wholeCents(numberOr(plannedCents, amount)));
}

export function walkInStoreCreditRefusal(sale: {
  walkIn: boolean;
  creditAppliedCents?: number | null;
  grantsStoreCredit?: boolean;
}): string | null {
  // Spending credit and being granted it are refused alike; null means there is no objection.
  const touchesCredit = wholeCents(sale.creditAppliedCents) > 0 || sale.grantsStoreCredit === true;
  return sale.walkIn && touchesCredit ? WALK_IN_STORE_CREDIT_MESSAGE : null;
}
