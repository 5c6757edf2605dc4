/*
 * Shows a report whose rows, columns and measures the user arranges, as a table on screen and as a
 * page to print or share. The arrangement lives in the report hook: tabs and field pane both go
 * through arrange, which calls change, and the hook's answer comes back as data. That answer is
 * turned into one view, which feeds the table and the page's HTML alike, so neither exists before
 * there are columns. Sort, folded columns and pane width are state of this screen only.
 */
import { useState } from 'react';
import { type LayoutChangeEvent, StyleSheet, View } from 'react-native';
import { Button } from '@/components/kit';
import { utcMidnight } from '@/lib/dates/calendar-date';
import { COUNTS_ALL_SALES, COUNTS_FLOOR_STOCK } from '@/lib/reports/counts';
import { buildPivotCubeView, type PivotCubeColumn, type PivotCubeRow } from '@/lib/reports/merchant/pivot/cube';
import {
  clampPivotPaneWidth,
  PIVOT_NAMED_VIEWS,
  PIVOT_PANE_DEFAULT_WIDTH,
  type PivotFieldArrangement,
} from '@/lib/reports/merchant/pivot/fields';
import type { MerchantReportData } from '@/lib/reports/merchant/query';
import { formatCount } from '@/lib/text/count';
import { KIT_WIDE_BREAKPOINT } from '@/theme/kit-tokens';
import { useMinWidth } from '@/theme/responsive';
import type { MerchantReportScreenProps } from '../MerchantReportArtifactScreen';
import { MerchantReportFrame } from '../MerchantReportFrame';
import { useMerchantCcReport } from '../use-merchant-cc-report';
import { PivotFieldPane } from './PivotFieldPane';
import { PivotPaneResizeHandle } from './PivotPaneResizeHandle';
import { type PivotSort, PivotTable } from './PivotTable';
import { PivotViewTabs } from './PivotViewTabs';
import { pivotPageHtml } from './pivot-page';

const TITLE = 'Pivot';
const MANY_COLUMNS = 6;
const DAY_MS = 86_400_000;

/** The answered days that have come: a month that has just begun says little about a year. */
function daysSoFar({ range }: MerchantReportData): number | undefined {
  // Without both ends of the range there is nothing to count, and the view is built without a
  // number of days.
  if (!range?.from || !range.to) return undefined;
  // Counting stops at the present moment if the range runs beyond it. For a range from 1 March,
  // read on 10 March at 12:00 UTC, that makes 9.5 days.
  const until = Math.min(utcMidnight(range.to, 1).getTime(), Date.now());
  // A day that has begun counts whole, so 9.5 becomes 10. The lower limit of 1 also covers a range
  // that starts in the future, which would come out negative.
  return Math.max(1, Math.ceil((until - utcMidnight(range.from).getTime()) / DAY_MS));
}

/**
 * The order of the fields counts too. The empty entries mark where one list ends: rows a, columns
 * b and measure c read "a,,b,,c". Without them rows a with columns b and c would look the same as
 * rows a and b with column c.
 */
const isSameView = (a: PivotFieldArrangement, b: PivotFieldArrangement) =>
  String([a.rowDims, '', a.colDims, '', a.measures]) === String([b.rowDims, '', b.colDims, '', b.measures]);

/**
 * Gives a new list and leaves the old one as it is; an entry that is missing goes to the end.
 */
const toggled = <T,>(list: readonly T[], entry: T): T[] =>
  list.includes(entry) ? list.filter((other) => other !== entry) : [...list, entry];

/** The organisation's figures, split as one likes. */
export function PivotBuilderScreen({ reportId, onBack, ...options }: MerchantReportScreenProps) {
  const report = useMerchantCcReport(reportId, options);
  const isWide = useMinWidth(KIT_WIDE_BREAKPOINT);
  const [sort, setSort] = useState<PivotSort | null>(null);
  // Folded columns are forgotten with the screen, whereas collapsed groups go through change into
  // the report.
  const [foldedColumns, setFoldedColumns] = useState<readonly string[]>([]);
  const [paneWidth, setPaneWidth] = useState(PIVOT_PANE_DEFAULT_WIDTH);
  const [frameWidth, setFrameWidth] = useState(0);
  // Counts on narrow screens only. Null is closed like false, and the first press makes it true.
  const [isPaneOpen, setIsPaneOpen] = useState<boolean | null>(null);
  const { data, money, change, collapsedGroups, fieldsHidden } = report;
  const fields: PivotFieldArrangement = {
    rowDims: [...report.rowDims],
    colDims: [...report.colDims],
    measures: [...report.measures],
  };
  // An arrangement that matches none of the named views leaves no tab active, and the page then
  // takes its subtitle from the coverage of the data.
  const named = PIVOT_NAMED_VIEWS.find((known) => isSameView(known, fields));
  // Sort, folded columns and collapsed groups name measures and keys of the old arrangement, which
  // the new one may not have, so they are all cleared with it.
  const arrange = (next: PivotFieldArrangement) => {
    setSort(null);
    setFoldedColumns([]);
    change({ ...next, collapsedGroups: [] });
  };
  // An unknown id changes nothing. The lists are copied, so that the shared constants themselves
  // aren't handed to the report.
  const apply = (id: string) => {
    const view = PIVOT_NAMED_VIEWS.find((known) => known.id === id);
    if (view) arrange({ rowDims: [...view.rowDims], colDims: [...view.colDims], measures: [...view.measures] });
  };
  // The answer may still be that of the arrangement before.
  const view = data?.columns
    ? buildPivotCubeView({
        rowDims: data.row_dims as string[],
        colDims: data.col_dims as string[],
        measures: data.measures as string[],
        columns: data.columns as PivotCubeColumn[],
        rows: (data.rows ?? []) as PivotCubeRow[],
        groupRows: data.group_rows as PivotCubeRow[] | undefined,
        sort,
        collapsedColumns: new Set(foldedColumns),
        collapsedGroups: new Set(collapsedGroups),
        formatMoney: money,
        rangeDays: daysSoFar(data),
        stockHint: data.stock_note as string | undefined,
      })
    : null;
  // Goes by the measures of the answer and not by those just asked for, so the words fit the
  // figures on show. A stock note of the answer's own takes the place of this sentence.
  const showsStock = Array.isArray(data?.measures) && data.measures.includes('stock_value') && !data.stock_note;
  const counts = `${COUNTS_ALL_SALES}${showsStock ? ` ${COUNTS_FLOOR_STOCK}` : ''}`;
  // Totals count as columns here: four leaves and two totals make 6 and stay upright, five and two
  // make 7 and turn the page.
  const orientation = view && view.leaves.length + view.totalLeaves.length > MANY_COLUMNS ? 'landscape' : 'portrait';
  // On a phone the fields would push the table out of sight.
  const showsFields = isWide ? !fieldsHidden : isPaneOpen === true;
  // On a wide screen the choice is kept with the report, on a narrow one only in this screen's
  // state.
  const toggleFields = () => (isWide ? change({ fieldsHidden: !fieldsHidden }) : setIsPaneOpen(!isPaneOpen));
  const measure = ({ nativeEvent }: LayoutChangeEvent) => setFrameWidth(nativeEvent.layout.width);
  // Until the first layout the frame's width is 0, and the breakpoint is used instead. Only the
  // width drawn is clamped here, not the state, so a pane squeezed by a small window can widen
  // again with it.
  const width = clampPivotPaneWidth({ width: paneWidth, frameWidth: frameWidth || KIT_WIDE_BREAKPOINT });
  return (
    <MerchantReportFrame
      {...{ report, onBack, orientation }}
      footerText={[
        counts,
        data?.hidden_columns &&
          `${formatCount(Number(data.hidden_columns))} more columns aren’t shown; the totals count all of them.`,
      ]
        .filter(Boolean)
        .join(' ')}
      title={TITLE}
      actions={[
        {
          key: 'fields',
          label: showsFields ? 'Hide fields' : 'Fields',
          icon: 'list-outline',
          onPress: toggleFields,
        },
      ]}
      around={(figures) => (
        <>
          <PivotViewTabs activeId={named?.id ?? null} onSelect={apply} />
          <View onLayout={measure} style={isWide ? styles.beside : styles.stacked}>
            {showsFields ? (
              <View style={isWide && { width }}>
                <PivotFieldPane fields={fields} onChange={arrange} />
                {isWide ? null : <Button title="Show the table" onPress={toggleFields} />}
              </View>
            ) : null}
            {showsFields && isWide ? (
              <PivotPaneResizeHandle paneWidth={width} frameWidth={frameWidth} onPaneWidth={setPaneWidth} />
            ) : null}
            <View style={isWide ? styles.figures : styles.stacked}>{figures}</View>
          </View>
        </>
      )}
      html={
        view
          ? (cut) =>
              pivotPageHtml({
                ...{ view, orientation, title: TITLE },
                outlets: report.outletScope.label,
                subtitle: named?.label ?? data?.coverage?.label ?? '',
                asOf: data?.as_of ?? '',
                timezone: data?.timezone,
                note: [cut, counts, data?.stock_note].filter(Boolean).join(' '),
              })
          : undefined
      }
    >
      {view ? (
        <PivotTable
          {...{ view, sort }}
          onSort={setSort}
          onToggleGroup={(group) => change({ collapsedGroups: toggled(collapsedGroups, group) })}
          onToggleColumn={(colKey) => setFoldedColumns(toggled(foldedColumns, colKey))}
        />
      ) : null}
    </MerchantReportFrame>
  );
}

const styles = StyleSheet.create({
  beside: { flexDirection: 'row', gap: 8 },
  stacked: { gap: 12 },
  figures: { flex: 1, minWidth: 0, alignSelf: 'flex-start', gap: 12 },
});
