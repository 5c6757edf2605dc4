/*
 * Shows one product in full: its identifiers, catalog price, stock and a row for each outlet
 * listing. Everything comes in through props and nothing is fetched or kept here. Listings carry
 * only an outlet's id, so names and currencies are looked up in stores. The buttons hand control
 * back to the parent, which leaves out the callbacks for actions the person may not take.
 */
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { CrmListDivider, CrmListSurface } from '@/components/crm';
import { Button } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { Hint } from '@/components/kit/Words';
import { DetailCard } from '@/components/split';
import { catalogLabelOf, merchantPriceText, merchantStockText, priceOrDash } from '@/lib/catalog/merchant-products';
import type { CatalogProduct, MerchantCatalogPage } from '@/services/catalog/business-api-service';
import { useThemeColor } from '@/theme/theme-store';

interface ProductDetailPaneProps {
  product: CatalogProduct;
  stores: MerchantCatalogPage['stores'];
  catalogNames: ReadonlyMap<string, string>;
  onOpen(): void;
  /** Left out for whoever may not. */
  onEditListings?: () => void;
  /**
   * Without it the delete button is not drawn at all, instead of being shown disabled. The pane
   * only reports the press; confirming is up to the parent.
   */
  onDelete?: () => void;
}

/** What the organisation asks for a product, and what each outlet makes of it. */
export function ProductDetailPane({ product, stores, catalogNames, ...actions }: ProductDetailPaneProps) {
  const colors = useThemeColor();
  const { name, sku, barcode, catalog_id, listings } = product;
  // Missing parts are dropped before joining, so no stray separator appears. A sku of A1, no
  // barcode and a catalog label of Drinks give "A1 · Drinks".
  const facts = [sku, barcode, catalogLabelOf(catalog_id, catalogNames)].filter(Boolean).join(' · ');
  return (
    <DetailCard>
      <View style={styles.column}>
        <View>
          <SectionHeading inCard>{name}</SectionHeading>
          <Hint selectable>{facts}</Hint>
        </View>
        <View>
          <Hint>Catalog price</Hint>
          <AppText variant="xl" weight="bold" style={[styles.figure, { color: colors.neutralStrong }]}>
            {merchantPriceText(product)}
          </AppText>
          <Hint>{`${merchantStockText(product)} in stock at your outlets, warehouses and vans included`}</Hint>
        </View>
        <View style={styles.buttons}>
          <Button title="Open product" variant="outline" onPress={actions.onOpen} />
          {actions.onEditListings ? (
            <Button title="Catalog listings" variant="outline" onPress={actions.onEditListings} />
          ) : null}
        </View>
        <View style={styles.section}>
          <SectionHeading level={3}>Outlets</SectionHeading>
          {listings.length === 0 ? (
            <Hint>No outlet sells from this catalog yet.</Hint>
          ) : (
            <CrmListSurface>
              {listings.map(({ store_id, is_active, price_cents, effective_price_cents, catalog_price }, at) => {
                // May find nothing. The row then stays, under the plain title Outlet, and the
                // price is formatted without a currency code.
                const outlet = stores.find(({ id }) => id === store_id);
                // Only null means the outlet follows the catalog. A price of 0 is still its own
                // price, which a plain truth test would get wrong. The amount shown is the
                // effective price in both cases.
                const whose = price_cents === null ? 'Catalog price' : 'Its own price';
                // The outlet's id serves as the key, so a product may have only one listing per
                // outlet. The divider goes above each row but the first, which leaves none at the
                // end.
                return (
                  <View key={store_id}>
                    {at > 0 ? <CrmListDivider /> : null}
                    <AvatarListRow
                      variant="inset"
                      title={outlet?.name ?? 'Outlet'}
                      subtitle={catalog_price?.label ? `${whose} per ${catalog_price.label}` : whose}
                      trailingValue={priceOrDash(effective_price_cents, outlet?.currency_code)}
                      trailingBadge={is_active ? 'Selling' : 'Not sold'}
                      badgeTone={is_active ? 'success' : 'neutral'}
                    />
                  </View>
                );
              })}
            </CrmListSurface>
          )}
        </View>
        {actions.onDelete ? (
          <Button variant="ghost" accessibilityLabel={`Delete ${name}`} onPress={actions.onDelete}>
            <AppText weight="semiBold" style={{ color: colors.danger }}>
              Delete product…
            </AppText>
          </Button>
        ) : null}
      </View>
    </DetailCard>
  );
}

/**
 * Equal-width digits keep the large price from shifting sideways when its value changes.
 */
const styles = StyleSheet.create({
  column: { gap: 16 },
  section: { gap: 8 },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  figure: { fontVariant: ['tabular-nums'] },
});
