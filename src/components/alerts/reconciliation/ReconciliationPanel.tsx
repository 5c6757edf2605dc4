/*
 * Shows the whole reconciliation report of one scope, with chips to choose the period and the
 * area. The hook reads the report and holds period and drafts, while area, limit and whether the
 * records are shown are state of the panel. Choosing a period changes the query and leads to
 * another read, but choosing an area only filters what is already there. Each issue goes to an
 * IssueRow along with the report and the holder, and the supporting records follow below.
 */
import { useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { Button, FilterChip } from '@/components/kit';
import { RowText } from '@/components/kit/LongList';
import { Hint, Label } from '@/components/kit/Words';
import { usePlace } from '@/components/place';
import { formatCurrency } from '@/lib/money';
import { deviceIssueDismissed, REVIEW_AREAS, type ReviewArea } from '@/lib/reports/reconciliation';
import type { ReconciliationPeriod } from '@/services/reports/reconciliation';
import { IssueRow } from './IssueRow';
import { ReconciliationRecords } from './ReconciliationRecords';
import { type ReconciliationScope, useReconciliationReport } from './use-reconciliation-report';

/**
 * The first of each pair goes to the hook, the second is the label. The hook sends "policy" as no
 * period at all, so the server's own settlement period isn't named in the query.
 */
const PERIODS: readonly (readonly [ReconciliationPeriod, string])[] = [
  ['policy', 'Settlement period'],
  ['daily', 'Today'],
  ['weekly', 'This week'],
  ['monthly', 'This month'],
];
const AREAS = ['all', ...REVIEW_AREAS] as const;
/**
 * Both the first limit and what each press on "Show more" adds.
 */
const STEP = 30;

/**
 * Labels are made from the area's own name, so "stock" reads "Stock" and a new area needs no entry
 * here.
 */
const areaLabel = (area: ReviewArea | 'all') =>
  area === 'all' ? 'All issues' : `${area.charAt(0).toUpperCase()}${area.slice(1)}`;

interface ReconciliationPanelProps extends ReconciliationScope {
  /**
   * Read only when the panel first appears. Changing it later neither opens nor closes the
   * records.
   */
  evidenceInitiallyOpen?: boolean;
}

/** Everything that was checked, area by area, with the records behind it. */
export function ReconciliationPanel({ evidenceInitiallyOpen = false, ...scope }: ReconciliationPanelProps) {
  // The scope is passed on whole. With a fixed start in it the hook ignores the chosen period, and
  // the period chips are left out below.
  const report = useReconciliationReport(scope);
  const { currencyCode: currency } = usePlace();
  const [area, setArea] = useState<ReviewArea | 'all'>('all');
  const [showsRecords, setShowsRecords] = useState(evidenceInitiallyOpen);
  const [limit, setLimit] = useState(STEP);
  // Has to stay below the hooks, as React needs the same ones to run in the same order on each
  // render, also when the rights change.
  if (!report.permitted) return null;
  const { data, error, loading, reload } = report;
  // Gives an empty list while there is no report. Dismissed device issues are left out in any
  // area, also under "All issues".
  const issues = (data?.issues ?? []).filter(
    (issue) => (area === 'all' || issue.area === area) && !deviceIssueDismissed(issue),
  );
  // Counts over the whole report, so the totals stay the same when another area is chosen.
  const countOf = (kind: string) => data?.issues.filter((issue) => issue.kind === kind).length ?? 0;
  // Issues and supporting records share the one limit: asking for more of either takes both from
  // 30 to 60.
  const more = () => setLimit(limit + STEP);
  // An error and a report aren't exclusive here: each is shown if it is there, and the loading
  // hint only when both are absent. The key of a row holds the scope as well as the issue, so an
  // open form or an error doesn't carry over to the same issue in another period or outlet.
  return (
    <View style={styles.column}>
      <View style={styles.row}>
        <Label variant="lg" role="heading" aria-level={2} style={styles.title}>
          Reconciliation
        </Label>
        <Button
          size="sm"
          variant="secondary"
          title={loading ? 'Checking…' : 'Refresh evidence'}
          disabled={loading}
          onPress={reload}
        />
      </View>
      {scope.from ? null : (
        <View style={styles.row}>
          {PERIODS.map(([period, label]) => (
            <FilterChip
              key={period}
              label={label}
              selected={period === report.period}
              onPress={() => report.setPeriod(period)}
            />
          ))}
        </View>
      )}
      {error ? (
        <RowText role="alert" numberOfLines={4} tone="danger">
          {error}
        </RowText>
      ) : null}
      {data || error ? null : <Hint>Loading scoped evidence…</Hint>}
      {data ? (
        <>
          <Hint>
            {data.range.from} – {data.range.to} · {data.range.timezone}
            {'\n'}
            {data.scope}
          </Hint>
          {data.changedSinceReview ? (
            <RowText role="alert" numberOfLines={3} tone="warningStrong">
              Changed since review. Earlier reviews remain in history.
            </RowText>
          ) : null}
          <Label>
            {countOf('difference')} differences · {countOf('unknown')} incomplete checks
          </Label>
          <ScrollView
            keyboardShouldPersistTaps="handled"
            horizontal
            showsHorizontalScrollIndicator={false}
            contentContainerStyle={styles.strip}
          >
            {AREAS.map((one) => (
              <FilterChip
                key={one}
                label={areaLabel(one)}
                selected={one === area}
                onPress={() => {
                  setArea(one);
                  // Each area starts from the first 30 again, however far the last one was
                  // unfolded.
                  setLimit(STEP);
                }}
              />
            ))}
          </ScrollView>
          {issues.slice(0, limit).map((issue) => (
            <IssueRow key={`${report.scopeKey}:${issue.key}`} issue={issue} report={data} holder={report} />
          ))}
          {issues.length > limit ? <Button variant="outline" title="Show more issues" onPress={more} /> : null}
          {issues.length === 0 ? (
            <Hint>No exceptions detected in these available records. Completeness is shown separately below.</Hint>
          ) : null}
          <Button
            variant="secondary"
            title={showsRecords ? 'Hide supporting records' : 'Show stock, sales, money and device evidence'}
            onPress={() => setShowsRecords(!showsRecords)}
          />
          {showsRecords ? (
            <ReconciliationRecords
              data={data}
              area="all"
              money={(cents) => formatCurrency(cents, currency)}
              limit={limit}
              onShowMore={more}
            />
          ) : null}
        </>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  column: { gap: 12 },
  row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 },
  title: { flexGrow: 1 },
  strip: { gap: 8, padding: 3 },
});
