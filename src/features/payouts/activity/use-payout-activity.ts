import { useServerData } from '@/components/data';
import { useWhenBackOnline } from '@/components/data/use-when-back-online';
import { isOnline } from '@/lib/network';
import type { EscrowActivityEvent, EscrowTransfer } from '@/lib/payouts/history';
import type { PayoutRange } from '@/lib/payouts/ledger';
import { escrowHistoryService } from '@/services/payouts/escrow-history';
import { loadPayoutMoneyPicture } from '@/services/payouts/money-picture';
import { useAfterPayoutCheck } from '../batch/use-payout-checks';

interface Listed {
  events: readonly EscrowActivityEvent[];
  transfers: readonly EscrowTransfer[];
  partial: boolean;
  state: 'ready' | 'offline' | 'error';
  message?: string;
  picture: Awaited<ReturnType<typeof loadPayoutMoneyPicture>> | null;
}

async function readActivity(storeId: string, range: PayoutRange, isSent: boolean): Promise<Listed> {
  const nothing = { events: [], transfers: [], partial: false, picture: null };
  if (!(await isOnline())) return { ...nothing, state: 'offline' };
  if (isSent) {
    const [sent, picture] = await Promise.all([
      escrowHistoryService.listTransfers(storeId, range),
      loadPayoutMoneyPicture(storeId, range),
    ]);
    const { success, rows, partial = false, message } = sent;
    return { ...nothing, transfers: rows, partial, message, picture, state: success ? 'ready' : 'error' };
  }
  const { success, rows, partial = false, message } = await escrowHistoryService.listActivity(storeId, range);
  return { ...nothing, events: rows, partial, message, state: success ? 'ready' : 'error' };
}

/** What happened to the held money, or with `isSent` the payouts alone. They are made on another screen. */
export function usePayoutActivity(storeId: string, range: PayoutRange, isSent: boolean) {
  const read = useServerData(JSON.stringify([storeId, range, isSent]), () => readActivity(storeId, range, isSent));
  useWhenBackOnline(read.data?.state === 'offline', read.retry);
  useAfterPayoutCheck(read.retry);
  return read;
}
