/*
 * Draws rows under a title, as a table on wide windows and as the caller's cards on narrow ones.
 * The width decides whether there is a header and which function draws a row, while one FlatList
 * serves both layouts. Header and table rows build their cells through the same helper, so that
 * their columns line up.
 */
import type { ReactElement, ReactNode } from 'react';
import { FlatList, RefreshControl, StyleSheet, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { CrmListDivider } from '@/components/crm/CrmList';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { rowHighlight } from '@/theme/interaction';
import { KIT_WIDE_BREAKPOINT } from '@/theme/kit-tokens';
import { useMinWidth } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { useTextEnlargement } from '@/theme/use-type-scale';
import { useTeamOpsListStyles } from './list-styles';

export interface TeamOpsColumn<Row> {
  label: string;
  /** Its share of the width. */
  flex: number;
  /**
   * Sets the column's cells and its heading to the right.
   */
  isFigure?: boolean;
  render(row: Row): ReactNode;
}

export interface TeamOpsListProps<Row> {
  /** Over the rows: how many there are. */
  title: string;
  hint?: string;
  rows: readonly Row[];
  /**
   * Must differ for each row: it is the list's key and is also compared with selectedKey.
   */
  keyOf(row: Row): string;
  columns: readonly TeamOpsColumn<Row>[];
  /** The row of a phone. */
  renderCard(row: Row): ReactElement;
  /**
   * Used by table rows only. A card gets nothing but its row, so renderCard has to bring its own
   * press handling.
   */
  onRowPress?(row: Row): void;
  /** Spoken for a row that can be pressed. */
  labelOf?(row: Row): string;
  selectedKey?: string | null;
  /** Buttons at a table row's end, which stand beside what is pressed. */
  action?: { label: string; width: number; render(row: Row): ReactNode };
  empty: ReactElement;
  onEndReached?(): void;
  refreshing?: boolean;
  onRefresh?(): void;
}

/** A table on wide windows and rows on a phone, of which only those in view are drawn. As high as they are, at most as the room left. */
export function TeamOpsList<Row>(props: TeamOpsListProps<Row>) {
  const { title, hint, rows, keyOf, columns, renderCard, labelOf, selectedKey, action, onRowPress, onRefresh } = props;
  const colors = useThemeColor();
  const styles = useTeamOpsListStyles();
  const isTable = useMinWidth(KIT_WIDE_BREAKPOINT);
  // Grows with the text: a width of 80 becomes 120 at a factor of 1.5. It is 0 without an action.
  const actionWidth = (action?.width ?? 0) * useTextEnlargement('sm');
  const paddingBottom = useTabBarSafePadding();

  // Labels serve as keys, so two columns can't have the same one.
  const cells = (render: (column: TeamOpsColumn<Row>) => ReactNode) =>
    columns.map((column) => (
      <View key={column.label} style={[own.cell, { flex: column.flex }, column.isFigure && own.figure]}>
        {render(column)}
      </View>
    ));
  // The border and the selected look belong to the outer line, so that they also reach the action.
  // For that reason own.row takes the bottom border off the inner row, and it must come after
  // styles.tableRow to win.
  const tableRow = (row: Row) => {
    const look = [styles.tableRow, own.row];
    const content = cells((column) => column.render(row));
    return (
      <View
        style={[
          own.line,
          { borderBottomWidth: 1, borderColor: colors.surfaceBorder },
          keyOf(row) === selectedKey && styles.tableRowActive,
        ]}
      >
        {onRowPress ? (
          <Pressable
            role="button"
            accessibilityLabel={labelOf?.(row)}
            onPress={() => onRowPress(row)}
            style={({ pressed, hovered }) => [
              look,
              styles.tableRowPressable,
              (pressed || hovered) && rowHighlight(colors),
            ]}
          >
            {content}
          </Pressable>
        ) : (
          <View style={look}>{content}</View>
        )}
        {action ? <View style={[own.action, { width: actionWidth }]}>{action.render(row)}</View> : null}
      </View>
    );
  };
  // The header stands outside the list, so it stays in place while the rows scroll. extraData
  // makes the list draw again when only the selection changes, as its data is then the same array.
  return (
    <View style={[styles.tableShell, own.shell]}>
      <View style={styles.tableMeta}>
        <Text style={styles.tableMetaTitle}>{title}</Text>
        {hint ? <Text style={styles.tableMetaHint}>{hint}</Text> : null}
      </View>
      {isTable && rows.length > 0 ? (
        <View style={[styles.tableHeaderRow, own.header]}>
          {cells(({ label }) => (
            <Text style={styles.tableHeaderCell}>{label}</Text>
          ))}
          {action ? (
            <View style={[own.action, { width: actionWidth - 14 }]}>
              <Text style={styles.tableHeaderCell}>{action.label}</Text>
            </View>
          ) : null}
        </View>
      ) : null}
      <FlatList
        data={rows}
        extraData={selectedKey}
        keyExtractor={keyOf}
        renderItem={({ item }) => <DrawnRow row={item} draw={isTable ? tableRow : renderCard} />}
        ItemSeparatorComponent={isTable ? null : CrmListDivider}
        ListEmptyComponent={props.empty}
        onEndReached={props.onEndReached}
        initialNumToRender={14}
        windowSize={5}
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={{ paddingBottom }}
        refreshControl={
          onRefresh ? <RefreshControl refreshing={props.refreshing ?? false} onRefresh={onRefresh} /> : undefined
        }
        tabIndex={0}
        style={own.list}
      />
    </View>
  );
}

/** A component, so that it is remembered: the list asks for its rows again with every letter typed above it. */
function DrawnRow<Row>({ row, draw }: { row: Row; draw(row: Row): ReactElement }) {
  'use memo'; // The compiler takes a function without JSX for no component.
  // The same row with the same draw isn't drawn again, so a row must be replaced, not changed in
  // place. A new selection makes a new tableRow and so reaches the table; a card that shows the
  // selection needs a new renderCard from the caller.
  return draw(row);
}

/**
 * The list gives up the growth that a scroll view has by default, so few rows make a short table,
 * and shrinking lets many rows scroll. The negative outline offset draws the focus ring inside the
 * list, as the shell cuts off what lies beyond its edge.
 */
const own = StyleSheet.create({
  shell: { flexShrink: 1, minHeight: 200, marginBottom: 12 },
  list: { flexGrow: 0, flexShrink: 1, outlineOffset: -3 },
  line: { flexDirection: 'row', alignItems: 'center' },
  row: { flex: 1, paddingVertical: 4, borderBottomWidth: 0 },
  header: { paddingVertical: 0 },
  cell: { minWidth: 0, alignItems: 'flex-start', justifyContent: 'center', gap: 2 },
  figure: { alignItems: 'flex-end' },
  action: { paddingRight: 14 },
});
