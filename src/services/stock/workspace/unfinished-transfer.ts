import { withLocalDb } from '@/db';
import { readAppState, writeAppState } from '@/db/app-state';
import { withDbTransaction } from '@/db/db-queue';
import type { TransferRoute } from '@/lib/stock/transfer';
import type { FlatLine } from '@/lib/stock/workspace';
import { localDataEvents } from '@/stores/local-data-events';
import type { LiveCommandDeps } from './context';

export interface TransferInput extends TransferRoute {
  lines: readonly FlatLine[];
}

interface Asked {
  /** What was asked for last. */
  input: TransferInput;
}

/** A transfer that was asked for, and whose answer may be all that got lost. What is saved next takes its place. */
interface AskedTransfer extends Asked {
  next: 'create';
  key: string;
}

/**
 * A transfer that the server has and that didn't arrive. Its goods may have left the source, so it outlives the screen
 * and a restart, until it is finished or taken back.
 */
export interface UnfinishedTransfer extends Asked {
  id: string;
  ref?: string;
  next: 'ship' | 'receive';
}

/** No table: the name under which a change is announced. */
export const UNFINISHED_TRANSFER = 'unfinished_transfer';

type Whose = Pick<LiveCommandDeps, 'storeId' | 'actorUserId'>;

const keyOf = ({ storeId, actorUserId }: Whose) => `${UNFINISHED_TRANSFER}:${storeId}:${actorUserId}`;

export async function readNotedTransfer(whose: Whose): Promise<UnfinishedTransfer | AskedTransfer | null> {
  return JSON.parse((await withLocalDb((db) => readAppState(db, keyOf(whose)))) || 'null');
}

export async function readUnfinishedTransfer(whose: Whose): Promise<UnfinishedTransfer | null> {
  const noted = await readNotedTransfer(whose);
  return noted?.next === 'create' ? null : noted;
}

/** Never fails: what the server did stands, whether or not it could be noted. */
export async function noteUnfinishedTransfer(
  whose: Whose,
  transfer: UnfinishedTransfer | AskedTransfer | null,
): Promise<void> {
  try {
    await withDbTransaction((db) => writeAppState(db, keyOf(whose), JSON.stringify(transfer)), UNFINISHED_TRANSFER);
    localDataEvents.emit({ source: 'local-write', reason: 'transfer-step', tables: [UNFINISHED_TRANSFER] });
  } catch (error) {
    console.warn('[Stockloom] could not note the transfer', error);
  }
}
