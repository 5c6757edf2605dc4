import { parseQueueTimestampMs as timeMs } from './review/membership-loss';

// Which of two stock figures holds, when one arrives that may be older than what this device knows.

export type InventoryUpdateDecision = { apply: true } | { apply: false; reason: InventoryRefusal };
type InventoryRefusal = 'stale_vs_ledger' | 'stale_version' | 'stale_timestamp' | 'own_origin' | 'pending_local';

const APPLY: InventoryUpdateDecision = { apply: true };
const refuse = (reason: InventoryRefusal): InventoryUpdateDecision => ({ apply: false, reason });

function toNumber(value: unknown): number | null {
  if (value === undefined || value === null) return null;
  const number = Number(value);
  return Number.isFinite(number) ? number : null;
}

/** False where either time is missing. */
function isLater(first: unknown, second: unknown): boolean {
  const [a, b] = [timeMs(first), timeMs(second)];
  return a !== null && b !== null && a > b;
}

export interface PulledInventory {
  localVersion?: unknown;
  localUpdatedAt?: unknown;
  incomingVersion?: unknown;
  incomingTimestamp?: unknown;
  incomingQuantity?: unknown;
  /** The quantity after the newest movement on the floor, and when that was. */
  latestLedgerQuantityAfter?: unknown;
  latestLedgerAt?: unknown;
  /** Stock changes of this device that the server doesn't have yet. */
  hasPendingLocal?: boolean;
}

export function shouldApplyInventoryPullUpdate(row: PulledInventory): InventoryUpdateDecision {
  if (!row.hasPendingLocal && isOlderThanLedger(row)) return refuse('stale_vs_ledger');
  const local = toNumber(row.localVersion);
  const incoming = toNumber(row.incomingVersion);
  if (incoming !== null && local === null) return APPLY;
  if (incoming !== null && local !== null && incoming !== local) {
    return incoming < local ? refuse('stale_version') : APPLY;
  }
  return isLater(row.localUpdatedAt, row.incomingTimestamp) ? refuse('stale_timestamp') : APPLY;
}

function isOlderThanLedger(row: PulledInventory): boolean {
  const incoming = toNumber(row.incomingQuantity);
  const ledger = toNumber(row.latestLedgerQuantityAfter);
  if (incoming === null || ledger === null || incoming === ledger) return false;
  const isTimeKnown = timeMs(row.incomingTimestamp) !== null && timeMs(row.latestLedgerAt) !== null;
  return isTimeKnown ? isLater(row.latestLedgerAt, row.incomingTimestamp) : ledger > incoming;
}

export interface InventoryEvent {
  originDeviceId?: unknown;
  localDeviceId?: unknown;
  hasPendingLocal?: boolean;
  incomingVersion?: unknown;
  localVersion?: unknown;
  localUpdatedAt?: unknown;
  incomingTimestamp?: unknown;
}

/** For a realtime event. A lower version passes when the event is later: the pull that follows settles it. */
export function shouldApplyInventorySocketUpdate(event: InventoryEvent): InventoryUpdateDecision {
  const { originDeviceId, localDeviceId, localUpdatedAt, incomingTimestamp } = event;
  if (originDeviceId && localDeviceId && String(originDeviceId) === String(localDeviceId)) return refuse('own_origin');
  if (event.hasPendingLocal) return refuse('pending_local');
  const local = toNumber(event.localVersion);
  const incoming = toNumber(event.incomingVersion);
  if (incoming !== null && (local === null || incoming > local)) return APPLY;
  if (incoming !== null && local !== null && incoming < local) {
    return isLater(incomingTimestamp, localUpdatedAt) ? APPLY : refuse('stale_version');
  }
  return isLater(localUpdatedAt, incomingTimestamp) ? refuse('stale_timestamp') : APPLY;
}

export type InventorySocketWrite =
  { kind: 'balance'; locationId: string; quantity: number } | { kind: 'legacy'; quantity: number } | { kind: 'skip' };

/** The stock record that a realtime event speaks of, by the outlet's stock authority. */
export function resolveInventorySocketWrite(event: {
  isBalancesCanonical: boolean;
  locationId?: unknown;
  locationQuantity?: unknown;
  stockQuantity?: unknown;
}): InventorySocketWrite {
  const quantity = event.isBalancesCanonical ? event.locationQuantity : event.stockQuantity;
  const number = quantity === '' ? null : toNumber(quantity);
  const locationId = String(event.locationId ?? '');
  if (number === null || (event.isBalancesCanonical && !locationId)) return { kind: 'skip' };
  return event.isBalancesCanonical
    ? { kind: 'balance', locationId, quantity: number }
    : { kind: 'legacy', quantity: number };
}
