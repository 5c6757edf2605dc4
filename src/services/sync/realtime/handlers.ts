import { getSyncLeaderState, type SyncLeaderState } from '@/lib/sync/cycle/sync-leader';
import { registerSocketPullCanceller } from './channel';
import { onBootstrapRequired, onCatchUp } from './direct-writes/catch-up';
import { onCreditUpdate, onCustomerUpdate } from './direct-writes/customers';
import { onFiscalUpdate } from './direct-writes/fiscal';
import { onProductDelete, onProductUpdate } from './direct-writes/products';
import { onSaleUpdate, onTransactionCreated } from './direct-writes/sales';
import { onSettingsUpdate } from './direct-writes/settings';
import { onInventoryUpdate } from './direct-writes/stock';
import type { Listener } from './event-emitter';
import { shouldIgnoreSocketEvent } from './event-filter';
import { cancelPendingSocketPull, schedulePullFromSocket } from './pull-wake';
import { socketService } from './socket-service';

/**
 * These tell of changes that the next pull brings, and the pull has the last word. A handler only writes sooner what it
 * safely can; each checks for unsent work in the transaction in which it writes.
 */
const DATA_EVENTS: Readonly<Record<string, Listener>> = {
  'product:update': onProductUpdate,
  'product:delete': onProductDelete,
  'inventory:update': onInventoryUpdate,
  'settings:update': onSettingsUpdate,
  'transaction:created': onTransactionCreated,
  'sale:update': onSaleUpdate,
  'fiscal:update': onFiscalUpdate,
  'customer:update': onCustomerUpdate,
  'credit:update': onCreditUpdate,
};

let stopListening: (() => void) | null = null;

/** Answers the server's events for as long as the returned function isn't called. There is one set of handlers. */
export function initializeRealtimeSyncHandlers(): () => void {
  return listen([
    ...Object.keys(DATA_EVENTS).map((event) => [event, () => schedulePullFromSocket(event)] as const),
    ...Object.entries(DATA_EVENTS),
    ['sync:catchup', onCatchUp],
    ['sync:bootstrap_required', onBootstrapRequired],
  ]);
}

/** The same for a browser tab: nothing but a pull, and only where no other tab does it. */
export function initializeWakeOnlyRealtimeSyncHandlers(
  leaderState: () => Promise<Pick<SyncLeaderState, 'canRunSync'>> = getSyncLeaderState,
): () => void {
  const wakeAsLeader = async (event: string) => {
    const leader = await leaderState().catch(() => null);
    if (leader?.canRunSync) schedulePullFromSocket(event);
  };
  return listen(Object.keys(DATA_EVENTS).map((event) => [event, () => wakeAsLeader(event)] as const));
}

function listen(handlers: readonly (readonly [event: string, handler: Listener])[]): () => void {
  registerSocketPullCanceller(cancelPendingSocketPull);
  if (stopListening) return () => {};
  const removers = handlers.map(([event, handler]) => {
    const listener = async (payload: unknown) => {
      if (!(await shouldIgnoreSocketEvent(event, payload))) await handler(payload);
    };
    socketService.on(event, listener);
    return () => socketService.off(event, listener);
  });
  const stop = () => {
    for (const remove of removers) remove();
    if (stopListening === stop) stopListening = null;
  };
  stopListening = stop;
  return stop;
}
