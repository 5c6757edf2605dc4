import { cashUpTenderMethod } from '@/lib/orders/cod-tender';
import { sumCents } from '@/lib/sales/cents';
import { cashPaidOutCents, readUndoLegs } from '@/lib/sales/undo/legs';
import { returnAmountCents } from '../day-close/totals';
import { isOnAccountMethod, isVoided, saleDueCents, saleTenderReceivedCents } from '../sale-rules';
import { saleMethod } from './methods';
import type { MoneyInCalendar, MoneyInEvent, MoneyInSale } from './types';

export const isSaleOfGoods = (sale: MoneyInSale): boolean =>
  !sale.isReturn && sale.saleKind === 'goods' && !isVoided(sale);

/** What the sale itself took, less what its payments in the ledger tell already. */
export function tenderCents(sale: MoneyInSale, ledgerLines: readonly MoneyInEvent[]): number {
  const tender = isSaleOfGoods(sale) ? saleTenderReceivedCents(sale) : 0;
  const linked = sumCents(ledgerLines, (line) => Math.max(0, line.amountCents));
  return tender - Math.min(tender, linked, Math.max(0, tender + linked - saleDueCents(sale)));
}

export function tenderEvent(sale: MoneyInSale, amountCents: number, calendar: MoneyInCalendar): MoneyInEvent | null {
  const fundedOn = calendar.dateOf(sale.storeFundsReceivedAt);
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
  };
}

export function refundEvent(sale: MoneyInSale, calendar: MoneyInCalendar): MoneyInEvent | null {
  if (!sale.isReturn || isVoided(sale)) return null;
  const legs = readUndoLegs(sale.source);
  const asWhole = isOnAccountMethod(sale.paymentMethod) ? 0 : returnAmountCents(sale);
  const amountCents = legs ? cashPaidOutCents(legs) : asWhole;
  const businessDate = calendar.dateOf(sale.placedAt);
  if (amountCents === 0 || !businessDate) return null;
  return {
    id: `refund:${sale.id}`,
    kind: 'refund',
    amountCents,
    ...saleMethod(legs ? 'cash' : sale.paymentMethod),
    source: 'todays_sales',
    at: sale.placedAt,
    businessDate,
    ...partiesOf(sale),
  };
}

const partiesOf = ({ id, cashierId, customerId, customerName, synced }: MoneyInSale) => ({
  saleId: id,
  ledgerId: null,
  actorId: cashierId,
  customerId,
  customerName,
  synced,
});
