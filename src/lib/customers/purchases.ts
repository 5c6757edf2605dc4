/*
 * Turns a customer's sales and their ledger snapshots into the rows of a purchase history, and
 * works out the header figures, the due check and the search from those rows.
 * presentCustomerPurchases pairs each sale with its snapshot by sale id and lets purchaseOf build
 * the row. Cancelled rows stay in the list, but standing keeps them out of the counts and sums. A
 * due that isn't known yet travels as null in its row, and the check counts such rows apart.
 */
import { csvMoney } from '@/lib/documents/csv';
import { formatCurrency } from '@/lib/money';
import {
  deriveOrderCommercialPresentation,
  ledgerOwedCentsOf,
  orderPaymentMethodLabel,
} from '@/lib/orders/commercial-presentation';
import { unsuppliedMoneyOf } from '@/lib/orders/tickets/money';
import { resolveCashChequeSplit } from '@/lib/receipts/payment-labels';
import { creditOrderCode } from '@/lib/receivables/ledger-texts';
import { timeOf } from '@/lib/receivables/running-balance';
import { ledgerDebtSaleOwedFromSnapshot } from '@/lib/receivables/sale-debt';
import { signedCents, sumCents, wholeCents } from '@/lib/sales/cents';
import { isCodPaymentMethodName, isOnAccountPaymentMethod } from '@/lib/sales/payment-methods';
import type { SaleLedgerSnapshot } from '@/lib/sales/sale-due';
import type { SalesRecord } from '@/lib/sales/sale-record';
import { methodName, TENDERS } from '@/lib/sales/tenders';
import { textSearch } from '@/lib/values/fold';
import { wordOf } from '@/lib/values/words';

export interface CustomerPurchaseRow {
  id: string;
  placedAt: string;
  receiptCode: string;
  itemSummary: string;
  totalCents: number;
  /** Of that, what was never supplied and never paid. */
  neverSoldCents: number;
  /** What was paid for goods that were never supplied, until it is refunded. */
  unsuppliedPaidCents: number;
  /** Of what is due. */
  unsuppliedOnAccountCents: number;
  paymentMethodLabel: string;
  statusLabel: string;
  isCancelled: boolean;
  /** Null while some of the order's payments haven't reached this device. */
  dueCents: number | null;
  /**
   * Null whenever dueCents is, since it is worked out from the due.
   */
  paidCents: number | null;
  searchText: string;
}

type PurchasedSale = SalesRecord & { firstItemName: string | null; itemNames: readonly string[] };

export const customerPurchaseReceiptCode = creditOrderCode;

export function customerPurchaseItemSummary(firstItemName: string | null | undefined, lineItemCount: unknown): string {
  const name = firstItemName?.trim();
  // wholeCents serves here to read a count, not money. With a name, 3 lines read "Tea + 2 more";
  // without one, "3 items".
  const count = wholeCents(lineItemCount);
  if (name) return count > 1 ? `${name} + ${count - 1} more` : name;
  if (count === 0) return 'Sale';
  return count === 1 ? '1 item' : `${count} items`;
}

/**
 * On-account and cash-on-delivery methods are recognised first, by their own tests. "momo" is then
 * treated as mobile_money, and a word without a list name ends as "N/A".
 */
export function customerPurchaseMethodLabel(method: string | null | undefined): string {
  const word = wordOf(method);
  if (isOnAccountPaymentMethod(word)) return TENDERS.on_account.names.list;
  if (isCodPaymentMethodName(word)) return TENDERS.cod.names.list;
  return methodName(word === 'momo' ? 'mobile_money' : word, 'list') || 'N/A';
}

export function customerPurchaseTenderLabel(
  sale: Pick<SalesRecord, 'paymentMethod' | 'totalCents' | 'metadata'>,
  currencyCode?: string | null,
) {
  const { paymentMethod, totalCents, metadata } = sale;
  const split = resolveCashChequeSplit({ payment_method: paymentMethod, total_amount_cents: totalCents, metadata });
  // Without a split there is one tender, named by its method. With one, a part of 0 is left out,
  // so the "+" appears only between two real parts.
  if (!split) return customerPurchaseMethodLabel(paymentMethod);
  const parts = [
    split.cashCents > 0 && `Cash ${formatCurrency(split.cashCents, currencyCode)}`,
    split.chequeCents > 0 && split.chequeLabel,
  ];
  return parts.filter(Boolean).join(' + ');
}

function purchaseOf(sale: PurchasedSale, ledger: SaleLedgerSnapshot | undefined): CustomerPurchaseRow {
  // The helpers below take the sale, its ledger and its status as one object. The fulfillment
  // status stands in only where the order status is null or undefined.
  const order = { ...sale, saleId: sale.id, ledger, orderStatus: sale.orderStatus ?? sale.fulfillmentStatus };
  const shown = deriveOrderCommercialPresentation(order);
  const isCancelled = shown.key === 'cancelled';
  const totalCents = signedCents(sale.totalCents);
  const due = shown.allocationsIncomplete ? null : ledgerOwedCentsOf(order);
  // The due counts as owed on account only if the snapshot yields a ledger debt for this sale.
  // Otherwise unsuppliedMoneyOf gets null, even where the due itself is known.
  const accountOwedCents = ledgerDebtSaleOwedFromSnapshot(ledger) === null ? null : due;
  const { unsuppliedRefundCents } = ledger ?? {};
  const unsupplied = unsuppliedMoneyOf(sale, { accountOwedCents, unsuppliedRefundCents });
  // The order of the spreads matters: the 0 for cancelled and returned orders must come after the
  // unsupplied amounts to replace theirs. Paid is the total less the due, and less returns while
  // something is still due: a total of 1000 with 300 due and 200 returned gives 500 paid. Once the
  // due is 0, returns are not taken off and paid is the full 1000.
  return {
    id: sale.id,
    placedAt: sale.createdAt,
    receiptCode: customerPurchaseReceiptCode(sale.id),
    itemSummary: customerPurchaseItemSummary(sale.firstItemName, sale.lineItemCount),
    totalCents,
    neverSoldCents: sale.unpaidShortSupplyCents,
    ...unsupplied,
    ...((isCancelled || shown.key === 'returned') && { unsuppliedPaidCents: 0 }),
    paymentMethodLabel: orderPaymentMethodLabel(order, shown),
    statusLabel: shown.statusLabel,
    isCancelled,
    // Goods that came back lowered the due, but nobody paid for them.
    ...(isCancelled
      ? { dueCents: 0, paidCents: 0 }
      : {
          dueCents: due,
          paidCents: due === null ? null : wholeCents(totalCents - due - (due ? (ledger?.returnedCents ?? 0) : 0)),
        }),
    searchText: sale.itemNames.join(' ').toLowerCase(),
  };
}

/** Newest first. */
export const presentCustomerPurchases = (
  sales: readonly PurchasedSale[],
  ledgers: ReadonlyMap<string, SaleLedgerSnapshot>,
): CustomerPurchaseRow[] =>
  sales
    .map((sale) => purchaseOf(sale, ledgers.get(sale.id)))
    .sort((a, b) => timeOf(b.placedAt) - timeOf(a.placedAt) || (a.id < b.id ? 1 : -1));

/**
 * The tone hangs on the wording of the label, so a reworded status falls to neutral unless its
 * pattern here changes too. The anchored groups need the whole label, which keeps "unpaid" from
 * passing as "paid"; "held until delivery", "failed" and "escrow" may stand anywhere in it.
 * Success is tried first, then danger.
 */
export function customerPurchaseStatusTone(statusLabel: string): 'success' | 'warning' | 'danger' | 'neutral' {
  const label = wordOf(statusLabel);
  if (/^(paid out|covered by credit|paid)$|held until delivery/.test(label)) return 'success';
  if (/^(cancelled|disputed|returned)$|failed/.test(label)) return 'danger';
  const isOpen = /^(pending cheque|unpaid|partial|awaiting buyer|payout queued|buyer paid)$|escrow/.test(label);
  return isOpen ? 'warning' : 'neutral';
}

/**
 * Returned orders are not cancelled ones, so they stay in and count as visits.
 */
const standing = (rows: readonly CustomerPurchaseRow[]) => rows.filter((row) => !row.isCancelled);

/** The statement also has the charges of sales that are older than those on this device. */
export const customerPurchaseHeaderStats = (
  rows: readonly CustomerPurchaseRow[],
  { salesCents, returnsCents }: { salesCents: number; returnsCents: number },
) => ({
  purchasesCents: salesCents - returnsCents - sumCents(standing(rows), (row) => row.neverSoldCents),
  visits: standing(rows).length,
});

/**
 * Sets the dues of the single orders against the account's. The difference is the account less the
 * orders: 5000 against 3000 gives 2000, and it turns negative when the orders claim more. Orders
 * with an unknown due are counted separately, because their amounts may explain part of the
 * difference.
 */
export function customerPurchasesDueCheck(rows: readonly CustomerPurchaseRow[], accountDue: unknown) {
  const ordersDueCents = sumCents(standing(rows), (row) => wholeCents(row.dueCents));
  const accountDueCents = signedCents(accountDue);
  const unknownOrderCount = standing(rows).filter((row) => row.dueCents === null).length;
  return { ordersDueCents, accountDueCents, differenceCents: accountDueCents - ordersDueCents, unknownOrderCount };
}

export function filterCustomerPurchases(rows: readonly CustomerPurchaseRow[], query: string): CustomerPurchaseRow[] {
  // A blank query returns a copy, so the caller gets a new array either way and can reorder it
  // without touching the rows passed in.
  if (!query.trim()) return [...rows];
  const isFound = textSearch(query);
  return rows.filter(({ receiptCode, itemSummary, paymentMethodLabel, statusLabel, placedAt, ...row }) => {
    // The fields are joined and tested as one text. searchText adds all the item names, so an item
    // that the summary hides behind "+ 2 more" can still be found.
    const texts = [receiptCode, itemSummary, paymentMethodLabel, statusLabel, placedAt, csvMoney(row.totalCents)];
    return isFound([...texts, row.searchText].join(' '));
  });
}
