import { isRecord } from '@/lib/values/guards';

export type QueuePayload = Record<string, unknown>;

/** A queued payload, stored as text or already parsed, as the object it should be; null for anything else. */
export function parseQueuePayload(payload: unknown): QueuePayload | null {
  if (typeof payload !== 'string') return isRecord(payload) ? payload : null;
  try {
    const parsed: unknown = JSON.parse(payload);
    return isRecord(parsed) ? parsed : null;
  } catch {
    return null;
  }
}
