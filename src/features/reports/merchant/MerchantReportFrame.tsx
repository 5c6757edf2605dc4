/*
 * Wraps the general report frame for reports of an organisation, adding outlet and period filters,
 * a saved view and exports. Data, filter values and their setters all come from `report`; this
 * component keeps no state of its own. It words the notice about missing rows once and gives it to
 * both the screen and the exported page. A refused request or an organisation without outlets
 * replaces the whole frame with an empty state.
 */
import { EmptyState } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { showWarningToast } from '@/components/overlays/toast';
import { ReportFrame, type ReportFrameProps, useReportExport } from '@/components/report/frame';
import { ReportScreenLayout } from '@/components/report/ReportScreenLayout';
import { ApiError } from '@/lib/api/api-error';
import type { PageOrientation } from '@/lib/documents/kinds';
import { NEEDS_MANAGER } from '@/lib/reports/catalog';
import { firstPresetOf } from '@/lib/reports/merchant/choices';
import { formatCount } from '@/lib/text/count';
import { CcReportFilters } from './filters/CcReportFilters';
import type { MerchantCcReport } from './use-merchant-cc-report';

export const MERCHANT_REPORTS_HREF = '/merchant/reports';

/**
 * Filters a report has to opt into; one that isn't named is neither offered nor counted in the
 * badge.
 */
export type Narrowing = 'audience' | 'channel' | 'compare';

/**
 * `reading`, `title` and `timezone` are left out of the inherited props because they are taken
 * from `report` here, with `title` added back as an optional override.
 */
interface MerchantReportFrameProps<Row> extends Omit<ReportFrameProps<Row>, 'reading' | 'title' | 'timezone'> {
  report: MerchantCcReport;
  /** Where it isn't the library's. */
  title?: string;
  /** False for a report of how things stand now. */
  hasPeriod?: boolean;
  /** What the report can be narrowed by, besides its outlets and period. */
  narrowBy?: readonly Narrowing[];
  /** A whole A4 page, for PDF and print. It is told what the screen says of rows that are missing. */
  html?: (cut: string) => string;
  orientation?: PageOrientation;
  /** The server has looked through the rows that were left out, and all that it found is here. */
  hasAllFound?: boolean;
}

/**
 * What a report is narrowed by when it says nothing; comparison has to be asked for.
 */
const SALES: readonly Narrowing[] = ['audience', 'channel'];

/** A report of the organisation: the report frame with the outlets, the saved view and the files of `report`. */
export function MerchantReportFrame<Row extends object>({
  report,
  hasPeriod = true,
  narrowBy = SALES,
  html,
  orientation,
  hasAllFound,
  filtersSlot,
  onBack,
  title = report.title,
  ...frame
}: MerchantReportFrameProps<Row>) {
  const { data, reading, outletScope, lockToSessionOutlet, audience, channel, compare } = report;
  const goBack = useSafeBackHandler(MERCHANT_REPORTS_HREF);
  const rowCount = data?.rows?.length ?? 0;
  // Empty unless the server cut the rows and the rest haven't been found since. With 500 rows here
  // and a `row_count` of 1200 it names both numbers; without a `row_count` it falls back to the
  // rows at hand.
  const cut =
    data?.truncated && !hasAllFound
      ? `Shows the first ${formatCount(rowCount)} of ${formatCount(data.row_count ?? rowCount)} rows; the totals count all of them.`
      : '';
  // Null until there is data, so there is nothing to export before that. The file name skips a
  // missing date, which keeps stray underscores out of it.
  const exportMenu = useReportExport(
    report,
    data
      ? {
          title,
          fileName: [report.reportId, data.range?.from, data.range?.to].filter(Boolean).join('_'),
          // The CSV gets the caller's own footer and search text, while the HTML page is given the
          // notice of missing rows.
          saveCsv: () => report.exportCsv(frame.footerText, frame.searchQuery),
          html: html && (() => html(cut)),
          orientation,
          rowCount,
        }
      : null,
  );
  // A failed save is caught here and told in a toast, so it doesn't disturb the report on screen.
  const save = async () => {
    try {
      await report.saveView();
    } catch (error) {
      console.warn('[merchant-report] The view was not saved', error);
      showWarningToast('Could not save this view on the device.');
    }
  };
  const { children, columns } = frame;
  const by = (filter: Narrowing) => narrowBy.includes(filter);
  // Empty parts are dropped before joining, so no loose space or separator is left when only one
  // of the texts exists.
  const counts = [cut, frame.footerText].filter(Boolean).join(' ');
  const foot = [data?.comparison?.note, counts].filter(Boolean).join(' · ');
  // Only a 403 counts as a refusal; other errors stay in `reading` and go to the frame.
  const isRefused = reading.error instanceof ApiError && reading.error.statusCode === 403;
  if (isRefused || report.hasNoMerchant)
    return (
      <ReportScreenLayout title={title} onBack={onBack ?? goBack}>
        {isRefused ? (
          <EmptyState icon="lock-closed-outline" title={NEEDS_MANAGER} />
        ) : (
          <EmptyState icon="bar-chart-outline" title="No outlets for this organisation yet." />
        )}
      </ReportScreenLayout>
    );
  // Order matters around `{...frame}`: a caller can replace what stands before it, such as the
  // empty texts, but not the reading, footer, badge or filters after it. The badge adds one each
  // for chosen outlets, audience and channel, so outlets plus an audience add 2. Outlets locked to
  // the session don't count, as the user can't change them.
  return (
    <ReportFrame
      title={title}
      onBack={onBack ?? goBack}
      columnPrefsId={`merchant_${report.reportId}`}
      columnPrefsScopeId={report.merchantId ?? undefined}
      subtitle={data?.coverage?.label}
      dateRangeId={hasPeriod ? report.rangeId : undefined}
      onDateRangeSelect={hasPeriod ? report.setRangeId : undefined}
      defaultDateRangeId={firstPresetOf(report.reportId)}
      outletScope={report.outlets.length > 0 ? outletScope : undefined}
      asOf={data?.as_of}
      timezone={data?.timezone}
      freshnessLabel={data ? undefined : ''}
      exportMenu={exportMenu ?? { items: [] }}
      refreshing={reading.isRefreshing}
      onRefresh={reading.retry}
      emptyTitle="Nothing in this period"
      emptyHint="Try another period or more outlets."
      {...frame}
      reading={reading}
      footerText={foot || undefined}
      extraFilterBadgeCount={
        (frame.extraFilterBadgeCount ?? 0) +
        [report.outletIds && !lockToSessionOutlet, by('audience') && audience, by('channel') && channel].filter(Boolean)
          .length
      }
      filtersSlot={
        <>
          {filtersSlot}
          <CcReportFilters
            key={`${report.from} ${report.to}`}
            outlets={report.outlets}
            outletIds={report.outletIds}
            onOutlets={lockToSessionOutlet ? undefined : report.setOutletIds}
            audiences={by('audience') ? report.audiences : []}
            audience={audience}
            onAudience={report.setAudience}
            channel={channel}
            onChannel={by('channel') ? report.setChannel : undefined}
            compare={compare}
            onCompare={by('compare') ? report.setCompare : undefined}
            from={report.from}
            to={report.to}
            onCustomRange={hasPeriod ? report.setCustomRange : undefined}
            savedViewAt={report.savedAt}
            onSaveView={save}
          />
        </>
      }
    >
      {children}
      {/* Otherwise it stands under the frame's own table. */}
      {foot && !columns ? <Hint>{foot}</Hint> : null}
    </ReportFrame>
  );
}
