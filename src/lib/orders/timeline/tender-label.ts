/*
 * Words the short label that says how an order was paid. Cash on delivery is settled first, and an
 * order that is not on account gets the derived tender summary unchanged. An order on account,
 * told by its ledger charge or its payment method, is labelled with the money received on it.
 */
import { deriveOrderTenderSummary } from '@/lib/receipts/ledger-tenders';
import { signedCents, sumCents } from '@/lib/sales/cents';
import { isCodPaymentMethodName, isOnAccountPaymentMethod } from '@/lib/sales/payment-methods';
import { SALE_CHARGE_PREFIXES } from '@/lib/sales/sale-charge';
import { wordOf } from '@/lib/values/words';
import type { OrderMoney } from '../commercial-presentation';
import { isOfType, type LedgerRows, sizeOf } from './ledger';
import { type FormatMoney, joinFacts } from './records';

export const creditLedgerHasOnAccountSaleCharge = (rows: LedgerRows): boolean =>
  rows.some((row) => isOfType(row, 'debit') && wordOf(row.notes).includes(wordOf(SALE_CHARGE_PREFIXES.on_account)));

export function deriveOrderTimelineTenderLabel(order: OrderMoney, rows: LedgerRows, formatMoney: FormatMoney): string {
  if (isCodPaymentMethodName(order.paymentMethod)) return 'Cash on delivery';
  const summary = deriveOrderTenderSummary(order);
  if (!creditLedgerHasOnAccountSaleCharge(rows) && !isOnAccountPaymentMethod(order.paymentMethod)) return summary;

  // The order's own ledger is read only when the given rows sum to zero. Adding both sources could
  // count one payment twice.
  const received = (type: string) =>
    sumCents(rows, (row) => (isOfType(row, type) ? sizeOf(row) : 0)) ||
    sumCents(order.ledger?.rows ?? [], (row) => (isOfType(row, type) ? Math.abs(signedCents(row.amount_cents)) : 0));
  const [cash, momo] = [received('payment'), received('mobile_money')];
  if (cash > 0) return joinFacts('On account', `Cash received ${formatMoney(cash)}`);
  // Reached only without cash, so an order with both kinds names just the cash.
  if (momo > 0) return joinFacts('On account', `MoMo received ${formatMoney(momo)}`);
  return joinFacts('On account', !['on account', 'cash', '—'].includes(wordOf(summary)) && summary);
}
