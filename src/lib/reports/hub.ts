/*
 * Decides which reports the till's hub shows, and whether each is open or locked, by laying the
 * catalog over the fixed table. Each definition is looked up among the catalog's artifacts and
 * exclusions, and its permission is checked before any state is chosen. A result of null drops the
 * entry, and the table's order is kept.
 */
import { type Can, isAllowed, NEEDS_MANAGER, type ReportCatalog } from './catalog';
import { STAFF_CASH_UPS, TILL_HUB_DEFINITIONS } from './definitions';

export const REPORT_HUB_HREF = '/(tabs)/reports';

export const TILL_HUB_ALWAYS_LISTED: readonly string[] = [STAFF_CASH_UPS];

export const TILL_HUB_PACK_LABELS: Readonly<Record<string, string>> = {
  reports_core: 'Core',
  reports_inventory: 'Inventory',
  reports_finance_tax: 'Finance & tax',
  reports_field: 'Field',
};

type Definition = (typeof TILL_HUB_DEFINITIONS)[number];

export type TillHubEntry = Definition & { state: 'open' | 'locked'; lockReason?: string };

export function composeTillHubEntries(
  catalog?: ReportCatalog | null,
  can?: Can,
  options?: { staffCashUpsVisible?: boolean },
): TillHubEntry[] {
  // Only an explicit false hides the staff cash-ups; an option left out shows them.
  return TILL_HUB_DEFINITIONS.filter(
    ({ id }) => id !== STAFF_CASH_UPS || options?.staffCashUpsVisible !== false,
  ).flatMap((definition) => entryOf(definition, catalog, can) ?? []);
}

function entryOf(definition: Definition, catalog?: ReportCatalog | null, can?: Can): TillHubEntry | null {
  const [artifact, exclusion] = [catalog?.artifacts, catalog?.exclusions].map((list) =>
    list?.find(({ id }) => id === definition.id),
  );
  const permission = artifact?.permission ?? exclusion?.permission ?? definition.permission;
  const allowed = isAllowed(permission, can);
  const open: TillHubEntry = {
    ...definition,
    permission,
    title: artifact?.title ?? exclusion?.title ?? definition.title,
    domain: artifact?.domain ?? definition.domain,
    pack: artifact?.pack ?? exclusion?.pack ?? definition.pack,
    state: 'open',
  };
  const locked = (lockReason = NEEDS_MANAGER): TillHubEntry => ({ ...open, state: 'locked', lockReason });

  // Comes before the catalog is consulted, so this report shows even without one, and disappears
  // rather than locks for whoever lacks the permission.
  if (TILL_HUB_ALWAYS_LISTED.includes(definition.id)) return allowed ? open : null;
  if (artifact || (definition.isLocal && catalog?.source === 'offline_core')) return allowed ? open : locked();
  const reasons = exclusion?.reasons ?? [];
  // One reason that is neither a lock nor about permission hides the report, even beside others
  // that are.
  if (!exclusion || reasons.some(({ code, lock }) => !lock && code !== 'permission')) return null;
  const [lock] = reasons;
  // Without a message from the catalog, the default of locked applies.
  if (!allowed) return locked(lock?.message);
  if (!lock) return null;
  // A kept catalog was fetched for whoever was signed in then.
  return catalog?.source === 'cache' ? open : locked(lock.message);
}
