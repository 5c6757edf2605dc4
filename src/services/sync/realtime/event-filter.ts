/*
 * Decides whether a realtime event concerns this device by comparing the outlet and sender in its
 * payload with the open outlet and the channel's device id. The payload is untyped, so ids are
 * looked up under several spellings and normalized before comparison. What a payload leaves out
 * never excludes it.
 */
import { secureStorage } from '@/lib/access/secure-storage';
import { normalizeId } from '@/lib/ids/normalize-id';
import { isRecord } from '@/lib/values/guards';
import { socketService } from './socket-service';

export function extractPayloadStoreId(payload: unknown): string | null {
  if (!isRecord(payload)) return null;
  const changes = isRecord(payload.changes) ? payload.changes : {};
  // The top level wins over `changes`; `{ changes: { storeId: 'second' } }` gives "second" only
  // because nothing stands above it.
  return firstId(payload.store_id, payload.storeId, changes.store_id, changes.storeId);
}

export function extractOriginDeviceId(payload: unknown): string | null {
  return isRecord(payload) ? firstId(payload.origin_device_id, payload.device_id, payload.deviceId) : null;
}

const firstId = (...values: unknown[]): string | null => values.map(normalizeId).find((id) => id !== null) ?? null;

/** The outlet that the event names, else the open one. */
export async function readEventStoreId(payload: unknown): Promise<string | null> {
  return extractPayloadStoreId(payload) ?? secureStorage.getCurrentStoreId();
}

export function getCurrentDeviceId(): string | null {
  return normalizeId(socketService.deviceId);
}

/** True for another outlet's event, and for what this device did itself. */
export async function shouldIgnoreSocketEvent(event: string, payload: unknown): Promise<boolean> {
  const payloadStoreId = extractPayloadStoreId(payload);
  // The stored outlet is read only if the payload names one. With no open outlet the event passes
  // this check.
  const activeStoreId = payloadStoreId && normalizeId(await secureStorage.getCurrentStoreId());
  if (activeStoreId && activeStoreId !== payloadStoreId) {
    console.log(`[RealtimeSync] Ignoring ${event} for mismatched store`, { payloadStoreId, activeStoreId });
    return true;
  }
  const originDeviceId = extractOriginDeviceId(payload);
  const currentDeviceId = getCurrentDeviceId();
  // `deviceId` is null before the first connection, so a missing origin must not count as equal to
  // it.
  if (originDeviceId && originDeviceId === currentDeviceId) {
    console.log(`[RealtimeSync] Ignoring self-echo ${event}`, { originDeviceId, currentDeviceId });
    return true;
  }
  return false;
}
