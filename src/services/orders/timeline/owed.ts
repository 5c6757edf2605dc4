/*
 * Works out what a sale still owes and describes where the payments that reached it went. The owed
 * amount starts from the ledger path and is checked against the customer's debt lines, which also
 * show money on the account that covers the sale. Where the two disagree and the customer has
 * unsplit money, a sync may be tried once before the result is marked incomplete. The breakdown is
 * separate and starts from the payment shares the caller already holds.
 */
import { isOnline } from '@/lib/network';
import type { ResolvedOwed } from '@/lib/orders/commercial-presentation';
import type { FormatMoney } from '@/lib/orders/timeline/records';
import type { CustomerDebtLine } from '@/lib/receivables/debt-lines';
import { isLedgerDebtSaleMethod, ledgerDebtSaleOwedFromSnapshot } from '@/lib/receivables/sale-debt';
import type { SalePaymentApplication } from '@/lib/receivables/sale-payments';
import {
  LEGACY_UNALLOCATED_ORDER_ATTRIBUTION_LABEL,
  SALE_ALLOCATIONS_NOT_LOADED_LABEL,
} from '@/lib/receivables/unsplit-payments';
import { formatStoredPaymentBreakdown } from '@/lib/sales/allocation/breakdown-text';
import { sumCents, wholeCents } from '@/lib/sales/cents';
import type { SaleLedgerSnapshot } from '@/lib/sales/sale-due';
import { groupBy } from '@/lib/values/group-by';
import { triggerForegroundSync } from '@/services/local-write';
import { hasUnsplitMoney, listCustomerDebtLines, listUnpaidCustomerOrders } from '@/services/receivables/debt-lines';
import { listCreditTransactionAllocations } from '@/services/receivables/shares/read';
import { listUnallocatedCollectCredits } from '@/services/receivables/unsplit-payments';

interface SaleOfCustomer {
  storeId: string;
  saleId: string;
  customerId: string | null;
}

/**
 * Several lines for the same sale add up, and a sale without a line gives 0.
 */
export const saleOwedCentsFromDebtLines = ({ lines }: { lines: readonly CustomerDebtLine[] }, saleId: string): number =>
  sumCents(lines, (line) => (line.saleId === saleId ? wholeCents(line.remainingCents) : 0));

export interface SaleOwed extends ResolvedOwed {
  /** Paid by money on the account that was never put on this sale, such as that of a voided one. */
  coveredCents: number;
}

/**
 * The lines are asked for with their covered part included, so that part is subtracted again to
 * get what is really owed. A remaining 5000 with 3000 covered gives 2000 owed and 3000 covered.
 */
async function readSaleDebt(storeId: string, customerId: string, saleId: string) {
  const debts = await listCustomerDebtLines(storeId, customerId, { includeCoveredForCredit: true });
  const coveredCents = sumCents(debts.lines, (line) => (line.saleId === saleId ? line.coveredCents : 0));
  return { owedCents: saleOwedCentsFromDebtLines(debts, saleId) - coveredCents, coveredCents };
}

/** A sale that claims more than the customer's debt lines give it is covered by other money, or lacks some payment's shares. */
export async function resolveOrderSaleOwedCents(
  sale: SaleOfCustomer & {
    paymentMethod: string | null;
    ledgerPathOwedCents: number;
    ledgerSnapshot: SaleLedgerSnapshot | null;
    trySyncWhenIncomplete: boolean;
  },
): Promise<SaleOwed> {
  const { storeId, saleId } = sale;
  const customerId = sale.customerId?.trim();
  const complete = {
    owedCents: wholeCents(sale.ledgerPathOwedCents),
    coveredCents: 0,
    allocationsIncomplete: false,
    allocationsIncompleteMessage: null,
  };
  // Methods that aren't ledger debt claim 0 here, so for them the early return below depends on
  // the ledger path's amount alone.
  const ledgerDebt = isLedgerDebtSaleMethod(sale.paymentMethod)
    ? wholeCents(ledgerDebtSaleOwedFromSnapshot(sale.ledgerSnapshot))
    : 0;
  if (!customerId || !(ledgerDebt || complete.owedCents)) return complete;

  let debt = await readSaleDebt(storeId, customerId, saleId);
  // A difference of one cent is tolerated: against a ledger debt of 5000, lines giving 4999 pass
  // and lines giving 4998 don't. It is a function because debt is replaced after a sync and the
  // test must then run on the new value.
  const lacksShares = async () => ledgerDebt > debt.owedCents + 1 && (await hasUnsplitMoney(customerId));
  if (sale.trySyncWhenIncomplete && (await lacksShares()) && (await isOnline())) {
    // A failed sync is swallowed, and the debt is read again either way, so the answer rests on
    // whatever rows are now on the device.
    await triggerForegroundSync().catch(() => null);
    debt = await readSaleDebt(storeId, customerId, saleId);
  }
  // Debt line figures replace the ledger path's amount only if something is covered. Otherwise the
  // ledger path's amount stands.
  if (!(await lacksShares())) return debt.coveredCents > 0 ? { ...complete, ...debt } : complete;
  const isLegacy = (await listUnallocatedCollectCredits(storeId, customerId)).length > 0;
  const allocationsIncompleteMessage = isLegacy
    ? LEGACY_UNALLOCATED_ORDER_ATTRIBUTION_LABEL
    : SALE_ALLOCATIONS_NOT_LOADED_LABEL;
  return { ...debt, allocationsIncomplete: true, allocationsIncompleteMessage };
}

/** Where each payment that reached the sale went, as a whole. Never fails. */
export async function loadAppliedDebtBreakdown(
  sale: SaleOfCustomer & {
    applications: readonly SalePaymentApplication[];
    formatMoney: FormatMoney;
    onIssue: () => void;
  },
): Promise<string[]> {
  const customerId = sale.customerId?.trim();
  // Reversed shares and shares without a credit transaction get a null key in place of a payment
  // id.
  const payments = groupBy(
    sale.applications,
    (share) => (share.status !== 'reversed' && share.creditTransactionId) || null,
  );
  if (!customerId || payments.size === 0) return [];
  try {
    const unpaid = await listUnpaidCustomerOrders(sale.storeId, customerId);
    const debts = new Map(unpaid.map((debt) => [debt.saleId, debt]));
    // Debts awaiting a cheque stay out of the open total: 3000 open plus 2000 awaiting a cheque
    // counts as 3000.
    const openDebtCents = sumCents(unpaid, (debt) =>
      debt.kind === 'awaiting_cheque' ? 0 : wholeCents(debt.remainingCents),
    );
    const lines: string[] = [];
    for (const [paymentId, [first]] of payments) {
      // All of the payment's shares are read, including those on other sales. A share whose sale
      // is no longer among the unpaid orders gets a null date and 0 remaining.
      const rows = (await listCreditTransactionAllocations(paymentId)).map((share) => {
        const debt = debts.get(share.saleId);
        return {
          ...share,
          createdAt: debt?.createdAt ?? null,
          earlierBalance: debt?.kind === 'earlier_balance',
          remainingNowCents: debt?.remainingCents ?? 0,
        };
      });
      // The amount is taken from the first share alone, as it describes the whole payment. Adding
      // it up over the shares would count the payment several times.
      const paymentCents = Math.abs(first?.signedAmountCents ?? 0);
      const { formatMoney, saleId: contextSaleId } = sale;
      lines.push(
        ...formatStoredPaymentBreakdown({ rows, paymentCents, openDebtCents, contextSaleId, formatMoney }).lines,
      );
    }
    return lines;
  } catch (error) {
    // Lines already built for earlier payments are dropped too, so the caller gets a full
    // breakdown or an empty one with the issue reported.
    console.warn('[order-timeline] payment breakdown read failed', error);
    sale.onIssue();
    return [];
  }
}
