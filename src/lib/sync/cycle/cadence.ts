import { isRecord } from '@/lib/values/guards';

/** How often the device syncs by itself while nobody uses it, as kept on the device. */
export interface BackgroundSyncConfig {
  registered: boolean;
  /** The interval that the system was last given. */
  lastIntervalMinutes: number;
  lastUpdatedAt: string | null;
  overrideIntervalMinutes: number | null;
  overrideReason: string | null;
  /** Without an end the override holds until it is replaced. */
  overrideExpiresAt: string | null;
}

export interface SyncCadence {
  intervalMinutes: number;
  reason: 'online' | 'override' | 'circuit_breaker' | 'offline' | 'overnight' | 'partition';
  overrideIntervalMinutes: number | null;
  overrideReason: string | null;
  overrideApplied: boolean;
}

export const CADENCE_ONLINE_MINUTES = 15;
export const CADENCE_OFFLINE_MINUTES = 30;
export const CADENCE_OVERNIGHT_MINUTES = 60;
/** Without the realtime connection nothing else tells of changes at other tills. */
export const CADENCE_PARTITION_MINUTES = 5;
/** Shops are closed from the first hour to before the second, by the device's clock. */
const OVERNIGHT_START_HOUR = 22;
const OVERNIGHT_END_HOUR = 6;

export function getDefaultConfig(): BackgroundSyncConfig {
  return {
    registered: false,
    lastIntervalMinutes: CADENCE_ONLINE_MINUTES,
    lastUpdatedAt: null,
    overrideIntervalMinutes: null,
    overrideReason: null,
    overrideExpiresAt: null,
  };
}

/** Takes over what has the right type; the rest is as by default. */
export function sanitizeConfig(raw: unknown): BackgroundSyncConfig {
  const config = getDefaultConfig();
  if (!isRecord(raw)) return config;
  const text = (value: unknown) => (typeof value === 'string' ? value : null);
  const number = (value: unknown) => (typeof value === 'number' ? value : null);
  return {
    registered: raw.registered === true,
    lastIntervalMinutes: number(raw.lastIntervalMinutes) ?? config.lastIntervalMinutes,
    lastUpdatedAt: text(raw.lastUpdatedAt),
    overrideIntervalMinutes: number(raw.overrideIntervalMinutes),
    overrideReason: text(raw.overrideReason),
    overrideExpiresAt: text(raw.overrideExpiresAt),
  };
}

export function withOverride(
  config: BackgroundSyncConfig,
  minutes: number,
  { reason = 'override', ttlMinutes }: { reason?: string; ttlMinutes?: number },
  now: number,
): BackgroundSyncConfig {
  return {
    ...config,
    overrideIntervalMinutes: Math.max(1, Math.round(minutes)),
    overrideReason: reason,
    overrideExpiresAt: ttlMinutes ? new Date(now + ttlMinutes * 60_000).toISOString() : null,
  };
}

export function withoutExpiredOverride(config: BackgroundSyncConfig, now: number): BackgroundSyncConfig {
  const isExpired = Date.parse(config.overrideExpiresAt ?? '') < now;
  if (config.overrideIntervalMinutes === null || !isExpired) return config;
  return { ...config, overrideIntervalMinutes: null, overrideReason: null, overrideExpiresAt: null };
}

export interface SyncSituation {
  now: Date;
  /** How long the circuit breaker stays open; 0 when it is closed. */
  circuitWaitMs: number;
  network: { isConnected: boolean | null; isInternetReachable: boolean | null };
  isSocketConnected: boolean;
}

/**
 * The config must be free of an expired override. What this answers at the application's start holds until the next one,
 * and realtime isn't connected then: by day it is `CADENCE_PARTITION_MINUTES`.
 */
export function decideCadence(config: BackgroundSyncConfig, situation: SyncSituation): SyncCadence {
  const { overrideIntervalMinutes, overrideReason } = config;
  const overrideApplied = overrideIntervalMinutes !== null;
  const choice = overrideApplied
    ? ({ intervalMinutes: Math.max(1, overrideIntervalMinutes), reason: 'override' } as const)
    : cadenceFor(situation);
  return { ...choice, overrideIntervalMinutes, overrideReason, overrideApplied };
}

function cadenceFor(situation: SyncSituation): Pick<SyncCadence, 'intervalMinutes' | 'reason'> {
  const { now, circuitWaitMs, network, isSocketConnected } = situation;
  if (circuitWaitMs > 0) return { intervalMinutes: Math.ceil(circuitWaitMs / 60_000), reason: 'circuit_breaker' };
  if (!network.isConnected || network.isInternetReachable === false) {
    return { intervalMinutes: CADENCE_OFFLINE_MINUTES, reason: 'offline' };
  }
  const hour = now.getHours();
  if (hour >= OVERNIGHT_START_HOUR || hour < OVERNIGHT_END_HOUR) {
    return { intervalMinutes: CADENCE_OVERNIGHT_MINUTES, reason: 'overnight' };
  }
  if (!isSocketConnected) return { intervalMinutes: CADENCE_PARTITION_MINUTES, reason: 'partition' };
  return { intervalMinutes: CADENCE_ONLINE_MINUTES, reason: 'online' };
}
