import { readRecord } from '@/lib/values/server-row';
import { wholeCents } from './cents';
import { PART_PAID_MONEY_LABEL } from './part-paid';

export const isPartPaidMoneyLabel = (label: string | null | undefined): boolean =>
  label?.trim() === PART_PAID_MONEY_LABEL;

export const paymentStatusTextWithPartial = (label: string | null | undefined, fallback: string): string =>
  isPartPaidMoneyLabel(label) ? PART_PAID_MONEY_LABEL : fallback;

/** The part of a sale's cash that paid older debts. Where the server split the cash, that decides, also when it says 0. */
export function paidTowardEarlierBalanceCents(metadata: unknown): number {
  const record = readRecord(metadata);
  const split = readRecord(record?.serverCashSplit ?? readRecord(record?.source)?.serverCashSplit);
  return wholeCents(Number(split?.cashCents) > 0 ? split?.olderCents : (record?.debtCleared ?? record?.debt_cleared));
}

export const paidTowardEarlierBalanceLine = (amount: string): string => `${amount} paid toward earlier balance`;

export interface SalePaidFlags {
  buyerPaid: boolean;
  storeReceived: boolean;
}

/** A till's order that still owes isn't paid, whatever its header says. */
export function resolveSalePaidFlags(
  sale: SalePaidFlags & { posOrder: boolean; cancelled: boolean; owedCents: number },
): SalePaidFlags {
  const owes = sale.posOrder && !sale.cancelled && wholeCents(sale.owedCents) > 0;
  return { buyerPaid: sale.buyerPaid && !owes, storeReceived: sale.storeReceived && !owes };
}

export function salePaymentHeroSubtext(sale: SalePaidFlags & { partPaid: boolean; balanceDueCents: number }): string {
  if (sale.partPaid && sale.balanceDueCents > 0) return `${PART_PAID_MONEY_LABEL} — balance still owed on this order.`;
  if (sale.storeReceived) return 'Paid in full.';
  return sale.buyerPaid ? 'Escrow hold active.' : 'Buyer has not paid yet.';
}
