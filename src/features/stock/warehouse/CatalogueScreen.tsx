/*
 * Shows the products of one warehouse as a searchable list of cards and changes no stock itself.
 * WarehouseFrame hands over the warehouse and its picker, and the list component keeps the typed
 * text in state. A deferred copy of that text goes with the warehouse id to useWarehouseProducts,
 * whose rows are then drawn one card each, with loadMore called at the end of the list. Somebody
 * who may view costs also gets the cost and a button that leads to the product's units page.
 */
import { router } from 'expo-router';
import { useDeferredValue, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { ProductListThumb } from '@/components/catalog/ProductListThumb';
import { useCanViewCosts } from '@/components/catalog/use-product-permissions';
import { Loaded } from '@/components/data';
import { Button, EmptyState, KIT_WIDE_BREAKPOINT, StatusBadge } from '@/components/kit';
import { LongList, RowText } from '@/components/kit/LongList';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { formatProductExpiry, normalizeExpiryKind } from '@/lib/catalog/expiry';
import type { WarehouseStockRow } from '@/services/stock/warehouse-stock';
import { useMinWidth } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { useStockloomStyles } from '../workspace/styles';
import { useWarehouseProducts } from './use-warehouse-products';
import { type InWarehouse, WarehouseFrame, WarehouseScreen } from './WarehouseFrame';

const TITLE = 'Warehouse catalogue';

/**
 * The key is the warehouse id, so picking another warehouse mounts a fresh list and the search
 * text starts empty again.
 */
export function CatalogueScreen() {
  return <WarehouseFrame title={TITLE}>{(at) => <Catalogue key={at.warehouse.id} {...at} />}</WarehouseFrame>;
}

function Catalogue({ warehouse, picker }: InWarehouse) {
  const [search, setSearch] = useState('');
  // The search field shows the typed text at once, while the deferred copy may lag behind during
  // heavy rendering, so typing stays responsive.
  const { reading, rows, searched, loadMore } = useWarehouseProducts(warehouse.id, useDeferredValue(search));
  // Undefined rows and an empty array take different paths: without rows, Loaded speaks for the
  // reading and its child draws nothing; an empty array is truthy, reaches LongList and shows the
  // empty state.
  return (
    <WarehouseScreen
      title={TITLE}
      subtitle={`What lies in ${warehouse.name}`}
      searchQuery={search}
      onSearchChange={setSearch}
      searchPlaceholder="Search product, SKU, or barcode"
      searchAccessory={picker}
      scrollable={false}
    >
      {rows ? (
        <LongList
          rows={rows}
          rowsKey={searched}
          keyOf={({ id }) => id}
          onEndReached={loadMore}
          renderRow={(product) => <ProductCard product={product} />}
          empty={
            <EmptyState
              icon="cube-outline"
              title={search.trim() ? 'No product matches that search.' : `${warehouse.name} holds no product yet.`}
            />
          }
        />
      ) : (
        <Loaded from={reading} what="the products">
          {() => null}
        </Loaded>
      )}
    </WarehouseScreen>
  );
}

/**
 * The cost and the Units button hang on the same permission, so a card without it is purely
 * informative. A missing cost is shown as a zero amount, not left blank.
 */
function ProductCard({ product }: { product: WarehouseStockRow }) {
  const colors = useThemeColor();
  const shared = useStockloomStyles();
  const { money } = useOutletMoney();
  const canViewCosts = useCanViewCosts();
  // On narrow screens the button is a bare icon, so its accessibility label has to carry the
  // product's name.
  const isWide = useMinWidth(KIT_WIDE_BREAKPOINT);
  // Empty entries are filtered out before joining, so no stray dots remain: no SKU, no category
  // and the unit "kg" give "Uncategorized · kg".
  const facts = [product.sku, product.category || 'Uncategorized', product.unit];
  return (
    <View style={styles.card}>
      <ProductListThumb
        name={product.name}
        seed={product.id}
        size={48}
        borderRadius={10}
        imageUrl={product.image_url}
        thumbnailUrl={product.image_thumbnail_url}
        localPath={product.image_path}
      />
      <View style={[shared.fill, styles.texts]}>
        <View style={styles.line}>
          <RowText weight="semiBold" numberOfLines={2} style={shared.fill}>
            {product.name}
          </RowText>
          {canViewCosts ? <RowText weight="semiBold">{money(product.cost_cents ?? 0)}</RowText> : null}
        </View>
        <RowText tone="neutral" numberOfLines={2}>
          {facts.filter(Boolean).join(' · ')}
        </RowText>
        {product.expires_on ? (
          <StatusBadge
            tone="danger"
            icon="calendar-outline"
            label={formatProductExpiry(product.expires_on, normalizeExpiryKind(product.expiry_kind))}
          />
        ) : null}
      </View>
      {canViewCosts ? (
        <Button
          size={isWide ? 'sm' : undefined}
          variant={isWide ? 'outline' : 'ghost'}
          title={isWide ? 'Units' : undefined}
          accessibilityLabel={`Units of ${product.name}`}
          icon={<Icon name="scale-outline" size={isWide ? 16 : 22} color={colors.primary} />}
          onPress={() => router.push({ pathname: '/product/[id]/units', params: { id: product.id } })}
        />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  card: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: 12, paddingVertical: 12 },
  texts: { gap: 4 },
  line: { flexDirection: 'row', alignItems: 'flex-start', gap: 8 },
});
