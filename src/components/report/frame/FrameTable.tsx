/*
 * Draws one page of a report's rows, either as a table or as a stack of cards, with a pager and a
 * footer below. The component holds just the page number the person asked for. On a render, pageOf
 * turns that number and the rows into the rows to draw, the page that really exists and a map from
 * a row to its group header. Both layouts read their headings from that map. The pager writes the
 * number back, and the next render cuts the rows anew.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { DataTable, EmptyState } from '@/components/kit';
import { Pager } from '@/components/kit/Pager';
import { usePlace } from '@/components/place';
import type { DateGroupedEntry } from '@/lib/dates/date-groups';
import { formatCurrency } from '@/lib/money';
import { useThemeColor } from '@/theme/theme-store';
import { useReportScreenStyles } from '../report-styles';
import { paginateGroupedReportRows, paginateReportRows, REPORT_TABLE_PAGE_SIZE } from './paging';
import type { TableProps } from './props';
import { Cell, DefaultMobileRow } from './table-cells';

type GroupHeader = Extract<DateGroupedEntry<unknown>, { type: 'header' }>;
type FrameTableProps<Row> = TableProps<Row> &
  Required<Pick<TableProps<Row>, 'columns' | 'rows' | 'keyExtractor'>> & { layout: 'table' | 'cards' };

/** The rows of a page, and the headers that stand above some of them. */
function pageOf<Row>(
  { rows, tableGroupBy, tablePageSize = REPORT_TABLE_PAGE_SIZE }: FrameTableProps<Row>,
  wanted: number,
) {
  // Keyed by the row object itself, not by its key, so tableGroupBy has to hand back the very
  // objects that are later looked up.
  const headers = new Map<Row, GroupHeader>();
  // Without grouping the map stays empty, and headingOf then gives null for each row.
  if (!tableGroupBy) return { ...paginateReportRows(rows, wanted, tablePageSize), headers };
  const { pageEntries, ...position } = paginateGroupedReportRows(tableGroupBy(rows), wanted, tablePageSize);
  const pageRows: Row[] = [];
  // Headers leave the list of rows and live on in the map. With group A over rows 1, 2, 3 and two
  // to a page, page 2 holds the entries A, 3: pageRows becomes [3], and the map ties 3 to A.
  for (const [at, entry] of pageEntries.entries()) {
    if (entry.type === 'header') continue;
    const above = pageEntries[at - 1];
    // A header stands directly before the first row it covers, so one step back is enough. At
    // index 0 there is nothing before, hence the optional access. Of two headers in a row the
    // nearer one wins, so an empty group leaves no heading.
    if (above?.type === 'header') headers.set(entry.item, above);
    pageRows.push(entry.item);
  }
  return { ...position, pageRows, headers };
}

/**
 * An empty list is settled before the layout, so neither layout has to deal with it. A card's
 * React key comes from keyExtractor, which must therefore be unique within a page.
 */
export function FrameTable<Row extends object>(props: FrameTableProps<Row>) {
  const {
    columns,
    rows,
    keyExtractor,
    onRowPress,
    renderMobileRow,
    emptyTitle = 'No rows',
    emptyHint,
    footerText,
    layout,
  } = props;
  const colors = useThemeColor();
  const { tableShell } = useReportScreenStyles();
  // This is a wish, not the page shown. When a filter shrinks the rows from three pages to one,
  // the paging clamps a wish of 3 to page 1, and the pager is given the clamped page.
  const [wanted, setWanted] = useState(1);
  const { pageRows, headers, page, totalPages } = pageOf(props, wanted);
  const headingOf = (row: Row) => {
    const header = headers.get(row);
    return header ? <GroupHeading header={header} /> : null;
  };
  const quiet = { color: colors.neutral };
  return (
    <View style={styles.block}>
      {rows.length === 0 ? (
        <View style={[tableShell, styles.empty]}>
          <EmptyState title={emptyTitle} />
          {emptyHint ? (
            <AppText variant="sm" style={[styles.emptyHint, quiet]}>
              {emptyHint}
            </AppText>
          ) : null}
        </View>
      ) : layout === 'table' ? (
        <DataTable
          columns={columns.map((column, at) => ({
            ...column,
            // The first column names the row and is drawn strong. Cell restyles text and numbers
            // alone, so a column that draws an element keeps its own look.
            render: (row: Row) => <Cell isStrong={at === 0}>{column.render(row)}</Cell>,
          }))}
          rows={pageRows}
          {...{ keyExtractor, onRowPress, headingOf }}
        />
      ) : (
        <View style={tableShell}>
          {pageRows.map((row, at) => (
            <View key={keyExtractor(row)} style={at > 0 && [styles.ruled, { borderColor: colors.surfaceBorder }]}>
              {headers.has(row) ? (
                <View style={[styles.band, { backgroundColor: colors.surfaceMuted }]}>{headingOf(row)}</View>
              ) : null}
              {renderMobileRow ? (
                renderMobileRow(row)
              ) : (
                <DefaultMobileRow row={row} columns={columns} onPress={onRowPress} />
              )}
            </View>
          ))}
        </View>
      )}
      <Pager page={page} pageCount={totalPages} onChange={setWanted} />
      {footerText ? (
        <AppText variant="sm" style={quiet}>
          {footerText}
        </AppText>
      ) : null}
    </View>
  );
}

/**
 * A sum of exactly 0 is left out, while a negative one is shown. A title of "Today" with 3 rows
 * and no sum reads "Today · 3".
 */
function GroupHeading({ header: { title, count, sumCents } }: { header: GroupHeader }) {
  const { currencyCode: currency } = usePlace();
  return (
    <View style={styles.heading}>
      <Cell isStrong>{[title, count].join(' · ')}</Cell>
      {sumCents === 0 ? null : <Cell isStrong>{formatCurrency(sumCents, currency)}</Cell>}
    </View>
  );
}

/**
 * The hint's negative top margin draws it up towards the title that EmptyState puts above it.
 */
const styles = StyleSheet.create({
  block: { flexGrow: 1, gap: 8 },
  empty: { flexGrow: 1, justifyContent: 'center' },
  emptyHint: { marginTop: -20, paddingHorizontal: 24, paddingBottom: 28, textAlign: 'center' },
  ruled: { borderTopWidth: 1 },
  band: { paddingHorizontal: 12, paddingVertical: 8 },
  heading: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'space-between', columnGap: 12 },
});
