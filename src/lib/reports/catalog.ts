/*
 * Supplies the catalog of reports in two ways: `buildOfflineCoreCatalog` makes one from the
 * built-in definitions, and `readCatalog` checks a value of unknown shape. Both sort reports into
 * `artifacts`, which are offered, and `exclusions`, which are not, and both set `source` to tell
 * where the catalog came from.
 */
import { isRecord } from '@/lib/values/guards';
import { TILL_HUB_DEFINITIONS } from './definitions';

export const NEEDS_MANAGER = 'You need a manager permission to open this report.';

export type Can = (resource: string, action: string) => boolean;

export interface ExclusionReason {
  code: string;
  message?: string;
  /** The report is shown locked; any other reason hides it. */
  lock?: boolean;
}

export interface CatalogReport {
  id: string;
  title?: string;
  pack?: string;
  domain?: string;
  permission?: string;
  offline_core?: boolean;
  enabled?: boolean;
  reasons?: readonly ExclusionReason[];
}

/** Which reports an outlet offers to the person who asked, and why not the others. */
export interface ReportCatalog {
  store_id?: string;
  artifacts: readonly CatalogReport[];
  exclusions?: readonly CatalogReport[];
  audiences?: readonly string[];
  packs?: Readonly<Record<string, unknown>>;
  version?: number;
  source: 'network' | 'cache' | 'offline_core';
  cached_at?: string;
}

/**
 * Splits "resource:action" at the colon; a missing action is passed as empty text. Without `can`
 * the answer is true, while a false from it stays false, as `??` replaces only null and undefined.
 */
export function isAllowed(permission: string, can?: Can): boolean {
  const [resource = '', action = ''] = permission.split(':');
  return can?.(resource, action) ?? true;
}

/** For a till that has never had the server's catalog. */
export function buildOfflineCoreCatalog(storeId: string, can?: Can): ReportCatalog {
  const core = TILL_HUB_DEFINITIONS.filter(({ isOfflineCore }) => isOfflineCore);
  // A report that is not permitted is kept with a reason that has `lock`, so it ends among the
  // exclusions and can be shown locked.
  const reports = core.map(({ id, title, pack, permission, domain }) => {
    const enabled = isAllowed(permission, can);
    return {
      id,
      title,
      pack,
      permission,
      domain,
      offline_core: true,
      enabled,
      reasons: enabled ? [] : [{ code: 'permission', message: NEEDS_MANAGER, lock: true }],
    };
  });
  return {
    store_id: storeId,
    audiences: [],
    packs: {},
    artifacts: reports.filter(({ enabled }) => enabled),
    exclusions: reports.filter(({ enabled }) => !enabled),
    version: 1,
    source: 'offline_core',
    cached_at: new Date().toISOString(),
  };
}

/**
 * Drops entries without a text id and checks no other field. What is no list counts as empty, so
 * exclusions may be missing.
 */
const reportsIn = (list: unknown): CatalogReport[] =>
  Array.isArray(list) ? list.filter((entry) => isRecord(entry) && typeof entry.id === 'string') : [];

/** Null for what is no catalog. */
export function readCatalog(value: unknown, source: ReportCatalog['source']): ReportCatalog | null {
  if (!isRecord(value) || !Array.isArray(value.artifacts)) return null;
  // The checked lists and `source` come after the spread, so they win over the same fields in
  // `value`.
  return { ...value, artifacts: reportsIn(value.artifacts), exclusions: reportsIn(value.exclusions), source };
}
