/*
 * Puts together an outlet's payout money: what is still held and what was sent in a period. Held
 * sales come from this device's database, held collections and the sent events from services, and
 * they are read in parallel. The open part ignores the period, which narrows the activity alone.
 * Sources that report failure are flagged beside the totals, so a 0 can be told from an unread
 * source.
 */
import { sentCentsFromActivity } from '@/lib/payouts/history';
import type { PayoutRange } from '@/lib/payouts/ledger';
import {
  type OpenEscrowRow,
  type PayoutMoneyTotals,
  type PayoutSourceErrors,
  summarizePayoutMoney,
} from '@/lib/payouts/open-money';
import { listCollectEscrow } from '@/services/sales/online-payments/escrow';
import { escrowHistoryService } from './escrow-history';
import { readHeldSales } from './escrow-sales';

async function heldForSales(storeId: string): Promise<OpenEscrowRow[] | null> {
  try {
    const sales = await readHeldSales(storeId);
    // The net payout wins over the sale's total, even when it is 0: total 10000 with net 9200
    // counts 9200, and with net null it counts 10000.
    return sales.map((sale) => ({ ...sale, amountCents: sale.marketplaceNetPayoutCents ?? sale.totalCents }));
  } catch (error) {
    console.error('[Payouts] The held sales could not be read', error);
    return null;
  }
}

async function heldForCollections(storeId: string): Promise<OpenEscrowRow[] | null> {
  const { success, payments } = await listCollectEscrow(storeId);
  if (!success) return null;
  return payments.map((payment) => ({
    id: payment.payment_ref,
    escrowStatus: payment.escrow_status,
    payoutStatus: payment.payout_status,
    amountCents: payment.amount_cents,
  }));
}

/** What is open at this moment, whatever the period. A source that fails counts 0 and is named. */
export async function loadOpenPayoutBalances(storeId: string) {
  const [goods, collect] = await Promise.all([heldForSales(storeId), heldForCollections(storeId)]);
  // The sales come first: a collection under a sale's id counts once, as the sale.
  const { sentCents: _, ...totals } = summarizePayoutMoney({
    paidTransferCents: [],
    openRows: [...(goods ?? []), ...(collect ?? [])],
  });
  // Null marks a source that couldn't be read. An empty list is truthy, so an outlet with nothing
  // held reports no error.
  return { totals, sourceErrors: { goods: !goods, collect: !collect } };
}

export interface PayoutMoneyPicture extends PayoutMoneyTotals {
  /** There were more events than the answer holds. */
  isSentPartial: boolean;
  sourceErrors: PayoutSourceErrors;
}

export async function loadPayoutMoneyPicture(storeId: string, range: PayoutRange): Promise<PayoutMoneyPicture> {
  const [activity, open] = await Promise.all([
    escrowHistoryService.listActivity(storeId, range),
    loadOpenPayoutBalances(storeId),
  ]);
  // After a failed activity read the rows are empty and `partial` is unset, so `isSentPartial` is
  // false and `sourceErrors.activity` alone tells of the failure.
  return {
    ...open.totals,
    sentCents: sentCentsFromActivity(activity.rows),
    isSentPartial: activity.partial === true,
    sourceErrors: { ...open.sourceErrors, activity: !activity.success },
  };
}
