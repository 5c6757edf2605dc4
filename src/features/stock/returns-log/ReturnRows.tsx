/*
 * Draws the returns log in two shapes, one row for each return or one for each product. Both pick
 * a wide table on desktop and a list of avatar rows elsewhere, fed with the same rows, key and
 * empty element. Outcome and written-off units are derived from the restocked count and the unit
 * count by shared helpers, so table and list cannot disagree on them. Pressing a row hands the
 * whole row object back to the caller, which decides what opens.
 */
import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { crmMoneyDisplay } from '@/components/crm/stat-items';
import { StatusBadge } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { LongList, LongTable, type LongTableColumn, RowText } from '@/components/kit/LongList';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { formatReportDateTime } from '@/lib/dates/report-date-time';
import { formatShortOrderReference } from '@/lib/orders/order-texts';
import {
  formatReasonTallies,
  isolationUnits,
  type ProductReturnSummary,
  type ReturnLogEntry,
  returnOutcome,
} from '@/lib/stock/returns-log';
import { countOf } from '@/lib/text/count';
import { useResponsive } from '@/theme/responsive';

/**
 * Generic over the row, so that both exported components take the same props. The caller filters
 * beforehand; rows are drawn as they come.
 */
interface RowsProps<Row> {
  rows: readonly Row[];
  onPress(row: Row): void;
  empty: ReactElement;
}

/**
 * Text that is missing or empty shows as a dash, so the cell does not look as if it failed to
 * load.
 */
const twoLines = (text: string) => <RowText numberOfLines={2}>{text || '—'}</RowText>;
const outcomeBadge = (restocked: number, units: number) => (
  <View>
    <StatusBadge {...returnOutcome(restocked, units)} />
  </View>
);

/**
 * onPress is split off because the two shapes want it differently: the table takes it as
 * onRowPress, while the list has it bound inside renderRow. The rest, rows and empty, passes
 * straight through.
 */
export function ReturnLogRows({ onPress, ...list }: RowsProps<ReturnLogEntry>) {
  const { isDesktop } = useResponsive();
  // The refund column needs money from this hook, which is why these columns are built inside the
  // component. PRODUCT_COLUMNS shows no amounts and can stand outside.
  const { money, currencyCode } = useOutletMoney();
  const keyOf = (entry: ReturnLogEntry) => entry.id;
  // biome-ignore format: a table
  const columns: LongTableColumn<ReturnLogEntry>[] = [
    { label: 'Customer', width: 150, render: (entry) => <RowText weight="semiBold">{entry.customerName?.trim() || 'Walk-in customer'}</RowText> },
    { label: 'Date', width: 156, render: (entry) => formatReportDateTime(entry.createdAt) },
    { label: 'Products', width: 190, render: (entry) => twoLines(entry.productsLabel) },
    { label: 'Refund', width: 104, isFigure: true, isKept: true, render: (entry) => <RowText weight="semiBold" tone="danger">{money(entry.refundAmountCents)}</RowText> },
    { label: 'Units', width: 60, isFigure: true, render: (entry) => entry.unitCount },
    { label: 'Restocked', width: 92, isFigure: true, render: (entry) => entry.restockedUnits },
    { label: 'Written off', width: 92, isFigure: true, render: (entry) => isolationUnits(entry.restockedUnits, entry.unitCount) },
    { label: 'Reason', width: 140, render: (entry) => <Reason entry={entry} /> },
    { label: 'Order', width: 88, render: (entry) => entry.originalTransactionId ? formatShortOrderReference(entry.originalTransactionId) : '—' },
    { label: 'Outcome', width: 130, render: (entry) => outcomeBadge(entry.restockedUnits, entry.unitCount) },
  ];
  if (isDesktop) return <LongTable {...list} keyOf={keyOf} columns={columns} onRowPress={onPress} />;

  // The narrow row folds the table's columns into a title, a subtitle and a trailing block.
  // Reason, order reference and the restocked and written-off counts are left out here; the
  // outcome badge stands in for the counts.
  const renderRow = (entry: ReturnLogEntry) => {
    // Gives the amount in two forms, one for the row itself and a full one handed along beside it.
    const refund = crmMoneyDisplay(entry.refundAmountCents, currencyCode);
    const outcome = returnOutcome(entry.restockedUnits, entry.unitCount);
    // Pending sync comes first so that a long product label cannot push it out of sight. An entry
    // that is synced gives false here and an empty label gives '', and the filter below drops
    // both, so no stray dots remain: a synced return of "Rice" reads as "Rice · " and its time.
    const facts = [entry.hasPendingSync && 'Pending sync', entry.productsLabel, formatReportDateTime(entry.createdAt)];
    return (
      <AvatarListRow
        compactHorizontal
        showChevron
        title={entry.customerName?.trim() || 'Walk-in customer return'}
        subtitle={facts.filter(Boolean).join(' · ')}
        avatarSeed={entry.id}
        avatarIcon={entry.customerName?.trim() ? undefined : 'person-outline'}
        trailingValue={refund.value}
        trailingFull={refund.fullValue}
        trailingValueBadge={outcome.label}
        trailingValueBadgeTone={outcome.tone}
        trailingMeta={countOf(entry.unitCount, 'unit')}
        onPress={() => onPress(entry)}
      />
    );
  };
  return <LongList {...list} keyOf={keyOf} renderRow={renderRow} />;
}

/**
 * The table has no column for the sync state, so the badge sits under the reason. On a narrow
 * screen the same fact opens the subtitle.
 */
const Reason = ({ entry }: { entry: ReturnLogEntry }) => (
  <View style={styles.reason}>
    {twoLines(entry.reason)}
    {entry.hasPendingSync ? <StatusBadge tone="warning" label="Pending sync" /> : null}
  </View>
);

// biome-ignore format: a table
const PRODUCT_COLUMNS: LongTableColumn<ProductReturnSummary>[] = [
  { label: 'Product', width: 180, render: (product) => <RowText weight="semiBold" numberOfLines={2}>{product.productName}</RowText> },
  { label: 'SKU', width: 96, render: (product) => product.sku?.trim() || '—' },
  { label: 'Returns', width: 80, isFigure: true, render: (product) => <RowText weight="semiBold">{product.returnCount}</RowText> },
  { label: 'Units', width: 70, isFigure: true, render: (product) => product.units },
  { label: 'Restocked', width: 92, isFigure: true, render: (product) => product.restockedUnits },
  { label: 'Written off', width: 92, isFigure: true, render: (product) => isolationUnits(product.restockedUnits, product.units) },
  { label: 'Reasons', width: 150, render: (product) => twoLines(formatReasonTallies(product.reasons)) },
  { label: 'Outcome', width: 130, render: (product) => outcomeBadge(product.restockedUnits, product.units) },
];

/**
 * Works like ReturnLogRows, but on sums over a product's returns. Its narrow row is stacked and
 * spells out the units, as a product may have been partly restocked and partly written off over
 * several returns.
 */
export function ReturnedProductRows({ onPress, ...list }: RowsProps<ProductReturnSummary>) {
  const { isDesktop } = useResponsive();
  // The SKU would not do as a key, since it can be missing, as the dash in its column shows.
  const keyOf = (product: ProductReturnSummary) => product.productKey;
  if (isDesktop) return <LongTable {...list} keyOf={keyOf} columns={PRODUCT_COLUMNS} onRowPress={onPress} />;

  const renderRow = (product: ProductReturnSummary) => {
    // Both helpers below take the restocked count first and the units second. Both are plain
    // counts, so swapping them would still compile and give wrong figures.
    const { units, restockedUnits } = product;
    const outcome = returnOutcome(restockedUnits, units);
    return (
      <AvatarListRow
        compactHorizontal
        stacked
        title={product.productName}
        subtitle={formatReasonTallies(product.reasons)}
        avatarSeed={product.productKey}
        trailingValue={countOf(product.returnCount, 'return')}
        trailingValueBadge={outcome.label}
        trailingValueBadgeTone={outcome.tone}
        trailingMeta={`${units} units · ${restockedUnits} restocked · ${isolationUnits(restockedUnits, units)} written off`}
        onPress={() => onPress(product)}
      />
    );
  };
  return <LongList {...list} keyOf={keyOf} renderRow={renderRow} />;
}

const styles = StyleSheet.create({ reason: { flex: 1, gap: 2 } });
