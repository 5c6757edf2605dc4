import { type LocalDb, type ReadDb, withLocalDb } from '@/db';
import { readAppState, writeAppState } from '@/db/app-state';
import { withDbTransaction } from '@/db/db-queue';
import { onTurn } from '@/db/on-turn';
import { sqliteExactTimestampSql } from '@/db/timestamps';
import { onServerClock } from '@/lib/api/server-clock';
import { nowIso } from '@/lib/dates/time';
import {
  effectiveLedgerMethods,
  knownMethodIds,
  ledgerMethodIds,
  methodsForTill,
  type PosPaymentPolicy,
  parseRemotePosPaymentPolicy,
  parseStorePaymentOverride,
} from '@/lib/sales/payment-policy';
import type { TenderId } from '@/lib/sales/tenders';
import { stableStringify } from '@/lib/sync/drift/catalog-digests';
import { isRecord } from '@/lib/values/guards';
import { readRecord } from '@/lib/values/server-row';
import { apiClient } from '@/services/api';
import { localDataEvents } from '@/stores/local-data-events';

// Which tenders an outlet offers. Always answered from this device; only a refresh asks the server.

const POLICY_KEY = 'payments:policy';
const allowedKey = (storeId: string) => `payments:allowed_methods:${storeId}`;
const ledgerKey = (storeId: string) => `payments:ledger_methods:${storeId}`;

/** Never empty. */
export function resolveStorePosPaymentMethods(storeId: string): Promise<TenderId[]> {
  return withLocalDb(async (db) => {
    const [policy, stored, cached] = await Promise.all([
      readPolicy(db),
      readOverride(db, storeId),
      readCache(db, allowedKey(storeId)),
    ]);
    const cachedAt = typeof cached?.cachedAt === 'number' ? cached.cachedAt : null;
    return methodsForTill({
      policy,
      ...stored,
      allowed: cached && { methods: knownMethodIds(cached.methods), cachedAt },
    });
  });
}

/** The tenders that go onto a customer's account at the outlet. */
export function resolveStoreLedgerEnabled(storeId: string): Promise<TenderId[]> {
  return withLocalDb(async (db) => {
    const [policy, { override }, cached] = await Promise.all([
      readPolicy(db),
      readOverride(db, storeId),
      readCache(db, ledgerKey(storeId)),
    ]);
    return override === null && cached ? ledgerMethodIds(cached.methods) : effectiveLedgerMethods(policy, override);
  });
}

/** At the checkout or for what is owed: the outlet has a switch for each. */
export async function takesMobileMoney(storeId: string): Promise<boolean> {
  const offered = await Promise.all([resolveStorePosPaymentMethods(storeId), resolveStoreLedgerEnabled(storeId)]);
  return offered.some((methods) => methods.some((method) => method === 'mobile_money'));
}

export async function resolveStoreLedgerChequeEnabled(storeId: string): Promise<boolean> {
  return (await resolveStoreLedgerEnabled(storeId)).includes('cheque');
}

const readCache = async (db: ReadDb, key: string) => readRecord(await readAppState(db, key));
const readPolicy = async (db: ReadDb) => parseRemotePosPaymentPolicy(await readCache(db, POLICY_KEY));

async function readOverride(
  db: ReadDb,
  storeId: string,
): Promise<{ override: unknown; overrideUpdatedAt: number | null }> {
  const row = await db.getFirstAsync<{ json: string | null; at: string | null }>(
    `SELECT CASE WHEN json_valid(pos_payment_methods) THEN pos_payment_methods END AS json,
       strftime('%Y-%m-%dT%H:%M:%fZ', ${sqliteExactTimestampSql('updated_at')}) AS at FROM store_settings WHERE store_id = ?`,
    [storeId],
  );
  // The row's time speaks of the override only where there is one: any other setting moves it too.
  if (!row?.json) return { override: null, overrideUpdatedAt: null };
  return { override: JSON.parse(row.json), overrideUpdatedAt: row.at ? Date.parse(row.at) : null };
}

const writeCache = (db: LocalDb, key: string, value: object) => writeAppState(db, key, JSON.stringify(value));

/** Dated as the server dates the outlet's choice: by a fast clock, this answer would outlive the next one. */
const writeAllowed = (db: LocalDb, storeId: string, methods: unknown) =>
  writeCache(db, allowedKey(storeId), { methods: knownMethodIds(methods), cachedAt: onServerClock(Date.now()) });

const writeLedgerMethods = (db: LocalDb, storeId: string, methods: unknown) =>
  writeCache(db, ledgerKey(storeId), { methods: ledgerMethodIds(methods) });

export const cacheGlobalPosPaymentPolicy = (policy: PosPaymentPolicy): Promise<void> =>
  onTurn('posPaymentPolicy:global', (db) => writeCache(db, POLICY_KEY, policy));

export const cacheStorePaymentMethods = (storeId: string, methods: readonly unknown[]): Promise<void> =>
  onTurn(`posPaymentPolicy:${storeId}`, (db) => writeAllowed(db, storeId, methods));

/** Mirrors the outlet's choice, which the server has already: nothing is queued. Without a ledger list the stored one stays. */
export function persistStorePosPaymentOverride(
  storeId: string,
  methods: readonly string[],
  ledgerEnabled?: readonly string[],
): Promise<void> {
  return withDbTransaction(async (db) => {
    const { override } = await readOverride(db, storeId);
    const ledger = ledgerEnabled ?? (isRecord(override) ? override.ledger_enabled : undefined);
    // An outlet that never chose gets no empty list: that would switch its cheques off.
    const choice = {
      methods: knownMethodIds(methods),
      ...(Array.isArray(ledger) && { ledger_enabled: ledgerMethodIds(ledger) }),
    };
    await db.runAsync(
      `INSERT INTO store_settings (store_id, pos_payment_methods, created_at, updated_at) VALUES (?1, ?2, ?3, ?3)
       ON CONFLICT(store_id) DO UPDATE SET pos_payment_methods = ?2, updated_at = ?3`,
      [storeId, JSON.stringify(choice), nowIso()],
    );
    await writeAllowed(db, storeId, methods);
    if (choice.ledger_enabled) await writeLedgerMethods(db, storeId, choice.ledger_enabled);
  }, `posPaymentPolicy:${storeId}`);
}

/** The server told of a new choice, as a record or as JSON text. Never fails. */
export async function adoptChangedPaymentMethods(storeId: string, changed: unknown): Promise<void> {
  try {
    const choice: unknown = typeof changed === 'string' ? JSON.parse(changed) : changed;
    const { methods, ledger_enabled } = parseStorePaymentOverride(choice);
    const namesLedger = isRecord(choice) && Array.isArray(choice.ledger_enabled);
    // The pull may have been first. Its copy stays as the server wrote it: in another shape it would count as drift.
    const { override } = await withLocalDb((db) => readOverride(db, storeId));
    if (stableStringify(override) !== stableStringify(choice)) {
      await persistStorePosPaymentOverride(storeId, methods, namesLedger ? ledger_enabled : undefined);
    }
  } catch (error) {
    console.warn('[pos-payment-policy] The changed payment methods were not stored', error);
  }
  await refreshPosPaymentPolicyFromApi(storeId);
}

interface OutletRefresh {
  /** A failure holds the next throttled refresh back as a success does. */
  endedAt?: number;
  fingerprint?: string;
  running?: { done: Promise<void>; isForced: boolean };
}

const refreshes = new Map<string, OutletRefresh>();
let announcedStoreId: string | null = null;

/** Never fails: without an answer the device goes on with what it has. */
export async function refreshPosPaymentPolicyFromApi(
  storeId: string | null | undefined,
  { force = false, maxAgeMs = 0 }: { force?: boolean; maxAgeMs?: number } = {},
): Promise<void> {
  if (!storeId) return;
  const outlet = refreshes.get(storeId) ?? {};
  refreshes.set(storeId, outlet);
  const isForced = force || !(maxAgeMs > 0);
  const age = Date.now() - (outlet.endedAt ?? Number.NEGATIVE_INFINITY);
  if (!isForced && age >= 0 && age < maxAgeMs) return;
  if (outlet.running && (outlet.running.isForced || !isForced)) return outlet.running.done;

  const running = { done: fetchAndCachePosPaymentPolicy(storeId, outlet, force), isForced };
  outlet.running = running;
  await running.done;
  if (outlet.running === running) outlet.running = undefined;
}

/**
 * Asks for an outlet's tenders until they are known here: without a network only cash is offered before that. The
 * register asks too, but a sales rep may open it for the first time on the road.
 */
export async function learnPosPaymentMethods(storeId: string): Promise<void> {
  if (await withLocalDb((db) => readCache(db, allowedKey(storeId)))) return;
  await refreshPosPaymentPolicyFromApi(storeId);
}

async function fetchAndCachePosPaymentPolicy(storeId: string, outlet: OutletRefresh, force: boolean): Promise<void> {
  try {
    const answer = await apiClient.get(`/payments/methods?store_id=${encodeURIComponent(storeId)}`, undefined, {
      skipSessionInvalidation: true,
      suppressPermissionDenied: true,
    });
    const {
      pos_payment_policy: policy,
      allowed_methods: allowed,
      ledger_enabled: ledger,
    } = isRecord(answer) ? answer : {};
    await withDbTransaction(async (db) => {
      if (policy) await writeCache(db, POLICY_KEY, parseRemotePosPaymentPolicy(policy));
      if (Array.isArray(allowed)) await writeAllowed(db, storeId, allowed);
      if (Array.isArray(ledger)) await writeLedgerMethods(db, storeId, ledger);
    }, `posPaymentPolicy:${storeId}`);

    const fingerprint = JSON.stringify([policy, allowed, ledger]);
    if (force || fingerprint !== outlet.fingerprint || storeId !== announcedStoreId) {
      announcedStoreId = storeId;
      localDataEvents.emit({
        source: 'background-sync',
        reason: 'pos-payment-policy-refresh',
        tables: ['store_settings'],
      });
    }
    outlet.fingerprint = fingerprint;
  } catch (error) {
    console.warn('[pos-payment-policy] Failed to refresh policy from API', error);
  }
  outlet.endedAt = Date.now();
}
