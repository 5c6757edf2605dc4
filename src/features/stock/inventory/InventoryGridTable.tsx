/*
 * Draws the inventory rows as a table on a desktop window and as a list of compact rows otherwise.
 * Both take the same rows, paging callback and empty state, which are passed through untouched.
 * The table gets its cells from one renderer per column key, while the list has a fixed layout and
 * ignores the chosen columns. When checkedIds is a set, rows carry ticks and the row action is
 * gone; null means that nothing is being chosen.
 */
import type { ReactElement, ReactNode } from 'react';
import { View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { ProductListThumb } from '@/components/catalog/ProductListThumb';
import { Button, StatusBadge } from '@/components/kit';
import { LongList, LongTable, type LongTableColumn, RowText } from '@/components/kit/LongList';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { HeadInList } from '@/components/report';
import type { InventoryColumnKey, InventoryGridColumn } from '@/lib/stock/grid/columns';
import { formatStockStatusLabel } from '@/lib/stock/grid/row';
import { useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { ListRow } from '../ListRow';
import type { LabelledRow } from './use-grid-rows';

interface InventoryGridTableProps {
  rows: readonly LabelledRow[];
  rowsKey?: string;
  columns: readonly InventoryGridColumn[];
  /** While products are being chosen for price labels. */
  checkedIds: ReadonlySet<string> | null;
  onRowPress(row: LabelledRow): void;
  /**
   * The button at the end of a table row. Null leaves the button column out, and the phone list
   * does not show it at all.
   */
  action: { label: string; onPress(row: LabelledRow): void } | null;
  empty: ReactElement;
  onEndReached(): void;
}

/**
 * Typed as const so that the tones stay literal values that the badge accepts. Each stock status
 * needs an entry, as the status cell looks its tone up without a fallback.
 */
const STATUS_TONES = { in_stock: 'success', low_stock: 'warning', out_of_stock: 'danger' } as const;
const NONE = '—';

/**
 * The Record type demands a renderer for every column key, so a new key doesn't compile until it
 * has one here. Money cells receive the formatter as an argument because these are plain functions
 * and can't call a hook.
 */
const CELLS: Record<InventoryColumnKey, (row: LabelledRow, money: (cents: number) => string) => ReactNode> = {
  name: (row) => (
    <>
      <Thumb row={row} />
      <RowText weight="medium" numberOfLines={2}>
        {row.name}
      </RowText>
    </>
  ),
  // With || an empty SKU gets the dash as well as a missing one; the shelf and the barcode work
  // the same way.
  sku: (row) => row.sku || NONE,
  status: ({ stockStatus }) => (
    <View>
      <StatusBadge label={formatStockStatusLabel(stockStatus)} tone={STATUS_TONES[stockStatus]} />
    </View>
  ),
  onHand: (row) => <RowText weight="semiBold">{row.onHandLabel}</RowText>,
  price: (row, money) => money(row.priceCents),
  stockValue: (row, money) => money(row.stockValueCents),
  shelf: (row) => row.shelfLabelName || NONE,
  barcode: (row) => row.barcode || NONE,
  // Compared with null and not by truthiness, so a cost of 0 is shown as an amount and only an
  // unknown cost gets the dash.
  cost: (row, money) => (row.costCents === null ? NONE : money(row.costCents)),
  threshold: (row) => row.thresholdLabel,
  active: (row) => (row.isActive ? 'Yes' : 'No'),
  pendingSync: (row) => (row.hasPendingSync ? 'Pending' : NONE),
};

/** A table on a wide window, a list on a narrow one. */
export function InventoryGridTable({ columns, checkedIds, onRowPress, action, ...list }: InventoryGridTableProps) {
  const { isDesktop } = useResponsive();
  const { money } = useOutletMoney();
  const keyOf = (row: LabelledRow) => row.id;
  // While products are being chosen a press on the row ticks it, so a button that leads elsewhere
  // is left out.
  const button =
    action && !checkedIds
      ? (row: LabelledRow) => (
          <Button
            size="sm"
            variant="ghost"
            title={action.label}
            accessibilityLabel={`${action.label} ${row.name}`}
            onPress={() => action.onPress(row)}
          />
        )
      : null;
  if (!isDesktop) {
    // With checkedIds null, the optional call gives undefined and not false. PhoneRow relies on
    // that difference to know whether products are being chosen.
    const renderRow = (row: LabelledRow) => (
      <PhoneRow row={row} isChecked={checkedIds?.has(row.id)} onPress={onRowPress} />
    );
    return <LongList {...list} header={<HeadInList />} keyOf={keyOf} renderRow={renderRow} />;
  }

  // Keeps the order of the columns it is given. On hand and price are marked as kept, and money
  // and short packaging columns as figures.
  const drawn = columns.map(
    ({ key, label, width, display }): LongTableColumn<LabelledRow> => ({
      label,
      width,
      isKept: key === 'onHand' || key === 'price',
      isFigure: display === 'money' || display === 'packaging-short',
      render: (row) => CELLS[key](row, money),
    }),
  );
  // The ticks go in front of the chosen columns. Changing the array in place is fine here, because
  // map has just made it and the columns prop is not touched.
  if (checkedIds) drawn.unshift({ label: '', width: 40, render: (row) => <Tick isChecked={checkedIds.has(row.id)} /> });
  return (
    <LongTable
      {...list}
      header={<HeadInList />}
      keyOf={keyOf}
      columns={drawn}
      onRowPress={onRowPress}
      isChecked={checkedIds ? (row) => checkedIds.has(row.id) : undefined}
      action={button ? { width: 104, render: button } : undefined}
    />
  );
}

/**
 * The list's version of a row. A SKU of nothing but spaces reads "No SKU", and a blank shelf is
 * dropped along with its separator. The note appears only when the product is not in stock: strong
 * warning for low stock, danger for none.
 */
function PhoneRow({
  row,
  isChecked,
  onPress,
}: {
  row: LabelledRow;
  isChecked?: boolean;
  onPress(row: LabelledRow): void;
}) {
  const colors = useThemeColor();
  // False is an unticked row and undefined a row outside choosing, so a truthiness test would hide
  // the empty tick boxes and bring back the chevron.
  const isChoosing = isChecked !== undefined;
  return (
    <ListRow
      leading={
        <>
          {isChoosing ? <Tick isChecked={isChecked} /> : null}
          <Thumb row={row} />
        </>
      }
      title={row.name}
      details={[[row.sku?.trim() || 'No SKU', row.shelfLabelName?.trim()].filter(Boolean).join(' · ')]}
      figure={row.onHandLabel}
      note={row.stockStatus === 'in_stock' ? undefined : formatStockStatusLabel(row.stockStatus)}
      noteTone={row.stockStatus === 'low_stock' ? 'warningStrong' : 'danger'}
      trailing={isChoosing ? null : <Icon name="chevron-forward" size={16} color={colors.neutralSubtle} />}
      checked={isChecked}
      onPress={() => onPress(row)}
    />
  );
}

function Tick({ isChecked }: { isChecked: boolean }) {
  const { primary, neutralSubtle } = useThemeColor();
  return (
    <Icon name={isChecked ? 'checkbox' : 'square-outline'} size={20} color={isChecked ? primary : neutralSubtle} />
  );
}

const Thumb = ({ row }: { row: LabelledRow }) => (
  <ProductListThumb
    name={row.name}
    seed={row.id}
    borderRadius={18}
    initialsFontSize={13}
    imageUrl={row.imageUrl}
    thumbnailUrl={row.imageThumbnailUrl}
    localPath={row.imagePath}
  />
);
