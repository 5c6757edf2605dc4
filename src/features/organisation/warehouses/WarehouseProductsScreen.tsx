/*
 * Lists the products a warehouse may hold, with their prices and the stock that lies there. It
 * reads in two steps: first the warehouse with its catalogs and stock, then one page of products
 * from those catalogs. The first step decides whether there is a warehouse to show at all, and its
 * result is handed down to the table. Search text, page and page size form the key of the second
 * read, so changing one of them asks for other lines while the stock stays as it was read.
 */
import { router, useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Loaded, useServerData } from '@/components/data';
import { useSettled } from '@/components/data/use-settled';
import { Banner, Button, EmptyState } from '@/components/kit';
import { LongTable, type LongTableColumn, RowText } from '@/components/kit/LongList';
import { Hint, Label } from '@/components/kit/Words';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useActiveMerchantId } from '@/components/organisation/use-active-merchant';
import { ReportScreenLayout } from '@/components/report';
import { routeText } from '@/lib/catalog/product-context';
import { productBackHref } from '@/lib/catalog/product-routes';
import { formatCurrency } from '@/lib/money';
import { formatCatalogProductCount } from '@/lib/organisation/product-counts';
import {
  loadWarehouseProducts,
  loadWarehouseStock,
  type WarehouseProductLine,
  type WarehouseStock,
} from '@/services/organisation/warehouse-products';
import { ProductPager, useLastData, useProductPages } from '../product-pages';

const WAREHOUSES = '/merchant/warehouses';

/** Every product that the warehouse may hold, with what lies there. */
export function WarehouseProductsScreen() {
  const onBack = useSafeBackHandler(WAREHOUSES);
  const { merchantId, loading } = useActiveMerchantId();
  const warehouseId = routeText(useLocalSearchParams().warehouseId);
  // Without a merchant the key is falsy as well, so no read is tied to a half-filled key. The
  // empty string in the loader only satisfies its parameter type.
  const reading = useServerData(merchantId && `warehouse-stock:${merchantId}:${warehouseId}`, () =>
    loadWarehouseStock(merchantId ?? '', warehouseId),
  );
  // An answer may come without a warehouse. That case falls through to the empty state below,
  // which also serves while the read is pending or has failed.
  if (merchantId && reading.data?.warehouse) {
    // The key gives another warehouse a fresh table, so the search text and the page of the last
    // one aren't carried over.
    return <Products key={warehouseId} merchantId={merchantId} stock={reading.data} onReload={reading.retry} />;
  }
  return (
    <ReportScreenLayout title="Warehouse products" onBack={onBack} loading={loading}>
      <Loaded from={reading} what="the warehouse">
        {() => (
          <EmptyState
            icon="archive-outline"
            title="This warehouse isn’t in your organisation any more."
            actionLabel="See all warehouses"
            onAction={() => router.replace(WAREHOUSES)}
          />
        )}
      </Loaded>
    </ReportScreenLayout>
  );
}

interface ProductsProps {
  merchantId: string;
  stock: WarehouseStock;
  /**
   * Reads the warehouse and its stock again, not the page of products.
   */
  onReload(): void;
}

function Products({ merchantId, stock: { warehouse, catalogs, onHand }, onReload }: ProductsProps) {
  const onBack = useSafeBackHandler(WAREHOUSES);
  const [typed, setTyped] = useState('');
  // The read uses the settled text and the field uses the typed one, so the field follows the keys
  // without a request for every letter.
  const search = useSettled(typed);
  const pages = useProductPages();
  const { page, size } = pages;
  // Everything that picks the lines is in the key. Merchant m1, warehouse w1, size 25, page 2 and
  // the search "rice" give "warehouse-products:m1:w1:25:2:rice".
  const reading = useServerData(
    `warehouse-products:${[merchantId, warehouse?.id, size, page, search].join(':')}`,
    async () => loadWarehouseProducts(merchantId, catalogs, { search, page, size }),
  );
  // Holds lines even while the current key has no data yet, so the table needn't vanish between
  // two pages. If the new read fails with no data of its own, the error takes the place of these
  // lines.
  const shown = useLastData(reading.data);
  // Passes the total of the current read and not that of the lines kept on screen, which may
  // belong to another search. It is undefined until that read has answered.
  pages.keepWithin(reading.data?.total);

  // The catalog column appears only with two or more catalogs, since with one it would repeat the
  // same name in every row.
  const columns: LongTableColumn<WarehouseProductLine>[] = [
    {
      label: 'Product',
      width: 220,
      isKept: true,
      render: ({ name, sku }) => (
        <View style={styles.words}>
          <Label numberOfLines={2}>{name}</Label>
          {sku ? <Hint numberOfLines={1}>{sku}</Hint> : null}
        </View>
      ),
    },
    ...(catalogs.length > 1
      ? [{ label: 'Catalog', width: 160, render: ({ catalog }: WarehouseProductLine) => catalog.name }]
      : []),
    {
      label: 'Price',
      width: 110,
      isFigure: true,
      // Only null shows a dash. A price of 0 is a real price and is formatted, in the currency of
      // the line's own catalog.
      render: ({ priceCents, catalog }) =>
        priceCents === null ? '—' : formatCurrency(priceCents, catalog.currencyCode),
    },
    {
      label: 'In stock',
      width: 90,
      isFigure: true,
      isKept: true,
      // Tells unknown from none: without a stock map every row shows a dash, while a product that
      // is missing from an existing map shows 0.
      render: ({ id }) => <RowText weight="semiBold">{onHand ? (onHand.get(id) ?? '0') : '—'}</RowText>,
    },
  ];

  return (
    <ReportScreenLayout
      title={warehouse?.name}
      subtitle={
        catalogs.length === 0
          ? 'No outlet with a catalog is served from here'
          : [catalogs.map(({ name }) => name).join(', '), shown && formatCatalogProductCount(shown.total)]
              .filter(Boolean)
              .join(' · ')
      }
      onBack={onBack}
      searchQuery={typed}
      onSearchChange={(text) => {
        setTyped(text);
        // Goes back to the first page at once, without waiting for the text to settle. Someone on
        // page 3 could otherwise ask for a page 3 that the narrower result doesn't have.
        pages.setPage(1);
      }}
      searchPlaceholder="Search products"
      banner={
        onHand ? undefined : (
          <Banner tone="warning" title="What lies here couldn’t be read. The products are shown without it.">
            <Button size="sm" variant="outline" title="Try again" onPress={onReload} />
          </Banner>
        )
      }
      scrollable={false}
    >
      {shown && !(reading.error && !reading.data) ? (
        <LongTable
          rows={shown.lines}
          keyOf={({ id, catalog }) => `${catalog.id}:${id}`}
          columns={columns}
          onRowPress={({ id, catalog }) =>
            router.push(productBackHref(id, { kind: 'catalog', merchantId, catalogId: catalog.id }))
          }
          empty={<EmptyState icon="cube-outline" title={search ? 'No product matches' : 'No products yet'} />}
          footer={<ProductPager pages={pages} total={shown.total} />}
        />
      ) : (
        <Loaded from={reading} what="the products">
          {() => null}
        </Loaded>
      )}
    </ReportScreenLayout>
  );
}

const styles = StyleSheet.create({
  words: { flex: 1, minWidth: 0, gap: 2 },
});
