import { router } from 'expo-router';
import { useState } from 'react';
import { usePermission } from '@/components/access/use-permission';
import { Loaded, useLocalData } from '@/components/data';
import { EmptyState } from '@/components/kit';
import type { LongTableColumn } from '@/components/kit/LongList';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { ReportScreenLayout, type ReportStatCard } from '@/components/report';
import { NeedsStockRight } from '@/components/stock/NeedsStockRight';
import { useWarehouseAvailability } from '@/components/stock/use-warehouse-availability';
import { canChangeProducts } from '@/lib/catalog/product-permissions';
import {
  formatReorderQty,
  formatReportOnHandQty,
  STOCK_ON_HAND_SEARCH_PLACEHOLDER,
  type StockRow,
  stockOnHandRowMatchesQuery,
} from '@/lib/reports/stock';
import { forProduct, INVENTORY_ROUTE, inventoryGridAdjustPath, MOVEMENTS_ROUTE } from '@/lib/stock/inventory-paths';
import { listStockOnHand, STOCK_REPORT_TABLES } from '@/services/reports/stock';
import { useAuthStore } from '@/stores/auth-store';
import { useThemeColor } from '@/theme/theme-store';
import type { ListRowProps } from '../ListRow';
import { ProductQuantityList } from '../ProductQuantityList';
import { LookedUpThumb } from '../ProductThumb';

const TITLE = 'Low stock';
const STATUSES = {
  out_of_stock: { badge: 'OUT OF STOCK', tone: 'danger', label: 'Out of stock', icon: 'close-circle-outline' },
  low_stock: { badge: 'LOW STOCK', tone: 'warning', label: 'Running low', icon: 'alert-circle-outline' },
} as const;

type Status = keyof typeof STATUSES;

const statusOf = (row: StockRow): Status => (row.onHand <= 0 ? 'out_of_stock' : 'low_stock');

/** What runs out on the Floor, the emptiest shelf first. */
export function InventoryLowStockScreen() {
  return (
    <NeedsStockRight title={TITLE}>
      <FloorAlerts />
    </NeedsStockRight>
  );
}

function FloorAlerts() {
  const colors = useThemeColor();
  const storeId = useAuthStore((auth) => auth.selectedStore?.id ?? '');
  const [query, setQuery] = useState('');
  const [only, setOnly] = useState<Status | null>(null);
  const low = useLocalData(`floor-alerts:${storeId}`, STOCK_REPORT_TABLES, () =>
    listStockOnHand(storeId, { lowOnly: true }),
  );
  const card = (status: Status): ReportStatCard => ({
    ...STATUSES[status],
    key: status,
    iconColor: colors[STATUSES[status].tone],
    value: String(low.data?.filter((row) => statusOf(row) === status).length ?? '—'),
    selected: only === status,
    onPress: () => setOnly(only === status ? null : status),
  });
  const isShown = (row: StockRow) => (!only || statusOf(row) === only) && stockOnHandRowMatchesQuery(row, query);
  return (
    <ReportScreenLayout
      title={TITLE}
      subtitle="On the Floor, at or below the reorder level"
      onBack={useSafeBackHandler(INVENTORY_ROUTE)}
      searchQuery={query}
      onSearchChange={setQuery}
      searchPlaceholder={STOCK_ON_HAND_SEARCH_PLACEHOLDER}
      statCards={[card('out_of_stock'), card('low_stock')]}
      scrollable={false}
    >
      <Loaded from={low} what="the low stock">
        {(rows) =>
          rows.length === 0 ? (
            <EmptyState icon="checkmark-circle-outline" title="Nothing is running low." />
          ) : (
            <AlertRows rows={rows.filter(isShown)} />
          )
        }
      </Loaded>
    </ReportScreenLayout>
  );
}

const describe = (row: StockRow): ListRowProps => ({
  leading: <LookedUpThumb id={row.productId} name={row.name} />,
  title: row.name,
  details: [`Reorder at ${formatReorderQty(row)}`],
  figure: `${formatReportOnHandQty(row)} left`,
  note: STATUSES[statusOf(row)].badge,
  noteTone: statusOf(row) === 'low_stock' ? 'warningStrong' : 'danger',
});

const COLUMNS: LongTableColumn<StockRow>[] = [
  { label: 'SKU', width: 100, render: (row) => row.sku },
  { label: 'Category', width: 120, render: (row) => row.category },
  { label: 'On hand', width: 80, isFigure: true, render: formatReportOnHandQty },
  { label: 'Reorder at', width: 90, isFigure: true, render: formatReorderQty },
];

function AlertRows({ rows }: { rows: readonly StockRow[] }) {
  const { can } = usePermission();
  const { hasWarehouseNodes, isLoading } = useWarehouseAvailability();
  const rights = {
    canTransfer: can('inventory', 'transfer') || can('warehouse', 'transfer_out'),
    canAdjustStock: can('inventory', 'adjust') || canChangeProducts(can),
    hasWarehouse: hasWarehouseNodes || isLoading,
  };
  if (rows.length === 0) return <EmptyState icon="search" title="No product matches." />;
  const replenish = ({ productId }: StockRow) =>
    router.push(inventoryGridAdjustPath(productId, rights) ?? forProduct(MOVEMENTS_ROUTE, productId));
  return (
    <ProductQuantityList
      rows={rows}
      keyOf={(row) => row.productId}
      describe={describe}
      columns={COLUMNS}
      onRowPress={replenish}
    />
  );
}
