/*
 * Merges the report catalogs of many outlets into one list for the organisation, with a status per
 * outlet and a verdict over all of them. Everything reads an outlet through reportsOf, which
 * accepts both the full shape and the compact one that withoutRepeats makes. For a kept catalog,
 * withOwnLocks replaces the locks first, and aggregateCcReportArtifacts then counts outlets and
 * gathers reasons. The two label functions at the end only word that result. The functions return
 * new objects and leave the catalog they are given unchanged.
 */
import { type CatalogReport, type ExclusionReason, NEEDS_MANAGER, type ReportCatalog } from '../catalog';

// Which of an organisation's outlets offer a report, and why the others don't.

interface MerchantReportArtifact extends CatalogReport {
  /** Where the report shows: "cc" is the organisation's own library. */
  surfaces?: readonly string[];
  metric_ids?: readonly string[];
  phase?: string;
}

export interface OutletReportCatalog extends Omit<ReportCatalog, 'artifacts' | 'exclusions' | 'source'> {
  store_id?: string;
  store_name?: string;
  artifacts: readonly MerchantReportArtifact[];
  exclusions: readonly MerchantReportArtifact[];
  resolved_artifacts?: readonly MerchantReportArtifact[] | null;
}

export interface MerchantReportCatalog {
  outlets: readonly OutletReportCatalog[];
  resolved_artifacts?: readonly MerchantReportArtifact[] | null;
  cached_at?: string;
  source: 'network' | 'cache';
}

export type Availability = 'available_all' | 'available_some' | 'permission_locked' | 'not_applicable' | 'disabled';

export interface CcOutletReportStatus {
  store_id: string;
  store_name: string;
  enabled: boolean;
  reasons: readonly ExclusionReason[];
}

export interface CcReportAvailability extends MerchantReportArtifact {
  enabled: boolean;
  reasons: readonly ExclusionReason[];
  availability: Availability;
  included_count: number;
  total_count: number;
  included_store_ids: string[];
  outlet_statuses: CcOutletReportStatus[];
}

const UNRESOLVED: ExclusionReason = {
  code: 'not_resolved',
  message: 'This report was not resolved for the outlet.',
};

/**
 * A resolved list, even an empty one, takes the place of the other two. Otherwise a report that is
 * both offered and excluded counts as offered, and the excluded ones are forced to enabled: false.
 * The empty domain and permission are only defaults, which the report's own values overwrite.
 */
function reportsOf(outlet: OutletReportCatalog): readonly MerchantReportArtifact[] {
  if (outlet.resolved_artifacts) return outlet.resolved_artifacts;
  const offered = new Set(outlet.artifacts.map(({ id }) => id));
  const excluded = outlet.exclusions.filter(({ id }) => !offered.has(id));
  return [
    ...outlet.artifacts,
    ...excluded.map((report) => ({ domain: '', permission: '', ...report, enabled: false })),
  ];
}

/**
 * The same catalog with each report described once. Fifty outlets with forty reports would else take a tenth of what a
 * browser lets the application keep.
 */
export function withoutRepeats(catalog: MerchantReportCatalog): MerchantReportCatalog {
  const described = new Map<string, MerchantReportArtifact>();
  const describe = (reports: readonly MerchantReportArtifact[]) => {
    // Reasons and the enabled flag differ by outlet, so they are kept out of the shared
    // description.
    for (const { reasons: _, enabled: __, ...report } of reports) {
      const known = described.get(report.id);
      const surfaces = [...new Set([...(known?.surfaces ?? []), ...(report.surfaces ?? [])])];
      // The first description stays unless it has no domain and a later one does. Surfaces are
      // joined from all of them, since a single "cc" puts a report in the library.
      const about = known?.domain || !report.domain ? (known ?? report) : report;
      described.set(report.id, { ...about, surfaces });
    }
  };
  describe(catalog.resolved_artifacts ?? []);
  const outlets = catalog.outlets.map(({ store_id, store_name, audiences, ...outlet }) => {
    const reports = reportsOf({ audiences, ...outlet });
    describe(reports);
    const artifacts = reports.map(({ id, enabled, reasons }) => ({ id, enabled, reasons }));
    // Excluded reports stay in artifacts with enabled: false, which is why exclusions can be
    // empty. The outlet's resolved_artifacts must be left out, or reportsOf would go on reading
    // the long form.
    return { store_id, store_name, audiences, artifacts, exclusions: [] };
  });
  return { ...catalog, resolved_artifacts: [...described.values()], outlets };
}

const isLock = ({ code, lock }: ExclusionReason) => code === 'permission' || lock === true;

/**
 * A kept catalog was fetched for whoever was signed in then, and its locks are that person's. `may` says what this one may
 * do at an outlet, and nothing where that isn't known: there the catalog's word stands.
 */
export function withOwnLocks(
  catalog: MerchantReportCatalog,
  may: (storeId: string, permission: string) => boolean | undefined,
): MerchantReportCatalog {
  // Outlets that went through withoutRepeats carry no permission of their own, so it is looked up
  // here by report id.
  const permissions = new Map(catalog.resolved_artifacts?.map(({ id, permission }) => [id, permission]));
  const outlets = catalog.outlets.map((outlet) => {
    const reports = reportsOf(outlet).map((report) => {
      const { reasons = [] } = report;
      const permission = report.permission || permissions.get(report.id);
      const isOpen = report.enabled === true;
      // Only an open report, or one closed by locks alone, can change with the person. A closed
      // report with no reasons, or with any other kind of reason, stays closed whatever this
      // person may do.
      if (!permission || !(isOpen || (reasons.length > 0 && reasons.every(isLock)))) return report;
      // An undefined answer falls back to the present state, so the report is returned as it was.
      const allowed = may(outlet.store_id ?? '', permission) ?? isOpen;
      if (allowed === isOpen) return report;
      const lock = { code: 'permission', message: NEEDS_MANAGER, lock: true };
      return { ...report, enabled: allowed, reasons: allowed ? [] : [lock] };
    });
    // Written to resolved_artifacts because reportsOf reads that before artifacts and exclusions.
    return { ...outlet, resolved_artifacts: reports };
  });
  return { ...catalog, outlets };
}

function distinctReasons(statuses: readonly CcOutletReportStatus[]): ExclusionReason[] {
  const byText = new Map<string, ExclusionReason>();
  for (const reason of statuses.flatMap(({ reasons }) => reasons)) {
    const { code, rule, message, permission } = reason as ExclusionReason & { rule?: string; permission?: string };
    // An array in JSON keeps the parts apart, so that text moving from one field to the next can't
    // make two different reasons look the same.
    const text = JSON.stringify([code ?? '', rule ?? '', message ?? '', permission ?? '']);
    if (!byText.has(text)) byText.set(text, reason);
  }
  return [...byText.values()];
}

/**
 * With 2 of 3 outlets enabled this is available_some, and reasons count only when none is. A lock
 * outranks an automatic rule, so one outlet that lacks just the permission makes the whole report
 * permission_locked. No outlets at all gives disabled.
 */
function availabilityOf(statuses: readonly CcOutletReportStatus[], reasons: readonly ExclusionReason[]): Availability {
  const enabled = statuses.filter((status) => status.enabled).length;
  if (enabled > 0) return enabled === statuses.length ? 'available_all' : 'available_some';
  if (reasons.some(isLock)) return 'permission_locked';
  return reasons.some(({ code }) => code === 'auto_rule') ? 'not_applicable' : 'disabled';
}

export function aggregateCcReportArtifacts(catalog: MerchantReportCatalog | null | undefined): CcReportAvailability[] {
  if (!catalog) return [];
  const outlets = catalog.outlets.map((outlet) => ({ outlet, reports: reportsOf(outlet) }));
  const all = [...(catalog.resolved_artifacts ?? []), ...outlets.flatMap(({ reports }) => reports)];
  // One mention of "cc" anywhere, in the catalog's list or at a single outlet, admits the report
  // for all outlets.
  const inLibrary = new Set(all.filter(({ surfaces }) => surfaces?.includes('cc')).map(({ id }) => id));
  const chosen = new Map<string, MerchantReportArtifact>();
  for (const report of all) {
    const known = chosen.get(report.id);
    // The catalog's own list comes first in the loop, so its description wins unless it lacks a
    // domain that an outlet's copy has.
    if (inLibrary.has(report.id) && (!known || (!known.domain && report.domain))) chosen.set(report.id, report);
  }
  const byOutlet = outlets.map(({ outlet, reports }) => ({
    outlet,
    reports: new Map(reports.map((report) => [report.id, report])),
  }));
  // Each report gets a status for every outlet, in the catalog's order. An outlet that doesn't
  // know the report counts as not enabled, with UNRESOLVED as its reason, so the total is always
  // the number of outlets.
  return [...chosen.values()].map((report) => {
    const outlet_statuses = byOutlet.map(({ outlet, reports }): CcOutletReportStatus => {
      const own = reports.get(report.id);
      return {
        store_id: outlet.store_id ?? '',
        store_name: outlet.store_name?.trim() || 'Unnamed outlet',
        enabled: own?.enabled === true,
        reasons: own?.reasons ?? [UNRESOLVED],
      };
    });
    const reasons = distinctReasons(outlet_statuses);
    const included_store_ids = outlet_statuses
      .filter(({ enabled }) => enabled)
      .flatMap(({ store_id }) => store_id || []);
    return {
      ...report,
      enabled: included_store_ids.length > 0,
      reasons,
      availability: availabilityOf(outlet_statuses, reasons),
      included_count: included_store_ids.length,
      total_count: outlet_statuses.length,
      included_store_ids,
      outlet_statuses,
    };
  });
}

export function ccAvailabilityLabel(report: CcReportAvailability): string {
  const { included_count: included, total_count: total } = report;
  const labels: Record<Availability, string> = {
    available_all: `All ${total} outlets`,
    available_some: `${included} of ${total} outlets`,
    permission_locked: 'Permission required',
    not_applicable: 'Not applicable yet',
    disabled: 'Unavailable',
  };
  return labels[report.availability];
}

export function ccUnavailableReason({ enabled, reasons }: CcReportAvailability): string | null {
  if (enabled) return null;
  // Reasons with different codes can share a message, so texts are made distinct once more after
  // trimming.
  const messages = new Set(reasons.map(({ message }) => message?.trim()).filter(Boolean));
  return [...messages].join(' ') || 'This report is unavailable for every outlet.';
}
