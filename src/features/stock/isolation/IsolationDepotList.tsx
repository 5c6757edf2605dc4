import { FlatList, StyleSheet, useWindowDimensions, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { CrmListDivider } from '@/components/crm/CrmList';
import { Button, StatusBadge } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { useReportScreenStyles } from '@/components/report';
import type { IsolationBalanceRow } from '@/services/stock/isolation';
import { useThemeColor } from '@/theme/theme-store';
import { LookedUpThumb } from '../ProductThumb';
import type { IsolationActionKind } from './IsolationActionSheet';
import {
  ISOLATION_RELEASE_LABEL,
  ISOLATION_TONE,
  ISOLATION_WRITE_OFF_LABEL,
  isolatedUnits,
  isolationPackagingLabel,
  isolationRowSubtitle,
  isolationSkuLabel,
  isolationUnitsLabel,
} from './isolation-labels';

/** Five columns and two buttons. */
const TABLE_FROM = 1000;

interface RowActions {
  onSelect: (productId: string) => void;
  /** Absent for those who may only look. */
  onAct?: (row: IsolationBalanceRow, kind: IsolationActionKind) => void;
}

type RowProps = RowActions & { row: IsolationBalanceRow; selected: boolean };

export function IsolationDepotList({
  rows,
  selectedId,
  ...actions
}: RowActions & { rows: readonly IsolationBalanceRow[]; selectedId: string | null }) {
  const report = useReportScreenStyles();
  const isWide = useWindowDimensions().width >= TABLE_FROM;
  const Row = isWide ? TableRow : PhoneRow;
  return (
    <View style={[report.tableShell, styles.surface, { marginBottom: useTabBarSafePadding(12) }]}>
      {isWide ? (
        <View style={report.tableHeaderRow}>
          <View style={styles.cells}>
            <Text style={[report.tableHeaderCell, styles.name]}>Product</Text>
            <Text style={[report.tableHeaderCell, styles.cell]}>SKU</Text>
            <Text style={[report.tableHeaderCell, styles.figure]}>Quantity</Text>
            <Text style={[report.tableHeaderCell, styles.figure]}>Pack</Text>
            <Text style={[report.tableHeaderCell, styles.cell]}>Status</Text>
          </View>
          {actions.onAct ? <View style={styles.actionsCell} /> : null}
        </View>
      ) : null}
      <FlatList
        data={rows}
        keyboardShouldPersistTaps="handled"
        keyExtractor={(row) => row.product_id}
        ItemSeparatorComponent={isWide ? undefined : CrmListDivider}
        renderItem={({ item }) => <Row row={item} selected={item.product_id === selectedId} {...actions} />}
      />
    </View>
  );
}

function PhoneRow({ row, selected, onSelect, onAct }: RowProps) {
  return (
    <View>
      <AvatarListRow
        variant="inset"
        title={row.product_name}
        subtitle={isolationRowSubtitle(row)}
        subtitleWraps
        leading={<LookedUpThumb id={row.product_id} name={row.product_name} />}
        trailingValue={isolationUnitsLabel(isolatedUnits(row))}
        trailingValueBadge="Isolated"
        trailingValueBadgeTone={ISOLATION_TONE}
        trailingTone={ISOLATION_TONE}
        selected={selected}
        onPress={() => onSelect(row.product_id)}
      />
      {onAct ? (
        <View style={styles.below}>
          <Toolbar onAct={(kind) => onAct(row, kind)} />
        </View>
      ) : null}
    </View>
  );
}

function TableRow({ row, selected, onSelect, onAct }: RowProps) {
  const report = useReportScreenStyles();
  const colors = useThemeColor();
  return (
    <View style={[report.tableRow, selected && report.tableRowActive]}>
      <Pressable role="button" hitSlop={10} onPress={() => onSelect(row.product_id)} style={styles.cells}>
        <View style={[styles.name, styles.pictured]}>
          <LookedUpThumb id={row.product_id} name={row.product_name} />
          <Text numberOfLines={2} style={[report.tableCellStrong, styles.cell]}>
            {row.product_name}
          </Text>
        </View>
        <Text numberOfLines={1} style={[report.tableCellMono, styles.cell]}>
          {isolationSkuLabel(row)}
        </Text>
        <Text style={[report.tableCellStrong, styles.figure, { color: colors.warningStrong }]}>
          {isolationUnitsLabel(isolatedUnits(row))}
        </Text>
        <Text style={[report.tableCell, styles.figure]}>{isolationPackagingLabel(row) ?? '—'}</Text>
        <View style={styles.cell}>
          <StatusBadge label="Isolated" tone={ISOLATION_TONE} />
        </View>
      </Pressable>
      {onAct ? (
        <View style={styles.actionsCell}>
          <Toolbar onAct={(kind) => onAct(row, kind)} />
        </View>
      ) : null}
    </View>
  );
}

function Toolbar({ onAct }: { onAct: (kind: IsolationActionKind) => void }) {
  return (
    <View role="toolbar" accessibilityLabel="Isolation Depot actions" style={styles.toolbar}>
      <Button size="sm" variant="outline" title={ISOLATION_WRITE_OFF_LABEL} onPress={() => onAct('write_off')} />
      <Button size="sm" variant="outline" title={ISOLATION_RELEASE_LABEL} onPress={() => onAct('release')} />
    </View>
  );
}

const styles = StyleSheet.create({
  surface: { flexShrink: 1 },
  cells: { flex: 1, flexDirection: 'row', alignItems: 'center', gap: 24 },
  name: { flex: 3 },
  pictured: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  cell: { flex: 1 },
  figure: { flex: 1, textAlign: 'right', fontVariant: ['tabular-nums'] },
  actionsCell: { width: 260, alignItems: 'flex-end' },
  below: { alignItems: 'flex-end', paddingHorizontal: 12, paddingTop: 4, paddingBottom: 12 },
  toolbar: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
});
