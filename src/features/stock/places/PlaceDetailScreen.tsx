import { router } from 'expo-router';
import { useState } from 'react';
import { usePermission } from '@/components/access/use-permission';
import { useCanViewCosts } from '@/components/catalog/use-product-permissions';
import { EmptyState } from '@/components/kit';
import type { LongTableColumn } from '@/components/kit/LongList';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import type { PageHeaderAction, ReportStatCard } from '@/components/report';
import { NeedsStockRight } from '@/components/stock/NeedsStockRight';
import { useRouteText } from '@/components/stock/use-route-text';
import { countPath, forProduct, MOVEMENTS_ROUTE, STOCK_ROUTE } from '@/lib/stock/inventory-paths';
import {
  baseUnitsLabel,
  findStockProducts,
  placeById,
  qtyAt,
  type StockloomPlace,
  type StockloomProduct,
  stockHeadline,
  stockStatus,
} from '@/lib/stock/workspace';
import { formatCount } from '@/lib/text/count';
import { countRefusal } from '@/services/stock/count';
import { useThemeColor } from '@/theme/theme-store';
import type { ListRowProps } from '../ListRow';
import { ProductQuantityList } from '../ProductQuantityList';
import { ProductThumb } from '../ProductThumb';
import { StockloomScreen, useStockloom } from '../workspace';

const KINDS = { floor: 'Shop floor', warehouse: 'Warehouse', agent_bag: 'Van Inventory' };

interface Held {
  product: StockloomProduct;
  qty: number;
}

const isLow = ({ product, qty }: Held) => stockStatus(qty, product.reorderFloor) !== 'ok';

const describe = (row: Held): ListRowProps => ({
  leading: <ProductThumb product={row.product} />,
  title: row.product.name,
  details: [row.product.sku],
  figure: stockHeadline(row.product, row.qty),
  note: isLow(row) ? 'Low' : undefined,
  noteTone: 'warningStrong',
});

const COLUMNS: LongTableColumn<Held>[] = [
  { label: 'SKU', width: 100, render: ({ product }) => product.sku },
  { label: 'In packs', width: 170, isFigure: true, render: ({ product, qty }) => stockHeadline(product, qty) },
  { label: 'On hand', width: 110, isFigure: true, render: ({ product, qty }) => baseUnitsLabel(product, qty) },
];

/** What lies at one place. */
export function PlaceDetailScreen() {
  return (
    <NeedsStockRight title="Stock">
      <FoundPlace />
    </NeedsStockRight>
  );
}

function FoundPlace() {
  const place = placeById(useStockloom().locations, useRouteText('placeId'));
  if (place) return <Place place={place} />;
  return (
    <StockloomScreen title="Stock">
      <EmptyState
        icon="location-outline"
        title="This outlet has no such place."
        actionLabel="Back to Stock"
        onAction={() => router.replace(STOCK_ROUTE)}
      />
    </StockloomScreen>
  );
}

function Place({ place }: { place: StockloomPlace }) {
  const { products, balances } = useStockloom();
  const { can } = usePermission();
  const [query, setQuery] = useState('');
  const held = products
    .map((product) => ({ product, qty: qtyAt(balances, product.id, place.id) }))
    .filter(({ qty }) => qty !== 0);
  const rows = findStockProducts(held, query, ({ product }) => product);
  const mayCount = (can('inventory', 'count') || can('inventory', 'adjust')) && !countRefusal(can, place);
  const count: PageHeaderAction = {
    key: 'count',
    label: 'Count',
    icon: 'clipboard-outline',
    onPress: () => router.push(countPath(place.id)),
  };
  return (
    <StockloomScreen
      title={place.name}
      subtitle={[KINDS[place.locationType], place.isSellable ? 'Sellable' : 'Not sellable', place.scopeTag]
        .filter(Boolean)
        .join(' · ')}
      actions={mayCount ? [count] : []}
      statCards={usePlaceFigures(held)}
      searchQuery={query}
      onSearchChange={setQuery}
      searchPlaceholder="Search product, SKU, or barcode"
      scrollable={false}
    >
      {rows.length === 0 ? (
        <EmptyState
          icon="cube-outline"
          title={held.length > 0 ? 'No product matches that search.' : `${place.name} holds no stock.`}
        />
      ) : (
        <ProductQuantityList
          rows={rows}
          keyOf={({ product }) => product.id}
          describe={describe}
          columns={COLUMNS}
          onRowPress={({ product }) => router.push(forProduct(MOVEMENTS_ROUTE, product.id))}
        />
      )}
    </StockloomScreen>
  );
}

function usePlaceFigures(held: readonly Held[]): ReportStatCard[] {
  const colors = useThemeColor();
  const { money } = useOutletMoney();
  const cards: ReportStatCard[] = [
    {
      key: 'products',
      label: 'Products',
      icon: 'cube-outline',
      iconColor: colors.primary,
      value: formatCount(held.length),
    },
    {
      key: 'low',
      label: 'Low',
      icon: 'alert-circle-outline',
      iconColor: colors.warning,
      value: formatCount(held.filter(isLow).length),
    },
  ];
  if (!useCanViewCosts()) return cards;
  const cents = held.reduce(
    (sum, { product, qty }) => sum + Math.round(Math.max(0, qty) * product.unitCostGhs * 100),
    0,
  );
  return [
    ...cards,
    { key: 'value', label: 'Value at cost', icon: 'cash-outline', iconColor: colors.success, value: money(cents) },
  ];
}
