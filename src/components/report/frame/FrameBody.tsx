/*
 * Puts a report's parts in order: the lead, the KPI tiles, chart and table, then the children.
 * Chart and table stand side by side unless stacked, and row indexes tie them together: a press on
 * a chart point can open the row of that index. In the stacked layout a button above the chart can
 * scroll down to the table.
 */
import { type ReactNode, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { KpiRow } from '@/components/charts';
import { Button } from '@/components/kit';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { useThemeColor } from '@/theme/theme-store';
import { useTextEnlargement } from '@/theme/use-type-scale';
import { FrameChart } from './FrameChart';
import { FrameTable } from './FrameTable';
import { partitionReportKpis, REPORT_FRAME_HIT_TARGET, reportTableLayout } from './layout';
import type { BodyProps } from './props';

interface FrameBodyProps<Row> extends BodyProps<Row> {
  isWide: boolean;
  stacked: boolean;
  /** When it changes, the table begins at its first page again. */
  listKey: string;
  /**
   * Gets the table's block to bring into sight; the scrolling itself is up to the caller.
   */
  scrollTo(block: View): void;
}

export function FrameBody<Row extends object>(props: FrameBodyProps<Row>) {
  const { lead, chart, chartTitle, columns, rows, keyExtractor, onRowPress, children, isWide, stacked } = props;
  const { tableTitle = 'View data', tableHint, viewDataLabel = 'View data' } = props;
  const tableBlock = useRef<View>(null);
  // A table needs all three of these; an empty rows array still makes one.
  const table = columns && rows && keyExtractor ? { columns, rows, keyExtractor } : null;
  const jump = () => {
    if (tableBlock.current) props.scrollTo(tableBlock.current);
  };
  // The caller's own handler wins in either layout. The jump is offered only when stacked, with a
  // label that isn't empty and at least one row to jump to.
  const viewData = props.onViewData ?? (viewDataLabel && stacked && table?.rows.length ? jump : undefined);
  // The chart's points must be in the same order as rows, since a point's index is looked up there
  // directly. An index without a row does nothing.
  const openRow = (index: number) => {
    const row = rows?.[index];
    if (row) onRowPress?.(row);
  };
  const pane = [styles.pane, !stacked && styles.half];
  // listKey works as the table's React key, so a new value mounts a fresh FrameTable and drops all
  // its state, not just the page.
  return (
    <>
      {lead}
      <KpiStrip {...props} />
      {chart || table ? (
        <View style={[styles.panes, !stacked && styles.split]}>
          {chart ? (
            <View style={pane}>
              <BlockHead title={chartTitle}>
                {viewData ? <Button variant="ghost" title={viewDataLabel || 'View data'} onPress={viewData} /> : null}
              </BlockHead>
              <FrameChart chart={chart} stacked={stacked} onPointPress={openRow} />
            </View>
          ) : null}
          {table ? (
            <View ref={tableBlock} style={pane}>
              <BlockHead title={tableTitle} hint={tableHint} />
              <FrameTable key={props.listKey} {...props} {...table} layout={reportTableLayout(isWide)} />
            </View>
          ) : null}
        </View>
      ) : null}
      {children}
    </>
  );
}

function KpiStrip({
  kpis = [],
  selectedKpiKey,
  tintedKpis,
  isWide,
}: Pick<FrameBodyProps<never>, 'kpis' | 'selectedKpiKey' | 'tintedKpis' | 'isWide'>) {
  const [expanded, setExpanded] = useState(false);
  // Two abreast, a phone's tiles would cut large figures short.
  const isOneARow = useTextEnlargement() > 1.3 && !isWide;
  // Must stay below the hooks, which React needs to run in the same order on every render.
  if (kpis.length === 0) return null;
  const { visible, columns } = partitionReportKpis({ items: kpis, isWide, expanded });
  // Counted as if folded, whatever is shown now. Taken from the current state, the count could
  // fall to zero once the tiles are unfolded, and the button to fold them again would vanish.
  const folded = partitionReportKpis({ items: kpis, isWide, expanded: false }).overflow.length;
  return (
    <View>
      <KpiRow items={visible} columns={isOneARow ? 1 : columns} selectedKey={selectedKpiKey} tinted={tintedKpis} />
      {folded > 0 ? (
        <Button
          variant="ghost"
          title={expanded ? 'Show fewer' : `Show ${folded} more`}
          onPress={() => setExpanded(!expanded)}
        />
      ) : null}
    </View>
  );
}

/**
 * The text box takes the free width even without a title or hint, which keeps the button at the
 * right edge.
 */
function BlockHead({ title, hint, children }: { title?: string; hint?: string; children?: ReactNode }) {
  const quiet = { color: useThemeColor().neutral };
  return (
    <View style={styles.head}>
      <View style={styles.half}>
        {title ? <SectionHeading>{title}</SectionHeading> : null}
        {hint ? (
          <AppText variant="sm" style={quiet}>
            {hint}
          </AppText>
        ) : null}
      </View>
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  panes: { gap: 16 },
  split: { flexDirection: 'row' },
  pane: { gap: 4 },
  half: { flex: 1, minWidth: 0 },
  head: { flexDirection: 'row', alignItems: 'center', gap: 8, minHeight: REPORT_FRAME_HIT_TARGET },
});
