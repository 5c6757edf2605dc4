/*
 * Draws a finished pivot view as a table that scrolls sideways as a whole, with its rows scrolling
 * under a fixed head. Figures, order and folding are settled in the view already; presses on
 * headings and groups only call back, and the parent builds a new view. The one state kept here is
 * the pressed figure, whose sentence stands below the table. All widths come from the view's total
 * width, so that the head and the separately drawn rows line up.
 */
import { useState } from 'react';
import { FlatList, ScrollView, StyleSheet, useWindowDimensions, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { Hint } from '@/components/kit/Words';
import type {
  PivotCell,
  PivotCubeView,
  PivotLeafColumn,
  PivotRowView,
  StockBand,
} from '@/lib/reports/merchant/pivot/cube';
import { pivotMeasureLabel } from '@/lib/reports/merchant/pivot/fields';
import { rowHighlight, TOUCH_TARGET } from '@/theme/interaction';
import { KIT_RADIUS, KIT_WIDE_BREAKPOINT } from '@/theme/kit-tokens';
import type { ColorKey } from '@/theme/palettes';
import { withAlpha } from '@/theme/report-colors';
import { useMinWidth } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';

export interface PivotSort {
  measure: string;
  direction: 'asc' | 'desc';
}

interface PivotTableProps {
  view: PivotCubeView;
  sort: PivotSort | null;
  /**
   * Null takes the sorting off.
   */
  onSort(sort: PivotSort | null): void;
  onToggleGroup(group: string): void;
  onToggleColumn(colKey: string): void;
}

const BANDS: Record<StockBand, { color: ColorKey; label: string }> = {
  low: { color: 'danger', label: 'Little stock' },
  ok: { color: 'success', label: 'Enough stock' },
  heavy: { color: 'warning', label: 'Much stock' },
};

/** The strongest of a column. */
const HEAT = 0.22;
/**
 * A window 800 high leaves 800 - 220 = 580 for the rows. One of 500 would leave 280, so the rows
 * get 320 and the page has to scroll.
 */
const LEAST_HEIGHT = 320;
/** What stands above the table on a page. */
const HEAD_ROOM = 220;

/** Rows are drawn as they come into sight: there may be thousands. */
export function PivotTable({ view, sort, onSort, onToggleGroup, onToggleColumn }: PivotTableProps) {
  const colors = useThemeColor();
  const { height } = useWindowDimensions();
  // The key marks the pressed cell and the text is its sentence.
  const [fact, setFact] = useState<{ key: string; text: string } | null>(null);
  // Leaves first, then totals. The cells of each row are put together in the same order, and
  // changing one without the other would set figures under the wrong heading.
  const columns = [...view.leaves, ...view.totalLeaves];
  // The row headings share their width evenly: 300 for two titles gives 150 each.
  const headerWidth = view.rowHeaderWidth / view.rowHeaderTitles.length;
  // A phone has no room to name the group on each of its rows: it stands over them.
  const isTight = !useMinWidth(KIT_WIDE_BREAKPOINT) && view.rowHeaderTitles.length > 1;
  // The first title is the group's and the rest are the levels below it.
  const [group, ...below] = view.rowHeaderTitles;
  // On a phone the first two titles share one column. Titles A, B and C become "A / B" and "C", so
  // there is one heading column fewer.
  const titles = isTight ? [`${group} / ${below[0]}`, ...below.slice(1)] : view.rowHeaderTitles;
  // Follows the titles really drawn. With the widths above, two titles merged into one take 150
  // and no longer 300.
  const rowHeaderWidth = headerWidth * titles.length;
  // Reckoned with the view's own heading width, so merging titles makes the table narrower and not
  // its columns wider. A table of 900 with 300 for headings and 6 columns gives each 100. The
  // lower limit of 1 avoids dividing by zero when there are no columns.
  const leafWidth = (view.tableWidth - view.rowHeaderWidth) / Math.max(1, columns.length);
  const rule = { borderColor: colors.surfaceBorder };

  const sortBy = ({ measure }: PivotLeafColumn) => {
    // Another measure starts with the highest first. Pressing the same one again turns it to
    // ascending, and a third press takes the sorting off.
    if (sort?.measure !== measure) return onSort({ measure, direction: 'desc' });
    onSort(sort.direction === 'desc' ? { measure, direction: 'asc' } : null);
  };
  // Only a crosstab has this upper line of headings. Each is as wide as the leaves it spans, so a
  // span of 3 at 100 each takes 300. A group that can't be folded is shown but doesn't react.
  const groupHead = view.crosstab ? (
    <View style={[styles.row, rule, { backgroundColor: colors.surfaceAccent }]}>
      <View style={{ width: rowHeaderWidth }} />
      {view.groups.map((group) => (
        <Pressable
          key={group.key}
          role="button"
          accessibilityLabel={`${group.labels.join(', ')}: fold or open`}
          disabled={!group.collapsible}
          onPress={() => onToggleColumn(group.key)}
          style={[styles.cell, { width: leafWidth * group.span }]}
        >
          <AppText
            variant="sm"
            weight="bold"
            numberOfLines={2}
            style={[styles.figure, { color: colors.neutralStrong }]}
          >
            {group.labels.filter(Boolean).join(' / ')}
          </AppText>
        </Pressable>
      ))}
    </View>
  ) : null;
  const head = (
    <View style={[styles.row, rule, { backgroundColor: colors.surfaceAccent }]}>
      {titles.map((title) => (
        <View key={title} style={[styles.header, { width: headerWidth }]}>
          <AppText variant="sm" weight="semiBold" style={{ color: colors.neutral }}>
            {title}
          </AppText>
        </View>
      ))}
      {columns.map((leaf) => {
        // In a crosstab the same measure stands under many headings. Pressing any of them sorts by
        // that measure, but the arrow is left to the columns that aren't crosstab leaves.
        const isSorted = sort?.measure === leaf.measure && leaf.kind !== 'crosstab';
        return (
          <Pressable
            key={leaf.key}
            role="button"
            accessibilityLabel={`Sort by ${pivotMeasureLabel(leaf.measure)}`}
            onPress={() => sortBy(leaf)}
            style={({ hovered }) => [styles.cell, { width: leafWidth }, hovered && rowHighlight(colors)]}
          >
            <AppText
              variant="sm"
              weight="semiBold"
              numberOfLines={2}
              style={[styles.figure, { color: isSorted ? colors.neutralStrong : colors.neutral }]}
            >
              {pivotMeasureLabel(leaf.measure)}
            </AppText>
            {isSorted ? (
              <Icon name={sort.direction === 'asc' ? 'arrow-up' : 'arrow-down'} size={14} color={colors.neutral} />
            ) : null}
          </Pressable>
        );
      })}
    </View>
  );
  // Pressing a figure shows its sentence, and pressing it again clears it; an empty cell can't be
  // pressed. The tint grows with the cell's heat: 0.5 gives an opacity of 0.5 * 0.22 = 0.11, and 0
  // gives none.
  const cell = (row: PivotRowView, one: PivotCell) => {
    // A cell's key tells it from others in its own row only, so the row's key goes before it.
    // Without that a press would frame the whole column.
    const key = `${row.key} ${one.key}`;
    return (
      <Pressable
        key={one.key}
        disabled={one.empty}
        accessibilityLabel={one.text}
        onPress={() => setFact(fact?.key === key ? null : { key, text: one.echo })}
        style={[
          styles.cell,
          { width: leafWidth },
          one.heat > 0 && { backgroundColor: withAlpha(colors.primary, one.heat * HEAT) },
          fact?.key === key && { borderWidth: 1, borderColor: colors.primary },
        ]}
      >
        <AppText
          variant="sm"
          weight={row.kind === 'leaf' ? 'regular' : 'bold'}
          numberOfLines={1}
          style={[styles.figure, { color: one.empty ? colors.neutralSubtle : colors.neutralStrong }]}
        >
          {one.text}
        </AppText>
      </Pressable>
    );
  };
  const rowHead = (row: PivotRowView) => {
    // The total has no band, even if the view gives it one.
    const band = row.stockBand && row.kind !== 'total' ? BANDS[row.stockBand] : null;
    // A group's name has the room of all.
    const isWhole = row.headers.length === 1;
    // On a phone the group's name is left out of rows with several headers, as it stands on the
    // row above them. Headers "Tops" and "Shirt" leave "Shirt", which then falls under the merged
    // title.
    const headers = isTight && !isWhole ? row.headers.slice(1) : row.headers;
    // A row with a single header gets one box across the full heading width. For the others the
    // slice has no end and keeps all titles.
    return titles.slice(0, isWhole ? 1 : undefined).map((title, at) => {
      // There may be fewer headers than titles; the box is then drawn empty, so that the figures
      // after it keep their place.
      const header = headers[at];
      // Arrow and stock band belong to the row as a whole, so they stand in its first box only.
      const isFirst = at === 0;
      return (
        <View key={title} style={[styles.header, { width: isWhole ? rowHeaderWidth : headerWidth }]}>
          {isFirst && row.expandable ? (
            <Icon name={row.expanded ? 'chevron-down' : 'chevron-forward'} size={16} color={colors.neutral} />
          ) : null}
          {isFirst && band ? (
            <View
              role="img"
              accessibilityLabel={band.label}
              style={[styles.band, { backgroundColor: colors[band.color] }]}
            />
          ) : null}
          <AppText
            variant="sm"
            weight={row.kind === 'leaf' ? 'medium' : 'bold'}
            numberOfLines={3}
            style={[styles.words, { color: header?.repeated ? colors.neutralSubtle : colors.neutralStrong }]}
          >
            {header?.text ?? ''}
          </AppText>
        </View>
      );
    });
  };
  const draw = (row: PivotRowView) => {
    // The order must stay that of columns above, leaves before totals.
    const cells = [...row.cells, ...row.totals].map((one) => cell(row, one));
    // As a const its null check still holds for TypeScript inside the press handler, which runs
    // later.
    const { groupKey } = row;
    // Groups and totals are set off by a muted ground; leaf rows keep that of the frame.
    const look = [styles.row, rule, row.kind !== 'leaf' && { backgroundColor: colors.surfaceMuted }];
    return (
      <View style={look}>
        {row.expandable && groupKey !== null ? (
          <Pressable
            role="button"
            accessibilityLabel={`${row.expanded ? 'Fold' : 'Open'} ${groupKey}`}
            onPress={() => onToggleGroup(groupKey)}
            style={styles.rowHead}
          >
            {rowHead(row)}
          </Pressable>
        ) : (
          <View style={styles.rowHead}>{rowHead(row)}</View>
        )}
        {cells}
      </View>
    );
  };
  // Head and rows lie in the same horizontal scroller, so they move sideways together, while only
  // the list scrolls up and down. The list doesn't draw its rows again for a change outside its
  // props, so the pressed cell's key is passed as extraData; without it the frame around the
  // figure would lag behind. The line below shows the pressed figure's sentence, else the stock
  // hint, else how to get one.
  return (
    <View style={styles.all}>
      <View style={[styles.frame, rule, { backgroundColor: colors.surface }]}>
        <ScrollView keyboardShouldPersistTaps="handled" horizontal>
          <View style={{ width: view.tableWidth - view.rowHeaderWidth + rowHeaderWidth }}>
            {groupHead}
            {head}
            <FlatList
              data={view.rows}
              keyboardShouldPersistTaps="handled"
              keyExtractor={({ key, groupKey }) => `${groupKey} ${key}`}
              renderItem={({ item }) => draw(item)}
              extraData={fact?.key}
              initialNumToRender={20}
              // On Android the page around it would take every swipe.
              nestedScrollEnabled
              style={{ maxHeight: Math.max(LEAST_HEIGHT, height - HEAD_ROOM) }}
            />
          </View>
        </ScrollView>
      </View>
      <Hint aria-live="polite">{fact?.text ?? view.stockHint ?? 'Press a figure to read it as a sentence.'}</Hint>
    </View>
  );
}

/**
 * The frame is only as wide as its table and at most as wide as the room it has. Beyond that its
 * contents scroll sideways inside it, and the hidden overflow keeps them within the round corners.
 */
const styles = StyleSheet.create({
  all: { flex: 1, minWidth: 0, gap: 8 },
  frame: {
    borderWidth: 1,
    borderRadius: KIT_RADIUS.card,
    overflow: 'hidden',
    alignSelf: 'flex-start',
    maxWidth: '100%',
  },
  row: { flexDirection: 'row', borderBottomWidth: StyleSheet.hairlineWidth, minHeight: TOUCH_TARGET },
  rowHead: { flexDirection: 'row' },
  header: { flexDirection: 'row', alignItems: 'center', gap: 6, paddingHorizontal: 10, paddingVertical: 6 },
  words: { flexShrink: 1 },
  band: { width: 8, height: 8, borderRadius: 4 },
  cell: { flexDirection: 'row', alignItems: 'center', justifyContent: 'flex-end', gap: 4, paddingHorizontal: 10 },
  figure: { textAlign: 'right' },
});
