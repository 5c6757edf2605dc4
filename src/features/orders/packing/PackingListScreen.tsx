/*
 * Shows the parcels waiting to be packed, as a list with the open one beside it on a wide screen
 * and as a list alone on a narrow one. The hook behind the queue reads the pages and keeps the
 * shared filters and ticks; this screen adds the progress filter, the choice of the open page and
 * the export menu. Completing a page hands back the id of the next one, which is opened in its
 * place, while null leaves the choice as it is.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { View } from 'react-native';
import { Loaded } from '@/components/data';
import { useDateRangeSelect } from '@/components/dates/use-date-range-select';
import { buildReportExportMenuItems } from '@/components/documents';
import { Banner, EmptyState, FilterBar, FiltersChip } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useFulfilmentModeRouteGuard } from '@/components/orders/use-fulfilment-mode';
import { workStyles } from '@/components/orders/WorkPage';
import { showErrorToast } from '@/components/overlays/toast';
import { ReportScreenLayout } from '@/components/report';
import { MasterDetailShell, PATTERN_B, useMasterDetailSplit, useOpenRow } from '@/components/split';
import { MasterList } from '@/components/split/MasterList';
import { HeaderSyncButton } from '@/components/status/SyncStatusBar';
import { calendarYmd } from '@/lib/dates/calendar-date';
import { buildPackingCsv, buildPackingQueueHtml } from '@/lib/orders/packing/documents';
import {
  findPackingPage,
  getPackingPageProgress,
  NO_INSTITUTION,
  type PackingPage,
  type PackingPageProgress,
  packingPageHref,
  summarizePackingPages,
} from '@/lib/orders/packing/pages';
import { reportCutNotice } from '@/lib/orders/report/window';
import { reportExportService } from '@/services/documents/report-export-service';
import { PackingDetailBody } from './PackingDetailBody';
import { PackingFilterSheet, type ProgressFilter } from './PackingFilterSheet';
import { type PackingQueue, usePackingQueue } from './use-packing-queue';

const PERIODS = ['all', 'today', 'thisWeek', 'thisMonth', 'lastMonth', 'last30Days', 'thisYear'];
const EMPTY =
  'No packing lists for these filters. Status defaults to Packing — open Filters to include Packed or widen the date.';

/** The packing station: one list for each customer, with all that their orders need. */
export function PackingListScreen() {
  useFulfilmentModeRouteGuard();
  const queue = usePackingQueue();
  const { viewer, reading, filters, checklist } = queue;
  // Kept by this screen alone, unlike the filters in the packing store, so it starts at "all" on a
  // fresh mount.
  const [progress, setProgress] = useState<ProgressFilter>('all');
  const [isFiltering, setIsFiltering] = useState(false);
  const isSplit = useMasterDetailSplit(PATTERN_B.splitMinWidth);
  const goBack = useSafeBackHandler();
  const period = useDateRangeSelect({
    rangeId: filters.period,
    onSelect: (id) => queue.setFilters({ period: id }),
    timezone: viewer.timezone,
    choices: PERIODS,
  });

  // Other than "all", the filter key is itself the name of a field of the page's progress, so a
  // new progress chip needs a field of the same name there.
  const pages = queue.pages.filter((page) => progress === 'all' || getPackingPageProgress(page, checklist)[progress]);
  // Ticking may take a page out of the progress filter, and a new order may come first: the open page stays.
  const openRow = useOpenRow({
    first: pages[0]?.id,
    isSplit,
    isThere: (id) => findPackingPage(queue.pages, id) !== undefined,
    search: null,
  });
  // Undefined on a narrow screen, where pressing a row pushes a route and no detail is drawn here.
  const open = isSplit ? findPackingPage(queue.pages, openRow.id) : undefined;
  // Stands below the last hook: React needs the same hooks in the same order on each render, so an
  // earlier return would break when the right to view changes.
  if (!viewer.canView) return null;

  // Counts the whole queue, not the filtered `pages`, so the subtitle stays the same when the
  // progress chip changes.
  const summary = summarizePackingPages(queue.pages, checklist);
  // The number on the Filters chip. Progress "ready", a chosen institution and statuses of just
  // "packing" give 2; adding "packed" makes the joined text "packing,packed" and the count 3. The
  // period has its own control beside the chip and is not counted.
  const narrowing = [progress !== 'all', filters.institutionName, filters.statuses.join() !== 'packing'].filter(
    Boolean,
  ).length;
  const cut = reading.data && reportCutNotice(reading.data, viewer.timezone);
  // With a split the row only changes the selection; without one the page is a screen of its own,
  // and the router's history leads back to the list.
  const openPage = (id: string) => (isSplit ? openRow.open(id) : router.push(packingPageHref(id)));
  // A row is drawn from its page and also from the open page and the ticks. Ticking a line changes
  // no item in `data`, so `extraData` tells the list about it.
  const list = (
    <MasterList
      data={pages}
      extraData={[open, checklist]}
      keyExtractor={({ id }) => id}
      refreshing={reading.isRefreshing}
      onRefresh={reading.retry}
      renderItem={({ item }) => (
        <PageRow page={item} queue={queue} isOpen={item === open} onPress={() => openPage(item.id)} />
      )}
      ListEmptyComponent={
        <Loaded from={reading} what="the packing lists">
          {() => <EmptyState icon="cube-outline" title={EMPTY} />}
        </Loaded>
      }
    />
  );
  return (
    <ReportScreenLayout
      title="Packing list"
      subtitle={`${summary.queuedLists} to pack · ${viewer.money(summary.totalValueCents)}`}
      onBack={goBack}
      scrollable={false}
      exportMenu={{ items: exportItemsOf(queue, pages) }}
      headerActionsEnd={<HeaderSyncButton onSynced={reading.retry} />}
      banner={cut ? <Banner tone="warning">{cut}</Banner> : null}
    >
      <View style={[workStyles.fill, workStyles.section]}>
        <FilterBar>
          {period.select}
          <FiltersChip count={narrowing} onPress={() => setIsFiltering(true)} />
        </FilterBar>
        <MasterDetailShell
          {...PATTERN_B}
          framed
          collapseWhenEmpty
          master={list}
          hasSelection={Boolean(open)}
          detail={
            open && (
              <PackingDetailBody
                key={openRow.id}
                page={open}
                queue={queue}
                onCompleted={(nextId) => nextId && openRow.open(nextId)}
              />
            )
          }
        />
      </View>
      {isFiltering ? (
        <PackingFilterSheet
          queue={queue}
          progress={progress}
          onProgress={setProgress}
          onClose={() => setIsFiltering(false)}
        />
      ) : null}
    </ReportScreenLayout>
  );
}

/**
 * Works on the pages it is given, which are the filtered ones, so the export and the print hold
 * what the list shows. Without `canExport` the CSV handler is left undefined, while the print
 * builder is passed either way.
 */
function exportItemsOf({ viewer, printing }: PackingQueue, pages: readonly PackingPage[]) {
  const exportCsv = () =>
    reportExportService
      .exportCsv({
        fileName: `packing_list_${calendarYmd(new Date())}.csv`,
        content: buildPackingCsv(pages.flatMap((page) => page.orders)),
      })
      .catch(() => showErrorToast('Failed to export report. Please try again.'));
  return buildReportExportMenuItems({
    onExportCsv: viewer.canExport ? exportCsv : undefined,
    printTitle: 'Packing Queue',
    printOrientation: 'landscape',
    // `printing()` is called inside the builder, so its time is that of the print and not of the
    // last render.
    buildPrintHtml: () => buildPackingQueueHtml(pages, printing()),
    rowCount: pages.length,
  });
}

/**
 * Ready is tested first, so a page that is both ready and in progress reads "Ready". In progress
 * with 3 of 5 packed reads "3/5 packed". With neither flag set, `queued` decides between "Queued"
 * and "Done".
 */
function badgeOf({ ready, inProgress, queued, packed, total }: PackingPageProgress) {
  if (ready || inProgress) return { label: ready ? 'Ready' : `${packed}/${total} packed`, tone: 'warning' } as const;
  return { label: queued ? 'Queued' : 'Done', tone: 'neutral' } as const;
}

function PageRow({
  page,
  queue,
  isOpen,
  onPress,
}: {
  page: PackingPage;
  queue: PackingQueue;
  isOpen: boolean;
  onPress(): void;
}) {
  const badge = badgeOf(getPackingPageProgress(page, queue.checklist));
  return (
    <AvatarListRow
      title={page.customer}
      subtitle={page.institution === NO_INSTITUTION ? `${page.orders.length} order(s)` : page.institution}
      avatarSeed={page.id}
      trailingValue={queue.viewer.money(page.totalValueCents)}
      trailingValueBadge={badge.label}
      trailingValueBadgeTone={badge.tone}
      variant="inset"
      selected={isOpen}
      showChevron
      onPress={onPress}
    />
  );
}
