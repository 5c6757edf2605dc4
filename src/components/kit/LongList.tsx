import type { ReactElement, ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { AppText, type AppTextProps } from '@/components/base/Text';
import { useListEnd } from '@/components/navigation/tab-bar-clearance';
import { rowHighlight, TOUCH_TARGET } from '@/theme/interaction';
import type { Palette } from '@/theme/palettes';
import { useThemeColor } from '@/theme/theme-store';
import { useTextEnlargement } from '@/theme/use-type-scale';
import { ControlRow } from './ControlRow';
import { useFittingColumns } from './fit-columns';
import { SearchedList } from './SearchedList';

interface LongListProps<Row> {
  rows: readonly Row[];
  /** With another one the list begins again at its top: what was found last may stand above what is in view. */
  rowsKey?: string;
  keyOf(row: Row): string;
  renderRow(row: Row): ReactElement;
  /** Scrolls away with the rows. */
  header?: ReactElement;
  /** Stays over the rows. */
  heading?: ReactNode;
  empty?: ReactElement;
  footer?: ReactElement | null;
  onEndReached?(): void;
  refreshing?: boolean;
  onRefresh?(): void;
  /** Inside a pane that has a border of its own. */
  bare?: boolean;
}

/** A bordered surface as high as its rows, at most as the room left. Only the rows in view are drawn. */
export function LongList<Row>({ rows, rowsKey, keyOf, renderRow, heading, bare, ...list }: LongListProps<Row>) {
  const colors = useThemeColor();
  const end = useListEnd({ bare });
  return (
    <View
      testID="long-list"
      style={
        bare
          ? styles.bare
          : [styles.surface, end.card, { backgroundColor: colors.surface, borderColor: colors.surfaceBorder }]
      }
    >
      {heading}
      <SearchedList
        rows={rows}
        search={rowsKey}
        keyOf={keyOf}
        renderRow={renderRow}
        ItemSeparatorComponent={Rule}
        ListHeaderComponent={list.header}
        empty={list.empty}
        ListFooterComponent={list.footer}
        onEndReached={list.onEndReached}
        refreshing={list.refreshing ?? false}
        onRefresh={list.onRefresh}
        initialNumToRender={14}
        windowSize={2}
        contentContainerStyle={end.rows}
        tabIndex={0}
        style={bare ? null : styles.ending}
      />
    </View>
  );
}

export const Rule = () => <View style={[styles.rule, { backgroundColor: useThemeColor().surfaceBorder }]} />;

export interface LongTableColumn<Row> {
  label: string;
  /** At least, at the standard text size. Room to spare is shared in the same proportion. */
  width: number;
  isFigure?: boolean;
  /** Never makes way for the others on a narrow table. */
  isKept?: boolean;
  /** A text is drawn as a `RowText`. */
  render(row: Row): ReactNode;
}

interface LongTableProps<Row> extends Omit<LongListProps<Row>, 'renderRow' | 'heading'> {
  columns: readonly LongTableColumn<Row>[];
  onRowPress(row: Row): void;
  /** With it the rows are check boxes. */
  isChecked?(row: Row): boolean;
  /** Spoken for the row in place of its cells. */
  labelOf?(row: Row): string;
  /** A control of its own at the row's end. */
  action?: { width: number; render(row: Row): ReactNode };
}

/** `DataTable` for thousands of rows. What has no room beside the rest stands in a line under it. */
export function LongTable<Row>({ columns, onRowPress, isChecked, labelOf, action, ...list }: LongTableProps<Row>) {
  const colors = useThemeColor();
  const enlarged = useTextEnlargement();
  const actionWidth = (action?.width ?? 0) * enlarged;
  const { shown, left, onLayout } = useFittingColumns(columns, { gap: 0, around: actionWidth + 2 * SIDE });
  const cells = (content: (column: LongTableColumn<Row>) => ReactNode) =>
    shown.map((column) => (
      <View
        key={column.label}
        style={[
          styles.cell,
          // Not `flex`: with a basis below the minimum, Android gives a kept column its share and the minimum on top.
          {
            flexGrow: column.width,
            flexShrink: 1,
            flexBasis: column.width * enlarged + 2 * SIDE,
            minWidth: column.isKept ? column.width * enlarged : 0,
          },
          column.isFigure && styles.figure,
        ]}
      >
        {asCell(content(column))}
      </View>
    ));
  const heading = (
    <View
      style={[styles.cells, styles.heading, { backgroundColor: colors.surfaceMuted, paddingRight: SIDE + actionWidth }]}
    >
      {cells(({ label }) => (
        <RowText weight="semiBold" tone="neutral">
          {label}
        </RowText>
      ))}
    </View>
  );
  const renderRow = (row: Row) => (
    <ControlRow style={[styles.line, isChecked?.(row) && { backgroundColor: colors.primarySoft }]}>
      <Pressable
        role={isChecked ? 'checkbox' : 'button'}
        accessibilityState={isChecked && { checked: isChecked(row) }}
        accessibilityLabel={labelOf?.(row)}
        onPress={() => onRowPress(row)}
        style={({ pressed }) => [styles.fill, pressed && rowHighlight(colors)]}
      >
        <View style={styles.cells}>{cells((column) => column.render(row))}</View>
        {left.length > 0 ? (
          <View style={styles.under}>
            {left.map((column) => (
              <View key={column.label} style={styles.pair}>
                <RowText tone="neutral">{column.label}</RowText>
                {asCell(column.render(row))}
              </View>
            ))}
          </View>
        ) : null}
      </Pressable>
      {action ? <View style={{ width: actionWidth }}>{action.render(row)}</View> : null}
    </ControlRow>
  );
  return (
    <View onLayout={onLayout} style={styles.fill}>
      <LongList {...list} heading={heading} renderRow={renderRow} />
    </View>
  );
}

const asCell = (content: ReactNode) =>
  typeof content === 'string' || typeof content === 'number' ? <RowText>{content}</RowText> : content;

export type TextTone = keyof Pick<
  Palette,
  'neutralStrong' | 'neutral' | 'primary' | 'success' | 'warningStrong' | 'danger'
>;

/** One line of a row, with figures that line up. */
export function RowText({ tone = 'neutralStrong', style, ...text }: AppTextProps & { tone?: TextTone }) {
  const color = useThemeColor()[tone];
  return <AppText variant="sm" numberOfLines={1} {...text} style={[styles.text, { color }, style]} />;
}

const SIDE = 8;

const styles = StyleSheet.create({
  fill: { flex: 1, outlineOffset: -3 },
  surface: { flexShrink: 1, minWidth: 0, borderWidth: 1, borderRadius: 12, overflow: 'hidden' },
  bare: { flexGrow: 1, flexShrink: 1, minWidth: 0 },
  ending: { flexGrow: 0, flexShrink: 1 },
  rule: { height: StyleSheet.hairlineWidth },
  line: { flexDirection: 'row', alignItems: 'center' },
  cells: {
    flexDirection: 'row',
    alignItems: 'center',
    minHeight: TOUCH_TARGET + 8,
    paddingHorizontal: SIDE,
    paddingVertical: 4,
  },
  under: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    columnGap: 16,
    rowGap: 4,
    paddingHorizontal: 2 * SIDE,
    paddingBottom: 8,
  },
  pair: { flexDirection: 'row', alignItems: 'center', gap: 6, maxWidth: '100%' },
  heading: { minHeight: 40 },
  cell: {
    minWidth: 0,
    flexDirection: 'row',
    flexWrap: 'nowrap',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: SIDE,
  },
  figure: { justifyContent: 'flex-end' },
  text: { flexShrink: 1, fontVariant: ['tabular-nums'] },
});
