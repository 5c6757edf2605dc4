import { isRecord } from '@/lib/values/guards';

/** A phone, terminal, browser or computer as an outlet's registry knows it. */
export interface DeviceRecord {
  id: string;
  deviceId: string;
  fingerprint: string;
  label: string;
  platformId: string;
  deviceName: string;
  platform: string;
  /** "active", "blocked" or "pending"; whatever else the server says passes through. */
  status: string;
  registeredAt: string;
  lastSeenAt: string | null;
  isOnline: boolean;
  deviceType?: string;
  createdAt: string | null;
  updatedAt: string | null;
  allowedStoreIds: string[];
  metadata: Record<string, unknown> | null;
  lastUsedBy: { userId: string | null; name: string | null; role: string | null; jobLabel: string | null } | null;
  addedBy: { name: string | null } | null;
  displayName: string | null;
  hardwareLabel: string | null;
  /** Since when its uploads are paused. */
  pushQuarantinedAt: string | null;
  /** "manual" when an owner paused them; anything else is the server's own reason. */
  pushQuarantineReason: string | null;
}

const UNKNOWN_DEVICE_NAME = 'Unknown Device';

const text = (value: unknown): string | null => (typeof value === 'string' ? value : null);

/** What the server leaves out is read from the id, which is "<random>_<platform>_<label>". */
export function normalizeDeviceRecord(value: unknown, now = new Date()): DeviceRecord {
  const record = isRecord(value) ? value : {};
  const { lastUsedBy: user, addedBy, allowedStoreIds, metadata } = record;
  const deviceId = text(record.deviceId) ?? text(record.id) ?? 'unknown';
  const parts = deviceId.split('_');
  const fingerprint = text(record.fingerprint) ?? parts.slice(0, 2).join('_');
  return {
    id: text(record.id) ?? deviceId,
    deviceId,
    fingerprint,
    label: text(record.label) ?? parts.at(-1) ?? deviceId,
    platformId: text(record.platformId) ?? fingerprint.split('_')[1] ?? 'UNKNOWN',
    deviceName: text(record.deviceName) ?? UNKNOWN_DEVICE_NAME,
    platform: text(record.platform) ?? 'unknown',
    status: text(record.status) ?? 'active',
    registeredAt: text(record.registeredAt) ?? now.toISOString(),
    lastSeenAt: text(record.lastSeenAt),
    isOnline: record.isOnline === true,
    deviceType: text(record.deviceType) ?? undefined,
    createdAt: text(record.createdAt),
    updatedAt: text(record.updatedAt),
    allowedStoreIds: Array.isArray(allowedStoreIds) ? allowedStoreIds.filter((id) => typeof id === 'string') : [],
    metadata: isRecord(metadata) ? metadata : null,
    lastUsedBy: isRecord(user)
      ? { userId: text(user.userId), name: text(user.name), role: text(user.role), jobLabel: text(user.jobLabel) }
      : null,
    addedBy: isRecord(addedBy) ? { name: text(addedBy.name) } : null,
    displayName: text(record.displayName),
    hardwareLabel: text(record.hardwareLabel),
    pushQuarantinedAt: text(record.pushQuarantinedAt),
    pushQuarantineReason: text(record.pushQuarantineReason),
  };
}
