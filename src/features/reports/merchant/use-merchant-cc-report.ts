/*
 * Holds the state of one report between the choices a person makes and the figures and files that
 * come of them. Choices are restored from the saved view first, then checked against the outlets
 * in the catalog, then turned into a query. That query is the key of the reading and also goes to
 * the CSV export, so the file follows the same choices as the screen. At a till the query is
 * locked to the outlet of the session, whatever outlets are chosen.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { useServerData } from '@/components/data';
import { useBusinessToday } from '@/components/dates/use-business-today';
import { useMerchantRights } from '@/components/organisation/navigation/use-places';
import { useActiveMerchantId } from '@/components/organisation/use-active-merchant';
import { usePlace } from '@/components/place';
import { outletScopeChipLabel } from '@/components/report/frame/outlet-scope';
import { resolveStoreTimezone } from '@/lib/dates/store-timezone';
import type { PageOrientation } from '@/lib/documents/kinds';
import { formatCurrency } from '@/lib/money';
import {
  choicesOfRange,
  openingChoices,
  type ReportChoices,
  rangeIdOf,
  reportQueryOf,
  viewQueryOf,
} from '@/lib/reports/merchant/choices';
import { reportTitle } from '@/lib/reports/merchant/library';
import { reportQueryString } from '@/lib/reports/merchant/query';
import { reportExportService } from '@/services/documents/report-export-service';
import { fetchMerchantReportCsv, fetchMerchantReportData } from '@/services/reports/merchant/data';
import { readMerchantReportSavedView, writeMerchantReportSavedView } from '@/services/reports/merchant/saved-views';
import { useAuthStore } from '@/stores/auth-store';
import { showPermissionDenied } from '@/stores/permission-denied-store';
import { openStoreIdOf } from '@/stores/session-state';
import { type MerchantCatalog, useMerchantCatalog } from './use-merchant-catalog';

interface Options {
  /** For a report that is opened at a till: it shows that outlet only. */
  lockToSessionOutlet?: boolean;
  initialAgentId?: string | null;
}

/** Those that offer the report; all of them for one that the catalog doesn't list. */
function outletsFor(reportId: string, found: MerchantCatalog | undefined) {
  const report = found?.reports.find(({ id }) => id === reportId);
  return (found?.catalog.outlets ?? []).flatMap(({ store_id: id, store_name, audiences = [] }) =>
    id && (!report || report.included_store_ids.includes(id))
      ? { id, name: store_name?.trim() || 'Unnamed outlet', audiences }
      : [],
  );
}

/** One report of the organisation: what is chosen on it, what the server answers, and its files. */
export function useMerchantCcReport(reportId: string, options: Options = {}) {
  const { lockToSessionOutlet = false, initialAgentId = null } = options;
  const { merchantId, loading: isSeekingMerchant } = useActiveMerchantId();
  const userId = useAuthStore(({ user }) => user?.id ?? null);
  const sessionOutletId = useAuthStore(openStoreIdOf);
  // The outlet is handed over even without a lock. isLocked tells whether it counts.
  const opened = { reportId, initialAgentId, isLocked: lockToSessionOutlet, sessionOutletId };
  const { choices, change, isRestored, save } = useChoices(merchantId, userId, opened);

  const catalog = useMerchantCatalog(merchantId);
  const allOutlets = outletsFor(reportId, catalog.data);
  // Without an open outlet no id matches, so a locked report has an empty list.
  const outlets = lockToSessionOutlet ? allOutlets.filter(({ id }) => id === sessionOutletId) : allOutlets;
  // A saved outlet may be gone, or be another's by now.
  const known = choices.outletIds?.filter((id) => !catalog.data || outlets.some((outlet) => outlet.id === id));
  // Null stands for all outlets. With three outlets, two chosen ids are kept, while three become
  // null, as does a choice of which nothing is left.
  const outletIds = known?.length && (!catalog.data || known.length < outlets.length) ? known : null;

  const lockedTo = lockToSessionOutlet ? sessionOutletId : null;
  const query = reportQueryOf(reportId, { ...choices, outletIds }, lockedTo);
  // Asking too early would fetch figures for choices that are about to change. A locked report
  // needs its outlet. Otherwise a choice of all outlets can go ahead at once, while saved ids wait
  // until the catalog has loaded or failed.
  const mayAsk =
    isRestored &&
    merchantId &&
    (lockToSessionOutlet ? lockedTo : choices.outletIds === null || catalog.status !== 'loading');
  // "Today" is another day after midnight.
  const today = useBusinessToday(resolveStoreTimezone(usePlace().timezone));
  // The key carries all that the answer depends on, so a new choice or a new day starts a new
  // reading. A null key asks for nothing and leaves the status at loading.
  const reading = useServerData(mayAsk ? `${merchantId} ${today} ${reportId}${reportQueryString(query)}` : null, () =>
    fetchMerchantReportData(merchantId ?? '', reportId, query),
  );

  const { can } = useMerchantRights();
  // The server's word wins, also when it is false. The person's own rights fill in until there is
  // an answer.
  const canExport = reading.data?.can_export ?? can('reports', 'export');
  const currency = reading.data?.currency ?? 'GHS';
  const selection = { outlets, selectedIds: outletIds };
  return {
    ...choices,
    reportId,
    /** Also known before the answer is there. */
    title: reportTitle(reportId, reading.data?.title ?? catalog.data?.reports.find(({ id }) => id === reportId)?.title),
    merchantId,
    /** The person belongs to no outlet, and there is nothing to wait for. */
    hasNoMerchant: !merchantId && !isSeekingMerchant,
    lockToSessionOutlet,
    /** With `Loaded` or `ReportFrame` it draws wait, failure and retry. */
    reading,
    data: reading.data,
    query,
    /** Of the outlets that the answer covers. */
    currency,
    money: (cents: number) => formatCurrency(cents, currency),
    /** Changes several choices at once. */
    change,
    rangeId: rangeIdOf(choices),
    setRangeId: (id: string) => change(choicesOfRange(id)),
    // Clears allDates as well, since change merges and an earlier choice of all dates would
    // otherwise stay set beside the new range.
    setCustomRange: (from: string, to: string) => change({ from, to, allDates: false }),
    setAgentId: (agentId: string | null) => change({ agentId }),
    setAudience: (audience: ReportChoices['audience']) => change({ audience }),
    setChannel: (channel: ReportChoices['channel']) => change({ channel }),
    setCompare: (compare: boolean) => change({ compare }),
    outlets,
    outletIds,
    setOutletIds: (ids: readonly string[] | null) => change({ outletIds: ids }),
    outletScope: {
      ...selection,
      label: outletScopeChipLabel(selection),
      onChange: lockToSessionOutlet ? undefined : (ids: readonly string[] | null) => change({ outletIds: ids }),
    },
    audiences: [...new Set(outlets.flatMap(({ audiences }) => audiences))],
    saveView: save,
    canExport,
    denyExport: () =>
      showPermissionDenied({
        permission: 'reports:export',
        message: 'Export needs a manager report-export permission.',
      }),
    // The search is added here alone, because it is no part of the query that the screen reads
    // with. A failed fetch or export rejects to the caller.
    exportCsv: async (counts?: string, search?: string) => {
      const { filename, content } = await fetchMerchantReportCsv(merchantId ?? '', reportId, { ...query, search });
      await reportExportService.exportCsv({ fileName: filename, content, counts });
    },
    // Named after the range that the answer covers, which is left out of the name while there is
    // no answer.
    exportPdf: (html: string, orientation: PageOrientation = 'portrait') =>
      reportExportService.exportPdf({ fileName: fileNameOf(reportId, reading.data?.range), html, orientation }),
  };
}

export type MerchantCcReport = ReturnType<typeof useMerchantCcReport>;

/**
 * Parts that are missing are skipped: outlet_compare from 2024-03-01 to 2024-03-31 gives
 * outlet_compare_2024-03-01_2024-03-31, and without a range just outlet_compare.
 */
const fileNameOf = (reportId: string, range?: { from?: string | null; to?: string | null }) =>
  [reportId, range?.from, range?.to].filter(Boolean).join('_');

type Opened = Parameters<typeof openingChoices>[0];

/** The choices of one person on one report. They begin as the person saved them on this device. */
function useChoices(merchantId: string | null, userId: string | null, opened: Opened) {
  const { reportId, isLocked, sessionOutletId } = opened;
  // The till and the organisation hold separate choices: the last part is the outlet's id under a
  // lock and "false" without one. Opening another outlet at a locked till therefore reads the
  // choices again.
  const key = merchantId && userId ? [merchantId, userId, reportId, isLocked && sessionOutletId].join(' ') : null;
  const [held, setHeld] = useState<{ key: string; choices: ReportChoices } | null>(null);
  // Names no outlet, so the till and the organisation share one saved view. That is why save
  // treats a locked report differently.
  const owner = { merchantId: merchantId ?? '', userId: userId ?? '', reportId };
  // An effect event sees the newest opened and owner. As dependencies, these objects would restart
  // the effect at each render, because they are built anew.
  const read = useEffectEvent(async () => openingChoices(opened, await readMerchantReportSavedView(owner)));
  useEffect(() => {
    if (!key) return;
    // A slow read for an earlier key must not overwrite the choices of the present one.
    let isCurrent = true;
    void read().then((choices) => {
      if (isCurrent) setHeld({ key, choices });
    });
    return () => {
      isCurrent = false;
    };
  }, [key]);

  // Right after the key changes, the held choices still belong to the old one. They are ignored
  // until the new ones have been read.
  const isRestored = held !== null && held.key === key;
  const choices = isRestored ? held.choices : openingChoices(opened, null);
  // Builds on the last state, so two changes in a row both count. A change made before the choices
  // are restored is dropped, as there is nothing yet to merge it into.
  const change = (changes: Partial<ReportChoices>) =>
    setHeld((last) => (last?.key === key ? { ...last, choices: { ...last.choices, ...changes } } : last));
  const save = async () => {
    // A till's save must not narrow the organisation's view, so the earlier view is read just
    // before writing and its outlets are carried over.
    const lockedOver = isLocked ? { earlier: await readMerchantReportSavedView(owner) } : undefined;
    const { updated_at } = await writeMerchantReportSavedView({ ...owner, query: viewQueryOf(choices, lockedOver) });
    // Set after the write has succeeded. If that fails, save rejects and the old time stays.
    change({ savedAt: updated_at });
  };
  return { choices, change, isRestored, save };
}
