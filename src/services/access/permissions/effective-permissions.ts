import { nowIso } from '@/lib/dates/time';
import type { PermissionGrant } from '@/lib/permissions/grant';
import { isRecord } from '@/lib/values/guards';
import { filledText } from '@/lib/values/server-row';
import { keyValueStore } from '@/platform/storage/key-value';
import { apiClient } from '@/services/api';

// The server's word on what a user may do at an outlet, kept in memory and on the device, so that it also serves
// offline and after a restart.

/** How long an answer is taken as it is, and a failure not tried again. */
export const PERMISSION_FRESH_MS = 60_000;

type GrantListener = (grant: PermissionGrant) => void;

interface RefreshOptions {
  force?: boolean;
  /** A 401 answer signs nobody out. */
  skipSessionInvalidation?: boolean;
}

interface Known {
  grant?: PermissionGrant;
  succeededAt?: number;
  failedAt?: number;
  /** The number of the fetch whose answer stands. */
  appliedFetch?: number;
}

let lastFetch = 0;
const known = new Map<string, Known>();
const inFlight = new Map<string, { forced: boolean; answer: Promise<PermissionGrant> }>();
const listeners = new Map<string, Set<GrantListener>>();

const keyOf = (storeId: string, userId: string) => `${storeId}:${userId}`;
const deviceKeyOf = (storeId: string, userId: string) => `pos:effective_permissions:${keyOf(storeId, userId)}`;

function remember(key: string, facts: Known): void {
  known.set(key, { ...known.get(key), ...facts });
}

/** Asks the server, unless a fresh answer is at hand or somebody else is asking already. */
export async function refreshEffectivePermissions(
  storeId: string,
  userId: string,
  { force = false, maxAgeMs = 0, skipSessionInvalidation }: RefreshOptions & { maxAgeMs?: number } = {},
): Promise<PermissionGrant> {
  if (!force && maxAgeMs > 0) {
    const cached = await loadCachedPermissions(storeId, userId);
    if (cached && isWithin(maxAgeMs, Date.parse(cached.fetchedAt))) return cached;
  }
  const key = keyOf(storeId, userId);
  const running = inFlight.get(key);
  // Whoever insists on a new answer knows of a change that the running request may have missed.
  if (running && (running.forced || !force)) return running.answer;

  const started = { forced: force, answer: fetchPermissions(storeId, userId, skipSessionInvalidation) };
  inFlight.set(key, started);
  try {
    return await started.answer;
  } finally {
    if (inFlight.get(key) === started) inFlight.delete(key);
  }
}

const isWithin = (ms: number, since: number | undefined) => {
  const age = Date.now() - (since ?? Number.NaN);
  return age >= 0 && age < ms;
};

async function fetchPermissions(
  storeId: string,
  userId: string,
  skipSessionInvalidation?: boolean,
): Promise<PermissionGrant> {
  const key = keyOf(storeId, userId);
  lastFetch += 1;
  const fetchNumber = lastFetch;
  try {
    const answer = await apiClient.get(`/stores/${encodeURIComponent(storeId)}/staff/me/permissions`, undefined, {
      suppressPermissionDenied: true,
      skipSessionInvalidation,
    });
    const grant = grantFromAnswer(answer);
    remember(key, { succeededAt: Date.now(), failedAt: undefined });
    // The fetch started last wins, in whatever order the answers arrive.
    const { appliedFetch = 0, grant: newer } = known.get(key) ?? {};
    if (appliedFetch > fetchNumber) return newer ?? grant;
    remember(key, { appliedFetch: fetchNumber });
    await saveCachedPermissions(storeId, userId, grant);
    return grant;
  } catch (error) {
    remember(key, { failedAt: Date.now() });
    throw error;
  }
}

function grantFromAnswer(answer: unknown): PermissionGrant {
  const { role, full_access, permissions, org_role } = isRecord(answer) ? answer : {};
  const list = textList(permissions);
  return {
    role: filledText(role),
    fullAccess: full_access === true || list.includes('*'),
    permissions: list,
    fetchedAt: nowIso(),
    orgRole: org_role === 'admin' ? 'admin' : null,
  };
}

const textList = (value: unknown) =>
  Array.isArray(value) ? value.filter((entry): entry is string => typeof entry === 'string') : [];

/** For frequent causes. Null when nothing was asked because the last answer or failure is fresh. */
export async function refreshEffectivePermissionsIfStale(
  storeId: string,
  userId: string,
  freshMs = PERMISSION_FRESH_MS,
  { force, skipSessionInvalidation }: RefreshOptions = {},
): Promise<PermissionGrant | null> {
  const { succeededAt, failedAt } = known.get(keyOf(storeId, userId)) ?? {};
  if (!force && (isWithin(freshMs, succeededAt) || isWithin(freshMs, failedAt))) return null;
  return refreshEffectivePermissions(storeId, userId, { force, skipSessionInvalidation });
}

export function peekCachedPermissionsSync(storeId: string, userId: string): PermissionGrant | null {
  return known.get(keyOf(storeId, userId))?.grant ?? null;
}

export async function loadCachedPermissions(storeId: string, userId: string): Promise<PermissionGrant | null> {
  try {
    const stored = parseGrant(await keyValueStore.getItem(deviceKeyOf(storeId, userId)));
    if (!stored) return null;
    const held = peekCachedPermissionsSync(storeId, userId);
    const heldAt = Date.parse(held?.fetchedAt ?? '');
    if (held && !Number.isNaN(heldAt) && !(Date.parse(stored.fetchedAt) >= heldAt)) return held;
    remember(keyOf(storeId, userId), { grant: stored });
    return stored;
  } catch {
    return null;
  }
}

function parseGrant(text: string | null): PermissionGrant | null {
  const stored: unknown = JSON.parse(text ?? 'null');
  if (!isRecord(stored)) return null;
  return {
    role: filledText(stored.role),
    fullAccess: stored.fullAccess === true,
    permissions: textList(stored.permissions),
    fetchedAt: filledText(stored.fetchedAt) ?? '',
    orgRole: stored.orgRole === 'admin' ? 'admin' : null,
  };
}

export async function saveCachedPermissions(storeId: string, userId: string, grant: PermissionGrant): Promise<void> {
  const key = keyOf(storeId, userId);
  remember(key, { grant });
  for (const listener of [...(listeners.get(key) ?? [])]) {
    try {
      listener(grant);
    } catch (error) {
      console.error('[permissions] A listener failed', error);
    }
  }
  await keyValueStore.setItem(deviceKeyOf(storeId, userId), JSON.stringify(grant));
}

/** Calls the listener with every answer that is saved from now on. */
export function subscribeEffectivePermissions(storeId: string, userId: string, listener: GrantListener): () => void {
  const key = keyOf(storeId, userId);
  const ofKey = listeners.get(key) ?? new Set();
  listeners.set(key, ofKey.add(listener));
  return () => {
    ofKey.delete(listener);
    if (ofKey.size === 0 && listeners.get(key) === ofKey) listeners.delete(key);
  };
}

/** Nobody is signed in: the next user starts from what the device holds. Requests under way go on. */
export function clearEffectivePermissionsMemory(): void {
  known.clear();
}
