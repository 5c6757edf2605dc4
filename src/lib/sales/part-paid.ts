/*
 * Works out how much of a sale's total is covered by money and store credit, and derives both the
 * balance due and the part-paid test from that one figure, so the two can't disagree.
 */
import { wordOf } from '@/lib/values/words';
import { wholeCents } from './cents';

type Cents = number | null | undefined;

export const PART_PAID_MONEY_LABEL = 'Partial';

/**
 * Capped at the total, so overpaying can't push the balance below 0: 800 paid plus 500 credit on a
 * total of 1000 covers 1000.
 */
export const saleCoveredCents = (totalCents: Cents, amountPaidCents: Cents, creditAppliedCents?: Cents): number =>
  Math.min(wholeCents(totalCents), wholeCents(amountPaidCents) + wholeCents(creditAppliedCents));

export const saleBalanceDueCents = (totalCents: Cents, amountPaidCents: Cents, creditAppliedCents?: Cents): number =>
  wholeCents(totalCents) - saleCoveredCents(totalCents, amountPaidCents, creditAppliedCents);

/** Some of it is covered by money or store credit, and some is still due. */
export function isSalePartPaid(sale: {
  buyerPaymentStatus?: string | null;
  totalCents?: Cents;
  amountPaidCents?: Cents;
  creditAppliedCents?: Cents;
}): boolean {
  const covered = saleCoveredCents(sale.totalCents, sale.amountPaidCents, sale.creditAppliedCents);
  // A status of paid wins over the figures.
  return wordOf(sale.buyerPaymentStatus) !== 'paid' && covered > 0 && covered < wholeCents(sale.totalCents);
}

export const creditAppliedCentsFromMetadata = (
  metadata: Readonly<Record<string, unknown>> | null | undefined,
): number => wholeCents(metadata?.creditApplied ?? metadata?.credit_applied);
