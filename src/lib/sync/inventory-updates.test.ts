/*
 * Runs the stock decisions over small inputs and reads each answer as one word. The tables for
 * pulled and realtime quantities give only the fields that matter to a case; what is left out
 * counts as unknown, and the decision falls through to its next check. The last test asks which
 * record a quantity would be written to.
 */
import { describe, expect, it } from 'vitest';
import {
  type InventoryEvent,
  type PulledInventory,
  resolveInventorySocketWrite,
  shouldApplyInventoryPullUpdate,
  shouldApplyInventorySocketUpdate,
} from './inventory-updates';

/**
 * T2 is an hour after T1 and written in another shape, so both shapes have to be readable for the
 * timestamp cases to hold.
 */
const [T1, T2] = ['2026-03-05T10:00:00.000Z', '2026-03-05 11:00:00'];
const outcomeOf = (decision: { apply: boolean; reason?: string }) => decision.reason ?? 'apply';

describe('a pulled quantity', () => {
  const ledger = { latestLedgerQuantityAfter: 10, latestLedgerAt: T2 };
  // Without ledger figures the versions decide: 4 against 5 is refused, 5 against 5 falls back to
  // the times, and 1 against no local version applies even though T1 is before T2.
  const cases: [what: string, row: PulledInventory, outcome: string][] = [
    ['before the newest movement', { ...ledger, incomingQuantity: 8, incomingTimestamp: T1 }, 'stale_vs_ledger'],
    [
      'the same, with unsent work',
      { ...ledger, incomingQuantity: 8, incomingTimestamp: T1, hasPendingLocal: true },
      'apply',
    ],
    ['without a time, below the ledger', { ...ledger, incomingQuantity: 8 }, 'stale_vs_ledger'],
    ['without a time, above the ledger', { ...ledger, incomingQuantity: 12 }, 'apply'],
    ['of a lower version', { localVersion: 5, incomingVersion: 4 }, 'stale_version'],
    [
      'of the same version, earlier',
      { localVersion: 5, incomingVersion: 5, localUpdatedAt: T2, incomingTimestamp: T1 },
      'stale_timestamp',
    ],
    ['without a version, earlier', { localVersion: 5, localUpdatedAt: T2, incomingTimestamp: T1 }, 'stale_timestamp'],
    ['the first with a version', { incomingVersion: 1, localUpdatedAt: T2, incomingTimestamp: T1 }, 'apply'],
  ];
  it.each(cases)('%s', (_what, row, outcome) => {
    expect(outcomeOf(shouldApplyInventoryPullUpdate(row))).toBe(outcome);
  });
});

describe('a realtime quantity', () => {
  // A pull refuses 4 against 5 whatever the times are; here a later event time lets it through.
  const lower = { incomingVersion: 4, localVersion: 5 };
  const cases: [what: string, event: InventoryEvent, outcome: string][] = [
    ['of this device', { originDeviceId: 'a', localDeviceId: 'a', incomingVersion: 9 }, 'own_origin'],
    ['during unsent work', { hasPendingLocal: true, incomingVersion: 9 }, 'pending_local'],
    ['of a lower version, later', { ...lower, incomingTimestamp: T2, localUpdatedAt: T1 }, 'apply'],
    ['of a lower version, without a time', lower, 'stale_version'],
    ['without a version, earlier', { incomingTimestamp: T1, localUpdatedAt: T2 }, 'stale_timestamp'],
  ];
  it.each(cases)('%s', (_what, event, outcome) => {
    expect(outcomeOf(shouldApplyInventorySocketUpdate(event))).toBe(outcome);
  });

  it('goes to the record that counts at the outlet', () => {
    const byPlace = { isBalancesCanonical: true, locationQuantity: 7, stockQuantity: 3 };
    expect(resolveInventorySocketWrite({ ...byPlace, locationId: 'f' })).toEqual({
      kind: 'balance',
      locationId: 'f',
      quantity: 7,
    });
    // The 3 in stockQuantity is no fallback when the location is missing.
    expect(resolveInventorySocketWrite(byPlace)).toEqual({ kind: 'skip' });
    // Number('') is 0, so an empty text that wasn't skipped would set the balance to nothing.
    expect(resolveInventorySocketWrite({ ...byPlace, locationId: 'f', locationQuantity: '' })).toEqual({
      kind: 'skip',
    });
    expect(resolveInventorySocketWrite({ isBalancesCanonical: false, stockQuantity: '7' })).toEqual({
      kind: 'legacy',
      quantity: 7,
    });
  });
});
