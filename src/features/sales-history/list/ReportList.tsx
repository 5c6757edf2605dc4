import { createContext, type ReactElement, type ReactNode, use } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { EmptyState } from '@/components/kit';
import { type FittingColumn, useFittingColumns } from '@/components/kit/fit-columns';
import { useIsLowOverTabBar, useListEnd } from '@/components/navigation/tab-bar-clearance';
import type { ListColumn } from '@/lib/orders/report/sales-list';
import { useThemeColor } from '@/theme/theme-store';
import { useTextEnlargement } from '@/theme/use-type-scale';
import type { OrderReport } from '../frame/use-order-report';
import { Words } from './Words';

const GAP = 12;
const SIDE = 16;

export interface TableColumn<Row> extends ListColumn<Row>, FittingColumn {
  render?(row: Row): ReactNode;
}

interface ReportListProps<Entry> {
  report: OrderReport;
  /** Stands above the entries, and scrolls with them. */
  head?: ReactElement | null;
  /** An entry above the others. */
  first?: ReactElement;
  /** Stands under them, and says what they count. */
  note?: string;
  entries: readonly Entry[];
  keyOf(entry: Entry): string;
  render(entry: Entry): ReactElement;
  /** With these it is a table, whose rows are drawn with `TableCells`. */
  columns?: readonly Omit<TableColumn<never>, 'value'>[];
  emptyCopy?: string;
  /** In a pane that has a border of its own. */
  bare?: boolean;
}

const NO_COLUMNS: never[] = [];
/** The headers of the columns that the table has no room for. */
const LeftOutContext = createContext<ReadonlySet<string>>(new Set());

/** No filter has emptied it. By these two it is read, the others choose among what was. */
const isNothingThere = ({ loaded, filters, view }: OrderReport): boolean =>
  loaded.length === 0 && !filters.institutions?.length && filters.statuses.join() === view.defaultStatuses.join();

/** Draws the rows in view, on a card. */
export function ReportList<Entry>({
  report,
  head,
  first,
  note,
  entries,
  keyOf,
  render,
  columns,
  emptyCopy,
  bare,
}: ReportListProps<Entry>) {
  const colors = useThemeColor();
  const end = useListEnd({ bare });
  const headingScrolls = useIsLowOverTabBar() && Boolean(head);
  const { shown, left, onLayout } = useFittingColumns(columns ?? NO_COLUMNS, { gap: GAP, around: 2 * SIDE });
  const rule = { borderColor: colors.surfaceBorder };
  const isToday = report.period === 'today';
  const isEmptyDay = isToday && (report.searched !== '' || isNothingThere(report));
  // A phone has no room for the copy below it.
  const emptyTitle = report.filterCount > 0 ? 'Nothing for these filters' : 'Nothing to show';
  const heading = columns ? (
    <View style={[styles.cells, styles.head, rule]}>
      {shown.map((column) => (
        <Cell key={column.header} column={column}>
          <Words as="label" numberOfLines={1}>
            {column.header}
          </Words>
        </Cell>
      ))}
    </View>
  ) : null;
  return (
    <View
      onLayout={onLayout}
      style={bare ? styles.bare : [styles.card, rule, end.card, { backgroundColor: colors.surface }]}
    >
      {headingScrolls ? null : heading}
      <LeftOutContext value={new Set(left.map(({ header }) => header))}>
        <FlatList
          // Rows that can't be pressed take no focus, and the keys have to scroll them all the same.
          tabIndex={0}
          data={entries}
          keyExtractor={keyOf}
          renderItem={({ item }) => render(item)}
          initialNumToRender={12}
          maxToRenderPerBatch={8}
          windowSize={3}
          keyboardShouldPersistTaps="handled"
          refreshing={false}
          onRefresh={report.snapshot.retry}
          contentContainerStyle={end.rows}
          style={bare ? null : styles.ending}
          ListHeaderComponent={
            <>
              {head ? <View style={styles.top}>{head}</View> : null}
              {headingScrolls ? heading : null}
              {first}
            </>
          }
          ListFooterComponent={
            note && entries.length > 0 ? (
              <Words as="note" style={styles.note}>
                {note}
              </Words>
            ) : null
          }
          ListEmptyComponent={
            first ? null : (
              <EmptyState
                icon="receipt-outline"
                title={isEmptyDay ? 'Nothing today' : emptyTitle}
                description={isEmptyDay ? undefined : (emptyCopy ?? report.view.emptyCopy)}
                // A receipt that somebody comes back with is rarely of today.
                actionLabel={isToday ? 'Search all days' : undefined}
                onAction={() => report.setPeriod('all')}
              />
            )
          }
        />
      </LeftOutContext>
    </View>
  );
}

interface CellProps {
  column: Omit<TableColumn<never>, 'value'>;
  children: ReactNode;
}

function Cell({ column: { width, isKept, align }, children }: CellProps) {
  const least = width * useTextEnlargement();
  return (
    <View
      style={[styles.cell, { flexGrow: width, flexBasis: least, minWidth: isKept ? least : 0 }, align && styles.right]}
    >
      {children}
    </View>
  );
}

/** What has no room beside the rest stands in a line under it. */
export function TableCells<Row>({ row, columns }: { row: Row; columns: readonly TableColumn<Row>[] }) {
  const leftOut = use(LeftOutContext);
  const under = columns.filter(({ header }) => leftOut.has(header));
  return (
    <View>
      <View style={styles.cells}>
        {columns
          .filter(({ header }) => !leftOut.has(header))
          .map((column) => (
            <Cell key={column.header} column={column}>
              {column.render?.(row) ?? (
                <Words numberOfLines={2} style={column.align && styles.digits}>
                  {column.value(row) || '—'}
                </Words>
              )}
            </Cell>
          ))}
      </View>
      {under.length > 0 ? (
        <Words as="note" style={styles.under}>
          {under.map((column) => `${column.header} ${column.value(row) || '—'}`).join(' · ')}
        </Words>
      ) : null}
    </View>
  );
}

export function Ruled({ children }: { children: ReactNode }) {
  return <View style={[styles.head, { borderColor: useThemeColor().surfaceBorder }]}>{children}</View>;
}

interface DayHeaderProps {
  title: string;
  sum: string;
  count: number;
  noun: string;
}

export function DayHeader({ title, sum, count, noun }: DayHeaderProps) {
  const colors = useThemeColor();
  const sumText = `${sum} (${count})`;
  return (
    <View
      role="heading"
      aria-level={2}
      aria-label={`${title}, ${sumText} from ${count} ${noun}${count === 1 ? '' : 's'}`}
      style={[styles.day, { backgroundColor: colors.surfaceMuted }]}
    >
      <Words as="label" numberOfLines={1} style={styles.fill}>
        {title}
      </Words>
      <Words as="label" style={styles.digits}>
        {sumText}
      </Words>
    </View>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1, minWidth: 0 },
  // As high as its rows, at most as the room left.
  card: { flexShrink: 1, minWidth: 0, borderWidth: 1, borderRadius: 12, overflow: 'hidden' },
  bare: { flexGrow: 1, flexShrink: 1, minWidth: 0 },
  ending: { flexGrow: 0, flexShrink: 1 },
  head: { borderBottomWidth: 1 },
  cells: { flexDirection: 'row', alignItems: 'center', gap: GAP, paddingHorizontal: SIDE, paddingVertical: 12 },
  note: { padding: SIDE },
  top: { padding: 12, paddingBottom: 0 },
  under: { marginTop: -4, paddingHorizontal: SIDE, paddingBottom: 12 },
  // With a basis below the minimum, Android gives a kept column its share and the minimum on top.
  cell: { flexShrink: 1 },
  right: { alignItems: 'flex-end' },
  digits: { fontVariant: ['tabular-nums'] },
  day: { flexDirection: 'row', gap: 12, paddingHorizontal: 16, paddingVertical: 8 },
});
