/*
 * Loads either the events or the sent payouts through one hook. Both loaders answer in the same
 * shape with the other list left empty, so a screen can read both fields without asking which
 * loader ran.
 */
import { useServerData } from '@/components/data';
import type { EscrowActivityEvent, EscrowTransfer } from '@/lib/payouts/history';
import type { PayoutRange } from '@/lib/payouts/ledger';
import { escrowHistoryService } from '@/services/payouts/escrow-history';
import { loadPayoutMoneyPicture, type PayoutMoneyPicture } from '@/services/payouts/money-picture';
import { useAfterPayoutCheck } from '../batch/use-payout-checks';
import { orThrow, readPayoutActivity, requireConnection } from './read-activity';

interface Listed {
  events: readonly EscrowActivityEvent[];
  transfers: readonly EscrowTransfer[];
  partial: boolean;
  picture: PayoutMoneyPicture | null;
}

async function readSent(storeId: string, range: PayoutRange): Promise<Listed> {
  await requireConnection();
  // The two requests run side by side. If the picture rejects, the whole read fails; a list that
  // reports failure is thrown by `orThrow` once both have answered.
  const [sent, picture] = await Promise.all([
    escrowHistoryService.listTransfers(storeId, range),
    loadPayoutMoneyPicture(storeId, range),
  ]);
  const { rows: transfers, partial } = orThrow(sent);
  return { events: [], transfers, partial, picture };
}

async function readEvents(storeId: string, range: PayoutRange): Promise<Listed> {
  const { rows: events, partial } = await readPayoutActivity(storeId, range);
  return { events, transfers: [], partial, picture: null };
}

/** What happened to the held money, or with `isSent` the payouts alone. They are made on another screen. */
export function usePayoutActivity(storeId: string, range: PayoutRange, isSent: boolean) {
  // All three inputs are in the key, so another store, period or kind counts as a different read.
  const read = useServerData(JSON.stringify([storeId, range, isSent]), () =>
    isSent ? readSent(storeId, range) : readEvents(storeId, range),
  );
  useAfterPayoutCheck(read.retry);
  return read;
}
