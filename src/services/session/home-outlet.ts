import { normalizeId } from '@/lib/ids/normalize-id';

/**
 * Of the outlets that somebody may sign in at who opens none: the one whose work waits on this device, since a session
 * sends for its own outlet alone.
 */
export async function outletToSendFor<Choice extends { storeId: string }>(
  choices: readonly Choice[],
): Promise<Choice | undefined> {
  if (choices.length < 2) return choices[0];
  const waiting = await import('@/services/sync/outbox')
    .then(({ syncService }) => syncService.listQueueCountsByOutlet())
    .catch(() => []);
  const ids = waiting.flatMap(({ storeId, pending }) => (pending > 0 ? [storeId] : []));
  return choices.find(({ storeId }) => ids.includes(normalizeId(storeId) ?? '')) ?? choices[0];
}
