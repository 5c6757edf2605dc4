import type { AllocationLine } from '@/lib/sales/allocation/oldest-first';
import { signedCents, sumCents, wholeCents } from '@/lib/sales/cents';
import { storeCreditCents } from './customer-due';

// A customer settles debts with store credit, with money, or with both.

/** A share as a writer asks for it. Without an id it gets the one that every device derives for it. */
export type ShareLine = AllocationLine & { id?: string | null };

export const usableLines = <Line extends AllocationLine>(lines: readonly Line[] | null | undefined): Line[] =>
  (lines ?? [])
    .map((line) => ({ ...line, saleId: line.saleId.trim(), amountCents: wholeCents(line.amountCents) }))
    .filter((line) => line.saleId && line.amountCents > 0);

export const sumLines = (lines: readonly Pick<AllocationLine, 'amountCents'>[]): number =>
  sumCents(lines, (line) => wholeCents(line.amountCents));

export const useCreditDefaultOn = (account: { balanceCents: number; openDebtCents: number }): boolean =>
  storeCreditCents(account.balanceCents) > 0 && wholeCents(account.openDebtCents) > 0;

/** Store credit pays the chosen lines first, in their order; the money goes on where it ends. */
export function splitCreditAndMoneyLines(payment: {
  useCredit: boolean;
  creditBudgetCents: number;
  moneyCents: number;
  lines: readonly AllocationLine[];
}): { creditLines: AllocationLine[]; moneyLines: AllocationLine[] } {
  let credit = payment.useCredit ? wholeCents(payment.creditBudgetCents) : 0;
  let money = wholeCents(payment.moneyCents);
  const creditLines: AllocationLine[] = [];
  const moneyLines: AllocationLine[] = [];
  for (const { saleId, amountCents } of usableLines(payment.lines)) {
    const fromCredit = Math.min(credit, amountCents);
    const fromMoney = Math.min(money, amountCents - fromCredit);
    if (fromCredit > 0) creditLines.push({ saleId, amountCents: fromCredit });
    if (fromMoney > 0) moneyLines.push({ saleId, amountCents: fromMoney });
    credit -= fromCredit;
    money -= fromMoney;
  }
  return { creditLines, moneyLines };
}

export const balanceAfterMoneyPayment = (payment: {
  balanceCents: number | null;
  moneyCents: number;
  moneyMovesBalance: boolean;
}): number => signedCents(payment.balanceCents) - (payment.moneyMovesBalance ? wholeCents(payment.moneyCents) : 0);
