/*
 * Builds a report of field collections out of one answer plus whatever a search finds beyond it.
 * The answer's rows are converted, filtered and keyed; search hits with new keys are appended, and
 * the typed query then narrows the joined list. The tiles take their figures from the answer
 * alone, so typing shortens the table and leaves the totals as they are. The same tiles, columns
 * and rows go to the frame and to the HTML page, which keeps the two in step.
 */
import { useState } from 'react';
import { Text } from '@/components/base/Text';
import type { KpiItem } from '@/components/charts';
import { useLast } from '@/components/data/use-last';
import { useSettled } from '@/components/data/use-settled';
import { StatusBadge } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { REPORT_FRAME_DATE_PRESETS } from '@/components/report/frame';
import { intervalSelectOptions } from '@/lib/dates/interval-select';
import { VISIT_COLLECTIONS_COPY } from '@/lib/field/collections';
import {
  filterVisitCollectionPatternRows,
  filterVisitCollectionsBySearch,
  toPatternRow,
  type VisitCollectionRow,
  visitCollectionsAgentName,
  visitCollectionsClockLabel,
  visitCollectionsCustomerName,
  visitCollectionsKindBadgeTone,
  visitCollectionsKpiCounts,
  visitCollectionsRowKey,
  visitCollectionsRowSubtitle,
  visitCollectionsStatusLabel,
  visitCollectionsSumCents,
  visitCollectionsTenderLabel,
  visitCollectionsTrailingTone,
} from '@/lib/reports/merchant/table/visit-collections';
import { useThemeColor } from '@/theme/theme-store';
import { figureColumn, reportPageHtml, wordsColumn } from '../../text-columns';
import type { MerchantReportScreenProps } from '../MerchantReportArtifactScreen';
import { MerchantReportFrame } from '../MerchantReportFrame';
import { SEARCHES, useSearchBeyond } from '../table/MerchantReportTable';
import { useMerchantCcReport } from '../use-merchant-cc-report';
import { PeopleChips } from './PeopleChips';

type Row = VisitCollectionRow;

const PERIODS = [...REPORT_FRAME_DATE_PRESETS, ...intervalSelectOptions(['all'])];

/** The cash, cheques and mobile money that reps took on their visits. */
export function VisitCollectionsArtifactScreen({ reportId, onBack, ...options }: MerchantReportScreenProps) {
  const colors = useThemeColor();
  const report = useMerchantCcReport(reportId, options);
  const [query, setQuery] = useState('');
  // Holds the key and not the row, because the row objects are rebuilt on each render and couldn't
  // be compared by identity.
  const [selectedKey, setSelectedKey] = useState<string | null>(null);
  // The chosen rep lives in the report hook. Nothing below filters rows by rep, so that narrowing
  // is the report's own work.
  const { data, money, agentId, setAgentId } = report;
  const agents = useLast(data?.agents);
  // Only the search beyond the answer waits for useSettled. The filter further down takes the raw
  // query, so rows already at hand narrow with each keystroke.
  const search = useSearchBeyond(report, useSettled(query));
  // Without data yet the list is empty, and everything derived from it still works.
  const all = filterVisitCollectionPatternRows((data?.rows ?? []).map(toPatternRow));
  const known = new Set(all.map(visitCollectionsRowKey));
  // A search may return rows that the answer already holds. With two Kojo rows and Ama listed, a
  // search giving both Kojos and "Kojo of old" adds the last one only.
  const older = filterVisitCollectionPatternRows((search?.data?.rows ?? []).map(toPatternRow)).filter(
    (row) => !known.has(visitCollectionsRowKey(row)),
  );
  // Older hits pass through the same text filter, so results that belong to an earlier query
  // disappear as soon as the typed text no longer matches them.
  const rows = filterVisitCollectionsBySearch([...all, ...older], query);
  // Of all collections, also those that the answer has no room for.
  const counts = {
    collected_cents: visitCollectionsSumCents(all),
    ...visitCollectionsKpiCounts(all),
    ...(data?.summary as Partial<ReturnType<typeof visitCollectionsKpiCounts>> | undefined),
  };
  // In the counts above, later spreads win: a count in the server's summary replaces the one made
  // from the rows. With three rows at hand and a summary that says 4, the meta reads "4
  // collections"; with no summary it reads 3.
  const kpis: KpiItem[] = [
    {
      key: 'sum',
      label: 'Collected',
      value: money(counts.collected_cents),
      meta: `${counts.all} collections`,
      icon: 'cash-outline',
    },
    { key: 'cash', label: 'Cash', value: String(counts.cash), icon: 'wallet-outline' },
    {
      key: 'cheque',
      label: 'Cheques',
      value: String(counts.cheque),
      meta: `${counts.pending} pending`,
      icon: 'document-outline',
    },
    { key: 'momo', label: 'MoMo', value: String(counts.momo), icon: 'phone-portrait-outline' },
  ];
  // A cash row makes the left side false and a cheque without a status makes it empty; both end as
  // the dash.
  const cheque = (row: Row) => (row.tender === 'cheque' && row.cheque_status) || '—';
  // Customer and tender replace only `render`, and keep the text getter given to wordsColumn,
  // since these columns also go to reportPageHtml.
  const columns = [
    wordsColumn<Row>('time', 'Time', (row) => `${row.business_date} ${visitCollectionsClockLabel(row.recorded_at)}`),
    {
      ...wordsColumn<Row>('customer', 'Customer', visitCollectionsCustomerName, 1.4),
      render: (row: Row) => (
        <Text style={{ fontWeight: '700', color: colors.neutralStrong }}>{visitCollectionsCustomerName(row)}</Text>
      ),
    },
    wordsColumn<Row>('rep', 'Sales Rep', visitCollectionsAgentName),
    { ...figureColumn<Row>('amount', 'Amount', (row) => money(row.amount_cents), 120), isMain: true },
    {
      ...wordsColumn<Row>('tender', 'Paid by', ({ tender }) => visitCollectionsTenderLabel(tender), 0.7),
      render: ({ tender }: Row) => (
        <StatusBadge label={visitCollectionsTenderLabel(tender)} tone={visitCollectionsKindBadgeTone(tender)} />
      ),
    },
    wordsColumn<Row>('cheque', 'Cheque', cheque, 0.7),
    wordsColumn<Row>('outlet', 'Outlet', ({ store_name }) => store_name || '—'),
  ];
  const { title, hint } = VISIT_COLLECTIONS_COPY;
  // `hint` also stands in as the page's subtitle when the answer has no coverage label. An empty
  // table names the search's status if something is typed, counting a missing search as ready, and
  // otherwise speaks of the period.
  return (
    <MerchantReportFrame<Row>
      {...{ report, onBack, title, kpis, columns, rows }}
      narrowBy={[]}
      datePresets={PERIODS}
      around={(figures) => (
        <>
          <PeopleChips
            label="Sales Reps"
            everybody="All Sales Reps"
            people={repsOf(agents)}
            chosenId={agentId}
            onChoose={setAgentId}
          />
          {figures}
        </>
      )}
      searchQuery={query}
      onSearchChange={setQuery}
      searchPlaceholder="Search customer, rep or outlet"
      tableTitle="Collections"
      tableHint={hint}
      keyExtractor={visitCollectionsRowKey}
      renderMobileRow={(row) => (
        <AvatarListRow
          variant="inset"
          title={visitCollectionsCustomerName(row)}
          subtitle={visitCollectionsRowSubtitle(row)}
          subtitleWraps
          titleBadge={visitCollectionsTenderLabel(row.tender)}
          trailingLabel={visitCollectionsStatusLabel(row)}
          trailingTone={visitCollectionsTrailingTone(row)}
          trailingValue={money(row.amount_cents)}
          avatarSeed={row.id}
          selected={selectedKey === visitCollectionsRowKey(row)}
          onPress={() => setSelectedKey(visitCollectionsRowKey(row))}
        />
      )}
      hasAllFound={search?.hasAllFound}
      html={(cut) =>
        reportPageHtml({ title, subtitle: data?.coverage?.label ?? hint, kpis, columns, rows, footerNote: cut })
      }
      emptyTitle={query ? SEARCHES[search?.status ?? 'ready'] : 'No collections in this period'}
    />
  );
}

/**
 * Anything but an array, such as undefined before the first answer, gives no chips. The check
 * covers the array only; `id` and `name` rest on the cast.
 */
const repsOf = (agents: unknown) => (Array.isArray(agents) ? (agents as { id: string; name: string }[]) : []);
