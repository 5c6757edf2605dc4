import { sumCents, wholeCents } from '@/lib/sales/cents';
import { codOverrideAllowed } from '@/lib/sales/cod';
import { resolveSalePaidFlags } from '@/lib/sales/paid-labels';
import { isCodPaymentMethodName, isOnAccountPaymentMethod } from '@/lib/sales/payment-methods';
import type { SalesRecord } from '@/lib/sales/sale-record';
import { isShort } from '../short-pick';
import type { CodDelivery, FulfilmentTicket, TicketAuthority, TicketMoney, TicketViewer } from './types';

type Cents = number | null;

/** What the customer's account says of an order. Each is null where it says nothing. */
export interface OwedFigures {
  /** The most that a collection may take. */
  collectCapCents?: Cents;
  /** What holds a cash-on-delivery order back, cheques that haven't cleared included. */
  codRemainingCents?: Cents;
  /** What a till order still owes although it is marked paid. */
  posOwedCents?: Cents;
  /** What stands on the account for it, goods that aren't supplied included. */
  accountOwedCents?: Cents;
  /** Of what a till order owes, what a cheque is to pay that hasn't cleared. */
  waitingChequeCents?: number;
  /** Was paid back for goods that aren't supplied. */
  unsuppliedRefundCents?: Cents;
}

export const shortSupplyOf = (record: SalesRecord): number =>
  wholeCents(record.shortSupplyGoodsCents) + wholeCents(record.shortSupplyShippingCents);

export function cappedRemainderCents(record: SalesRecord, capCents?: Cents): number {
  const paidCents = Math.max(record.amountReceivedCents ?? 0, record.amountPaidCents);
  const base = wholeCents(record.totalCents - shortSupplyOf(record) - paidCents);
  return Number.isFinite(capCents) ? Math.min(base, wholeCents(capCents)) : base;
}

/** The debt of a cash-on-delivery order falls by itself. Without an account, what was paid has to go back. */
export function unsuppliedMoneyOf(
  record: SalesRecord,
  { accountOwedCents = null, unsuppliedRefundCents }: OwedFigures,
) {
  const isBookedCod = accountOwedCents !== null && isCodPaymentMethodName(record.paymentMethod);
  const fallsCents = isBookedCod ? shortSupplyOf(record) : record.unpaidShortSupplyCents;
  const shortCents = wholeCents(shortSupplyOf(record) - fallsCents - wholeCents(unsuppliedRefundCents));
  const unpaidCents =
    accountOwedCents ?? record.totalCents - (record.buyerPaid ? record.totalCents : record.amountPaidCents);
  return {
    unsuppliedOnAccountCents: Math.min(shortCents, wholeCents(accountOwedCents)),
    unsuppliedPaidCents: wholeCents(shortCents - wholeCents(unpaidCents)),
  };
}

type UnsuppliedMoney = ReturnType<typeof unsuppliedMoneyOf>;

/** Null when nothing has to be given back. Whoever may do it finds the way below. */
export function unsuppliedMoneyText(
  charged: readonly UnsuppliedMoney[],
  money: (cents: number) => string,
  mayUndo = false,
) {
  const paid = sumCents(charged, (order) => order.unsuppliedPaidCents);
  const onAccount = sumCents(charged, (order) => order.unsuppliedOnAccountCents);
  const facts = [
    paid > 0 && `${money(paid)} was paid for goods that aren't supplied.`,
    onAccount > 0 && `${money(onAccount)} for goods that aren't supplied still stands on the customer's account.`,
  ].filter(Boolean);
  const way = paid > 0 ? 'gives it back' : 'takes it off';
  if (facts.length === 0) return null;
  return [...facts, !mayUndo && `A manager ${way} with “Undo sale”.`].filter(Boolean).join(' ');
}

const TILL_TENDERS = [{ method: 'cash' }, { method: 'mobile_money' }] as const;

export function parseTicketMoney({
  record,
  authority,
  ...figures
}: OwedFigures & { record: SalesRecord; authority: TicketAuthority }): TicketMoney {
  const { paymentMethod: method, buyerPaid } = record;
  const [isCod, posOrder] = [isCodPaymentMethodName(method), authority.kind === 'local'];
  const isCodDue = isCod && wholeCents(figures.codRemainingCents) > 0;
  const owedCents = posOrder && !isCod ? wholeCents(figures.posOwedCents) : 0;
  const flags = resolveSalePaidFlags({ buyerPaid, storeReceived: buyerPaid, posOrder, cancelled: false, owedCents });
  if (flags.buyerPaid && !isCodDue) return { kind: 'settled', via: posOrder ? 'local' : 'prepaid_marketplace', method };

  const owing = {
    kind: 'owing',
    outstandingCents: owedCents || cappedRemainderCents(record, figures.collectCapCents),
  } as const;
  return posOrder
    ? { ...owing, origin: 'pos', options: TILL_TENDERS, ...(isOnAccountPaymentMethod(method) && { onAccount: true }) }
    : { ...owing, origin: 'marketplace', onlineRequired: true, canConfirmPayment: isCod };
}

export const outstandingCentsOf = (money: TicketMoney): number => (money.kind === 'owing' ? money.outstandingCents : 0);

export const isOnAccountMoney = (money: TicketMoney): boolean =>
  money.kind === 'owing' && money.origin === 'pos' && money.onAccount === true;

export function codDeliveryFor(order: {
  method: string | null;
  money: TicketMoney;
  codRemainingCents?: Cents;
  viewer: TicketViewer;
}): CodDelivery | null {
  const { method, money, viewer } = order;
  const owedCents = wholeCents(order.codRemainingCents ?? outstandingCentsOf(money));
  if (!isCodPaymentMethodName(method) || owedCents === 0) return null;
  return {
    owedCents,
    canOverride: codOverrideAllowed({ ...viewer, role: viewer.jobRole }),
  };
}

/** All that is left to pay is to come from a cheque. */
export const isWaitingOnCheque = (ticket: Pick<FulfilmentTicket, 'money' | 'waitingChequeCents'>): boolean =>
  ticket.waitingChequeCents > 0 && outstandingCentsOf(ticket.money) === 0;

/** What is left to pay; of a paid ticket what it came to. */
export function serveHeadlineCents({ money, waitingChequeCents, charges }: FulfilmentTicket): number {
  return outstandingCentsOf(money) || waitingChequeCents || charges.totalCents - charges.shortSupplyCents;
}

export function serveMoneyLabel(ticket: FulfilmentTicket): string {
  if (isWaitingOnCheque(ticket)) return 'Waiting on a cheque';
  if (outstandingCentsOf(ticket.money) === 0) return 'Paid';
  return isOnAccountMoney(ticket.money) ? 'On account' : 'To collect';
}

export function computeTicketLineDisplayTotalCents(line: {
  quantity: number;
  selectedQuantity?: Cents;
  subtotalCents: number;
  unitPriceCents: number;
  fulfilledSelectedQuantity: number | null;
  unavailableSelectedQuantity?: number | null;
}): number {
  const [ordered, subtotal] = [Math.max(0, line.selectedQuantity ?? line.quantity), wholeCents(line.subtotalCents)];
  const fulfilled = line.fulfilledSelectedQuantity;
  if (fulfilled === null || !(isShort(fulfilled, ordered) || (line.unavailableSelectedQuantity ?? 0) > 0))
    return subtotal;
  const supplied = Math.min(ordered, Math.max(0, fulfilled));
  return wholeCents(ordered > 0 && subtotal > 0 ? (subtotal * supplied) / ordered : supplied * line.unitPriceCents);
}
