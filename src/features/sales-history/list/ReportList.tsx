import type { ReactElement, ReactNode } from 'react';
import { FlatList, ScrollView, StyleSheet, View } from 'react-native';
import { EmptyState } from '@/components/kit';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import type { ListColumn } from '@/lib/orders/report/sales-list';
import { useThemeColor } from '@/theme/theme-store';
import { useTextEnlargement } from '@/theme/use-type-scale';
import type { OrderReport } from '../frame/use-order-report';
import { Words } from './Words';

export interface TableColumn<Row> extends ListColumn<Row> {
  /** Its least width at the standard text size, and its share of the rest. */
  width: number;
  render?(row: Row): ReactNode;
}

interface ReportListProps<Entry> {
  report: OrderReport;
  /** Stands above the entries, and scrolls with them. */
  first?: ReactElement;
  entries: readonly Entry[];
  keyOf(entry: Entry): string;
  render(entry: Entry): ReactElement;
  /** With these it is a table, which scrolls sideways when they don't fit. */
  columns?: readonly Omit<TableColumn<never>, 'value'>[];
  emptyCopy?: string;
  /** In a pane that has a border of its own. */
  bare?: boolean;
}

/** Draws the rows in view, on a card. */
export function ReportList<Entry>({
  report,
  first,
  entries,
  keyOf,
  render,
  columns,
  emptyCopy,
  bare,
}: ReportListProps<Entry>) {
  const colors = useThemeColor();
  const enlarged = useTextEnlargement();
  const paddingBottom = useTabBarSafePadding();
  const rule = { borderColor: colors.surfaceBorder };
  const list = (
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
      contentContainerStyle={{ paddingBottom }}
      ListHeaderComponent={first}
      ListEmptyComponent={
        first ? null : (
          <EmptyState icon="receipt-outline" title="Nothing to show" description={emptyCopy ?? report.view.emptyCopy} />
        )
      }
    />
  );
  const minWidth = columns?.reduce((sum, { width }) => sum + width * enlarged + 12, 24);
  return (
    <View style={bare ? styles.fill : [styles.card, rule, { backgroundColor: colors.surface }]}>
      {columns ? (
        <ScrollView horizontal contentContainerStyle={[styles.asWideAsCard, { minWidth }]}>
          <View style={styles.fill}>
            <View style={[styles.cells, styles.head, rule]}>
              {columns.map((column) => (
                <Cell key={column.header} column={column}>
                  <Words as="label" numberOfLines={1}>
                    {column.header}
                  </Words>
                </Cell>
              ))}
            </View>
            {list}
          </View>
        </ScrollView>
      ) : (
        list
      )}
    </View>
  );
}

function Cell({ column, children }: { column: { width: number; align?: 'right' }; children: ReactNode }) {
  return <View style={[styles.cell, { flexGrow: column.width }, column.align && styles.right]}>{children}</View>;
}

export function TableCells<Row>({ row, columns }: { row: Row; columns: readonly TableColumn<Row>[] }) {
  return (
    <View style={styles.cells}>
      {columns.map((column) => (
        <Cell key={column.header} column={column}>
          {column.render?.(row) ?? (
            <Words numberOfLines={2} style={column.align && styles.digits}>
              {column.value(row) || '—'}
            </Words>
          )}
        </Cell>
      ))}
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
  card: {
    flex: 1,
    borderWidth: 1,
    borderBottomWidth: 0,
    borderTopLeftRadius: 12,
    borderTopRightRadius: 12,
    overflow: 'hidden',
  },
  asWideAsCard: { width: '100%' },
  head: { borderBottomWidth: 1 },
  cells: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: 16, paddingVertical: 12 },
  cell: { flexBasis: 0, minWidth: 0 },
  right: { alignItems: 'flex-end' },
  digits: { fontVariant: ['tabular-nums'] },
  day: { flexDirection: 'row', gap: 12, paddingHorizontal: 16, paddingVertical: 8 },
});
