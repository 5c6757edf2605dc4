import { getOrCreateDeviceId } from '@/lib/access/device-utils';
import { createKeyedQueue } from '@/lib/async/keyed-queue';
import { nowIso } from '@/lib/dates/time';
import { isRecord } from '@/lib/values/guards';
import { keyValueStore } from '@/platform/storage/key-value';
import { apiClient } from '@/services/api';
import { getStoreId } from './store-context-guard';

/** What an outlet's owner should know of a device, also of what happened there without a network. */
export const DEVICE_SECURITY_ACTIONS = [
  'session_unlock_fail',
  'session_lockout',
  'customers_export',
  'device_wipe',
  'pending_backup_restore',
] as const;

export interface SecurityAuditEvent {
  action: (typeof DEVICE_SECURITY_ACTIONS)[number];
  entityType: string;
  entityId?: string | null;
  payload?: Record<string, unknown>;
}

const QUEUE_KEY = 'qivo_pos_security_audit_queue_v1';
const MAX_KEPT = 50;
const BATCH_SIZE = 20;

const inTurn = createKeyedQueue();

/** Notes the event for the next flush; with `flush` waits for one. Never fails. */
export async function enqueueSecurityAuditEvent(event: SecurityAuditEvent & { flush?: boolean }): Promise<void> {
  const { action, entityType, entityId = null, payload } = event;
  const noted = {
    action,
    entityType,
    entityId,
    payload: isRecord(payload) ? payload : {},
    occurredAt: nowIso(),
  };
  await changeQueue((queue) => [...queue, noted]);
  if (event.flush) await flushSecurityAuditQueue();
}

/** Sends the oldest events to the open outlet. Never fails: what isn't sent waits for the next call. */
export async function flushSecurityAuditQueue(): Promise<{ sent: number; remaining: number }> {
  const storeId = await getStoreId().catch(() => null);
  const queue = await readQueue();
  const events = queue.slice(0, BATCH_SIZE);
  if (!storeId || events.length === 0) return { sent: 0, remaining: queue.length };
  try {
    const deviceId = await getOrCreateDeviceId().catch(() => null);
    await apiClient.post(`/stores/${storeId}/audit-events`, { device_id: deviceId, events });
  } catch (error) {
    console.warn('[security-audit-queue] Flush failed', error);
    return { sent: 0, remaining: (await readQueue()).length };
  }
  // Events noted meanwhile stay, and may have pushed out sent ones: so each is looked for by itself.
  const sent = new Set(events.map((event) => JSON.stringify(event)));
  const rest = await changeQueue((queued) => queued.filter((event) => !sent.has(JSON.stringify(event))));
  return { sent: events.length, remaining: rest.length };
}

function changeQueue(change: (queue: unknown[]) => unknown[]): Promise<unknown[]> {
  return inTurn(QUEUE_KEY, async () => {
    const queue = change(await readQueue()).slice(-MAX_KEPT);
    await keyValueStore.setItem(QUEUE_KEY, JSON.stringify(queue)).catch(() => {
      // The device is full; the event is lost, the work it tells of is not.
    });
    return queue;
  });
}

async function readQueue(): Promise<unknown[]> {
  try {
    const stored: unknown = JSON.parse((await keyValueStore.getItem(QUEUE_KEY)) ?? '[]');
    return Array.isArray(stored) ? stored : [];
  } catch {
    return [];
  }
}
