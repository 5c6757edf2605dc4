import { signedCents, wholeCents } from '@/lib/sales/cents';
import { creditAppliedCentsFromMetadata } from '@/lib/sales/part-paid';
import { isChargedByProvider, isOnAccountPaymentMethod, PAID_AT_ONCE } from '@/lib/sales/payment-methods';
import { methodName, TENDERS } from '@/lib/sales/tenders';
import { readRecord } from '@/lib/values/server-row';
import { wordOf } from '@/lib/values/words';

// How a sale counts, the same way in every report.

/** What decides how much money a sale brought. */
export interface TenderedSale {
  totalCents: number;
  paymentMethod: string;
  codCollectedTender?: string | null;
  storeFundsStatus: string;
  amountPaidCents: number;
  /** What was handed over at the checkout, where that is known. */
  checkoutPaidCents?: number;
  creditAppliedCents: number;
  /** The value of what was ordered, not supplied, and not paid. */
  shortSupplyCents?: number;
}

export const VOIDED_STATUSES = ['cancelled', 'voided', 'draft'];

export const isVoided = (row: { lifecycleStatus?: string | null }): boolean =>
  VOIDED_STATUSES.includes(wordOf(row.lifecycleStatus));

/** Of a sale for which something was paid, and perhaps given back. */
export const PAID_FOR_STATUSES = ['paid', 'partially_paid', 'refunded', 'partially_refunded'];

export const isPaidFor = (buyerPaymentStatus: unknown, totalCents: number): boolean =>
  totalCents < 0 || PAID_FOR_STATUSES.includes(String(buyerPaymentStatus));

export const methodIdOf = (method: unknown): string => wordOf(method) || 'unknown';

export const isOnAccountMethod = (method: unknown): boolean =>
  isOnAccountPaymentMethod(method) || wordOf(method) === 'credit';

export const isChequeMethod = (method: unknown): boolean => ['cheque', 'check'].includes(wordOf(method));

export function isDrawerCash(sale: Pick<TenderedSale, 'paymentMethod' | 'codCollectedTender'>): boolean {
  const method = wordOf(sale.paymentMethod);
  return (method === 'cod' ? wordOf(sale.codCollectedTender) || 'cash' : method) === 'cash';
}

export function formatTenderMethod(method?: string | null): string {
  if (isOnAccountMethod(method)) return TENDERS.on_account.names.tile;
  return methodName(wordOf(method) === 'momo' ? 'mobile_money' : methodIdOf(method), 'tile');
}

const COVERED_BY_CREDIT = 'Covered by credit';

const afterCredit = (sale: TenderedSale): number =>
  wholeCents(wholeCents(sale.totalCents) - wholeCents(sale.creditAppliedCents));

/** What was left to pay after store credit. */
export const saleDueCents = (sale: TenderedSale): number =>
  wholeCents(afterCredit(sale) - wholeCents(sale.shortSupplyCents));

export const dayCloseSaleCoveredByCredit = (sale: TenderedSale): boolean =>
  wholeCents(sale.totalCents) > 0 && afterCredit(sale) === 0;

export const formatDayCloseTenderLabel = (sale: TenderedSale): string =>
  dayCloseSaleCoveredByCredit(sale) ? COVERED_BY_CREDIT : formatTenderMethod(sale.paymentMethod);

export const formatDayCloseFundsLabel = (sale: TenderedSale): string =>
  dayCloseSaleCoveredByCredit(sale) ? COVERED_BY_CREDIT : sale.storeFundsStatus;

const centsIn = (value: unknown) =>
  value != null && value !== '' && Number.isFinite(Number(value)) ? wholeCents(Number(value)) : undefined;

/** Of cash that also paid older debts, this sale's share; of a cheque sale, the cash that came with it. */
export function saleSourceTenderCents(stored: unknown, paymentMethod?: string | null): number | undefined {
  const source = readRecord(stored);
  if (!source) return undefined;
  const split = readRecord(source.serverCashSplit ?? readRecord(source.source)?.serverCashSplit);
  const share = wholeCents(split?.cashCents) > 0 ? centsIn(split?.thisSaleCents) : undefined;
  if (share !== undefined || !isChequeMethod(paymentMethod)) return share;
  return centsIn(source.amountReceivedCents ?? source.amount_received_cents ?? source.splitCashReceivedCents);
}

/**
 * What the till's record of a sale says was taken for it. The change is none of that, also where the server refused the
 * store credit beside the cash afterwards, or the order was edited to more.
 */
export function takenAtTillCents(
  totalCents: unknown,
  till: Readonly<Record<string, unknown>> | null,
): number | undefined {
  const received = centsIn(till?.amountReceivedCents ?? till?.amount_received_cents);
  const due = wholeCents(signedCents(till?.originalTotal ?? totalCents) - creditAppliedCentsFromMetadata(till));
  return received && Math.min(received, due);
}

/**
 * A sale's funds are "received" only once nothing is owed or held, but a part payment lies in the drawer from the start,
 * also when the rest came from a wallet and waits in escrow.
 */
export function hasTakenMoney({ storeFundsStatus, checkoutPaidCents, paymentMethod }: TenderedSale): boolean {
  const funds = wordOf(storeFundsStatus);
  if (funds === 'received') return true;
  if (checkoutPaidCents === undefined) return false;
  const method = wordOf(paymentMethod);
  if (method === 'cod') return checkoutPaidCents > 0;
  if (isChargedByProvider(method)) return method === 'card' && funds === 'not_received';
  return PAID_AT_ONCE.includes(method) || isChequeMethod(method);
}

export function saleTenderReceivedCents(sale: TenderedSale): number {
  if (!hasTakenMoney(sale) || isOnAccountMethod(sale.paymentMethod)) return 0;
  const due = saleDueCents(sale);
  const atCheckout = centsIn(sale.checkoutPaidCents);
  // The money of a delivery comes at the door: that the checkout took none says nothing.
  const isPaidAtDoor = atCheckout === 0 && wordOf(sale.paymentMethod) === 'cod';
  // Store credit that is put on it later pays what was given back and is owed again, not what was handed over first.
  if (atCheckout !== undefined && !isPaidAtDoor) return Math.min(wholeCents(sale.totalCents), atCheckout);
  const paid = wholeCents(sale.amountPaidCents);
  return paid === 0 && !isChequeMethod(sale.paymentMethod) ? due : Math.min(paid, due);
}
