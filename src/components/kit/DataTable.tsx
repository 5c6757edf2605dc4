/*
 * Draws rows of data as a table in a frame that scrolls sideways when its columns need more room
 * than there is. Column definitions are turned into cell styles once per render, and header and
 * body cells share them by index, which keeps them in line. The sum of the least column widths
 * becomes the least width of the content, while two measured widths tell whether anything is cut
 * off. Rows can be pressable, and a heading can stand above any of them.
 */
import { Fragment, type ReactNode, useState } from 'react';
import { ScrollView, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { rowHighlight } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { useTextEnlargement } from '@/theme/use-type-scale';

export interface DataTableColumn<Row> {
  /** The field it shows. */
  key: string;
  label: string;
  /** At the standard text size; it grows with the text. */
  width?: number;
  /** Its share of the width that fixed columns leave; 1 when neither is given. */
  flex?: number;
  /**
   * Besides placing the content, 'right' gives plain text figures of equal width and may add space
   * before the next column.
   */
  align?: 'left' | 'right' | 'center';
  /**
   * Replaces the text of the cell; alignment and width still apply. Without it the field named by
   * key is printed on one line.
   */
  render?: (row: Row) => ReactNode;
}

/**
 * This and the gap are used by the row styles and by the sum of least widths, so a change has to
 * reach both.
 */
const SIDE_SPACING = 12;
const GAP = 8;
/** A narrower column cuts its figures: wider ones give way first, and then the table scrolls. */
const LEAST_WIDTH = 88;

export interface DataTableProps<Row extends object> {
  columns: readonly DataTableColumn<Row>[];
  rows: readonly Row[];
  /**
   * Must give a different string for each row, as it becomes the React key of the row and its
   * heading.
   */
  keyExtractor: (row: Row) => string;
  onRowPress?: (row: Row) => void;
  /** Stands across the table above that row: the name of the group that it opens. */
  headingOf?: (row: Row) => ReactNode;
  /**
   * Shown under the header when there are no rows; the header itself stays.
   */
  emptyTitle?: string;
  style?: StyleProp<ViewStyle>;
}

const ALIGN = { left: 'flex-start', right: 'flex-end', center: 'center' } as const;

/**
 * With text enlarged by 1.5, a width of 100 gives 150. At the standard size a flex of 2 may shrink
 * to 88 and a flex of 0.5 to 44: shares above 1 don't raise the least width.
 */
function cellStyle<Row>({ width, flex = 1, align = 'left' }: DataTableColumn<Row>, enlarged: number): ViewStyle {
  const alignItems = ALIGN[align];
  // The least width is set here too, because the table's total is summed from minWidth alone.
  if (width !== undefined) return { alignItems, width: width * enlarged, minWidth: width * enlarged };
  return { alignItems, flex, minWidth: Math.min(1, flex) * LEAST_WIDTH * enlarged };
}

/**
 * Null and undefined print as nothing, while 0 and false are printed as "0" and "false".
 */
const fieldText = (row: object, key: string) => String(Reflect.get(row, key) ?? '');

export function DataTable<Row extends object>({
  columns,
  rows,
  keyExtractor,
  onRowPress,
  headingOf,
  emptyTitle = 'No rows',
  style,
}: DataTableProps<Row>) {
  const colors = useThemeColor();
  const rule = { borderColor: colors.surfaceBorder };
  const enlarged = useTextEnlargement();
  // The visible width, with the full content width beside it; both are 0 until measured. The
  // scroller takes keyboard focus only when they differ by more than one unit, so rounding doesn't
  // count: with a room of 320, content of 320.6 is no overflow but 321.5 is.
  const [room, setRoom] = useState(0);
  const [needed, setNeeded] = useState(0);
  // The extra space goes to a flexible column that isn't right-aligned and follows a right-aligned
  // one. The first column has no neighbour before it and gets none.
  const cellStyles = columns.map((column, at) => ({
    ...cellStyle(column, enlarged),
    // Or words would run on from the figure before them.
    paddingLeft: columns[at - 1]?.align === 'right' && column.align !== 'right' && column.width === undefined ? 16 : 0,
  }));
  // Starts from the side spacing and the gaps, then adds the columns: a fixed 100 and a flex of 1
  // at standard text size come to 24 + 8 + 100 + 88 = 220.
  const leastWidth = cellStyles.reduce(
    (sum, { minWidth }) => sum + Number(minWidth),
    2 * SIDE_SPACING + (columns.length - 1) * GAP,
  );
  return (
    <View role="table" style={[styles.frame, rule, { backgroundColor: colors.surface }, style]}>
      <ScrollView
        keyboardShouldPersistTaps="handled"
        horizontal
        // The arrow keys bring in the columns that are cut off.
        tabIndex={needed > room + 1 ? 0 : undefined}
        onLayout={({ nativeEvent }) => setRoom(nativeEvent.layout.width)}
        onContentSizeChange={setNeeded}
        showsHorizontalScrollIndicator={false}
        contentContainerStyle={[styles.asWideAsFrame, { minWidth: leastWidth }]}
      >
        <View style={styles.stretch}>
          <View role="row" style={[styles.headerRow, rule, { backgroundColor: colors.surfaceMuted }]}>
            {columns.map((column, at) => (
              <View role="columnheader" key={column.key} style={cellStyles[at]}>
                <Text numberOfLines={1} style={[styles.headerText, { color: colors.neutral }]}>
                  {column.label}
                </Text>
              </View>
            ))}
          </View>
          {rows.length === 0 ? (
            <View style={styles.empty}>
              <Text style={[styles.emptyText, { color: colors.neutralSubtle }]}>{emptyTitle}</Text>
            </View>
          ) : null}
          {rows.map((row) => {
            // The same cells go into either the pressable or the plain row below.
            const cells = columns.map((column, at) => (
              <View role="cell" key={column.key} style={cellStyles[at]}>
                {column.render ? (
                  column.render(row)
                ) : (
                  <Text
                    numberOfLines={1}
                    style={[
                      styles.cellText,
                      column.align === 'right' && styles.figure,
                      { color: colors.neutralStrong },
                    ]}
                  >
                    {fieldText(row, column.key)}
                  </Text>
                )}
              </View>
            ));
            // Asked for every row without comparing neighbours, so the caller must return a
            // heading only for the first row of a group, or it would repeat.
            const heading = headingOf?.(row);
            const line = onRowPress ? (
              <Pressable
                role="row"
                onPress={() => onRowPress(row)}
                style={({ pressed, hovered }) => [styles.row, rule, (pressed || hovered) && rowHighlight(colors)]}
              >
                {cells}
              </Pressable>
            ) : (
              <View role="row" style={[styles.row, rule]}>
                {cells}
              </View>
            );
            return (
              <Fragment key={keyExtractor(row)}>
                {heading ? (
                  <View role="row" style={[styles.headerRow, rule]}>
                    <View role="rowheader" style={styles.heading}>
                      {heading}
                    </View>
                  </View>
                ) : null}
                {line}
              </Fragment>
            );
          })}
        </View>
      </ScrollView>
    </View>
  );
}

const styles = StyleSheet.create({
  frame: { borderWidth: 1, borderRadius: 12, overflow: 'hidden' },
  asWideAsFrame: { width: '100%' },
  // The last row's rule would lie beside the frame's.
  stretch: { flex: 1, minWidth: 0, marginBottom: -1 },
  headerRow: {
    flexDirection: 'row',
    gap: GAP,
    paddingHorizontal: SIDE_SPACING,
    paddingVertical: 10,
    borderBottomWidth: 1,
  },
  heading: { flex: 1 },
  headerText: { fontSize: FONT_SIZE.sm, fontWeight: '700' },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: GAP,
    paddingHorizontal: SIDE_SPACING,
    paddingVertical: 12,
    borderBottomWidth: 1,
    // The frame cuts what stands out of it.
    outlineOffset: -3,
  },
  cellText: { fontSize: FONT_SIZE.md, fontWeight: '400' },
  figure: { fontVariant: ['tabular-nums'] },
  empty: { padding: 24, alignItems: 'center' },
  emptyText: { fontSize: FONT_SIZE.sm, fontWeight: '400' },
});
