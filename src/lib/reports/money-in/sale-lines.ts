import { cashUpTenderMethod, isCodMethodName } from '@/lib/orders/cod-tender';
import { sumCents, wholeCents } from '@/lib/sales/cents';
import { heldBesideAccount, heldOf } from '@/lib/sales/held-funds';
import { broughtCashCents, cashPaidOutCents, readUndoLegs, type UndoLeg } from '@/lib/sales/undo/legs';
import { filledText } from '@/lib/values/server-row';
import { returnAmountCents } from '../day-close/totals';
import { hasTakenMoney, isOnAccountMethod, isVoided, saleDueCents, saleTenderReceivedCents } from '../sale-rules';
import { saleMethod } from './methods';
import type { MoneyInCalendar, MoneyInEvent, MoneyInSale, VoidedMoney } from './types';

/** What a cancelled order took did come in: it goes out again as a refund, on its own day, or stays as credit. */
const takesMoney = (sale: MoneyInSale): boolean =>
  !sale.isReturn && sale.saleKind === 'goods' && (!isVoided(sale) || sale.cancellation !== undefined);

export const heldCents = (sale: MoneyInSale, collectedCents: number): number =>
  takesMoney(sale) ? heldBesideAccount(heldOf(sale.amountPaidCents, sale), collectedCents) : 0;

/** What the sale itself took, less what its payments in the ledger tell already. */
export function tenderCents(sale: MoneyInSale, ledgerLines: readonly MoneyInEvent[]): number {
  // An order that was paid and then edited to less has brought what it cost before. The rest is the customer's credit.
  const { totalCents = 0, paidCents = 0 } = (hasTakenMoney(sale) && sale.beforeEdit) || {};
  // It stays theirs when the order is voided.
  if (!takesMoney(sale)) return wholeCents(paidCents - saleDueCents(sale));
  const dueCents = Math.max(saleDueCents(sale), totalCents - sale.creditAppliedCents);
  const tender = Math.max(saleTenderReceivedCents(sale), paidCents);
  const linked = sumCents(ledgerLines, (line) => Math.max(0, line.amountCents));
  // An order that stands on an account is paid there, at the door too.
  if (linked > 0 && isCodMethodName(sale.paymentMethod)) return 0;
  // What the checkout took is none of what comes later: the rest beside a cheque, of an order that was edited, or money that
  // was paid back and is owed again.
  if (sale.checkoutPaidCents !== undefined) return tender;
  return tender - Math.min(tender, linked, Math.max(0, tender + linked - dueCents));
}

export function tenderEvent(sale: MoneyInSale, amountCents: number, calendar: MoneyInCalendar): MoneyInEvent | null {
  // The funds of a sale are dated by its last money. A part payment was there from the checkout on.
  const isPartPayment = amountCents === sale.checkoutPaidCents && amountCents < saleDueCents(sale);
  const fundedOn = isPartPayment ? null : calendar.dateOf(sale.storeFundsReceivedAt);
  const businessDate = fundedOn ?? calendar.dateOf(sale.placedAt);
  if (amountCents === 0 || !businessDate) return null;
  const { method, methodNotRecorded } = saleMethod(cashUpTenderMethod(sale.paymentMethod, sale.source));
  return {
    id: `sale:${sale.id}:tender`,
    kind: 'sale_tender',
    amountCents,
    // What a cheque sale takes at once is the cash beside the cheque, which itself counts when it clears.
    method: method === 'cheque' ? 'cash' : method,
    methodNotRecorded,
    source: calendar.isPlacedInPeriod(sale.id) ? 'todays_sales' : 'old_debts',
    at: (fundedOn && sale.storeFundsReceivedAt) || sale.placedAt,
    businessDate,
    ...partiesOf(sale),
    actorId: sale.collectedById ?? sale.cashierId,
  };
}

function cashBackOf(legs: readonly UndoLeg[]) {
  const broughtCents = broughtCashCents(legs);
  return { amountCents: cashPaidOutCents(legs) + broughtCents, broughtCents, tender: 'cash' };
}

function paidBackBy(sale: MoneyInSale) {
  const { cancellation, cashierId, placedAt } = sale;
  if (cancellation) {
    const { at, byUserId, drawerUserId, legs } = cancellation;
    return { ...cashBackOf(legs), at, drawerUserId, byUserId: byUserId ?? cashierId };
  }
  // The refund of an order that was cancelled later was paid all the same.
  if (!sale.isReturn || (isVoided(sale) && sale.source.cancelledWithSale !== true)) return null;
  const legs = readUndoLegs(sale.source);
  const asWhole = isOnAccountMethod(sale.paymentMethod) ? 0 : returnAmountCents(sale);
  const paid = legs ? cashBackOf(legs) : { amountCents: asWhole, broughtCents: 0, tender: sale.paymentMethod };
  return { ...paid, at: placedAt, drawerUserId: filledText(sale.source.drawerUserId), byUserId: cashierId };
}

export function refundEvent(sale: MoneyInSale, calendar: MoneyInCalendar): MoneyInEvent | null {
  const paidBack = paidBackBy(sale);
  const businessDate = paidBack && calendar.dateOf(paidBack.at);
  if (!paidBack?.amountCents || !businessDate) return null;
  const { amountCents, broughtCents, tender, at, drawerUserId, byUserId } = paidBack;
  return {
    id: `refund:${sale.id}`,
    kind: 'refund',
    amountCents,
    broughtCents,
    ...saleMethod(tender),
    source: 'todays_sales',
    at,
    businessDate,
    ...partiesOf(sale),
    // That of the goods, which can be opened. A return has nothing to show.
    saleId: filledText(sale.source.originalTransactionId) ?? sale.id,
    actorId: drawerUserId ?? byUserId,
    namesDrawer: drawerUserId !== null,
  };
}

/** What a voided sale had brought by then: itself, and by its rows in the ledger. */
export function voidedMoney(
  sale: MoneyInSale,
  payments: readonly MoneyInEvent[],
  ofLedger: readonly MoneyInEvent[],
  calendar: MoneyInCalendar,
): VoidedMoney[] {
  const { voided, ...standing } = { ...sale, lifecycleStatus: 'completed' };
  if (!voided) return [];
  const linked = [...payments, ...ofLedger.filter(({ saleId }) => saleId === sale.id)];
  const tender = tenderEvent(standing, tenderCents(standing, linked) - tenderCents(sale, payments), calendar);
  return [...(tender ? [tender] : []), ...ofLedger].map((taken) => ({
    taken: { ...taken, synced: voided.wasSaleSent },
    handedBack: { ...taken, kind: 'refund', at: voided.at, actorId: voided.byUserId ?? taken.actorId },
  }));
}

const partiesOf = ({ id, cashierId, customerId, customerName, synced }: MoneyInSale) => ({
  saleId: id,
  ledgerId: null,
  actorId: cashierId,
  customerId,
  customerName,
  synced,
});
