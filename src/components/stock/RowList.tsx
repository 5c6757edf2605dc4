/*
 * Puts a virtualized list into the card style of the reports. A short list gets a short card, and
 * a long one scrolls within the height that is left.
 */
import type { ReactElement } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { CrmListDivider } from '@/components/crm/CrmList';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { useReportScreenStyles } from '@/components/report';

interface RowListProps<Row> {
  /**
   * Pass a new array when rows change: FlatList compares its data by reference.
   */
  rows: readonly Row[];
  /**
   * Must be unique and stable for each row.
   */
  keyOf: (row: Row) => string;
  renderRow: (row: Row) => ReactElement;
}

/** A card of rows that scrolls by itself, draws only those in view, and ends above the tab bar. */
export function RowList<Row>({ rows, keyOf, renderRow }: RowListProps<Row>) {
  const report = useReportScreenStyles();
  return (
    <View style={[styles.room, { paddingBottom: useTabBarSafePadding(12) }]}>
      <View style={[report.tableShell, styles.card]}>
        <FlatList
          data={rows}
          keyExtractor={keyOf}
          renderItem={({ item }) => renderRow(item)}
          ItemSeparatorComponent={CrmListDivider}
          keyboardShouldPersistTaps="handled"
          windowSize={5}
        />
      </View>
    </View>
  );
}

/**
 * Views in React Native don't shrink by default; without flexShrink a long card would outgrow the
 * room.
 */
const styles = StyleSheet.create({
  room: { flex: 1 },
  card: { flexShrink: 1 },
});
