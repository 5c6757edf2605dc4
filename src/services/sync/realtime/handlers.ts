import { getSyncLeaderState, type SyncLeaderState } from '@/lib/sync/sync-leader';
import { isRecord } from '@/lib/values/guards';
import { adoptChangedPaymentMethods } from '@/services/settings/pos-payment-policy';
import { invalidateBootstrapFreshness } from '@/services/sync/store-protocol';
import { registerSocketPullCanceller } from './channel';
import type { Listener } from './event-emitter';
import { shouldIgnoreSocketEvent } from './event-filter';
import { onFiscalUpdate } from './fiscal';
import { cancelPendingSocketPull, schedulePullFromSocket } from './pull-wake';
import { socketService } from './socket-service';

/** These tell of changes that the next pull brings. */
const DATA_EVENTS = [
  'product:update',
  'product:delete',
  'inventory:update',
  'settings:update',
  'transaction:created',
  'sale:update',
  'fiscal:update',
  'customer:update',
  'credit:update',
] as const;

let stopListening: (() => void) | null = null;

/** Answers the server's events for as long as the returned function isn't called. There is one set of handlers. */
export function initializeRealtimeSyncHandlers(): () => void {
  return listen([
    ...DATA_EVENTS.map((event) => [event, () => schedulePullFromSocket(event)] as const),
    ['settings:update', onSettingsUpdate],
    ['fiscal:update', onFiscalUpdate],
    ['sync:catchup', onCatchUp],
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
  return listen(DATA_EVENTS.map((event) => [event, () => wakeAsLeader(event)] as const));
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

async function onSettingsUpdate(payload: unknown): Promise<void> {
  const { id, changes } = isRecord(payload) ? payload : {};
  if (typeof id !== 'string' || !isRecord(changes)) return;
  // Data of another shape is on its way: the copy on this device was built for the old one.
  if ('store_protocol_version' in changes || 'stock_authority' in changes) await invalidateBootstrapFreshness(id);
  if (changes.pos_payment_methods) await adoptChangedPaymentMethods(id, changes.pos_payment_methods);
}

/** The pages tell what was missed; the pull that follows the last of them brings it. */
function onCatchUp(page: unknown): void {
  if (!isRecord(page) || !page.hasMore) schedulePullFromSocket('sync:catchup:complete');
}
