/*
 * Lets a merchant search and filter sample products, compare the offers for one, and place the
 * cart as prototype orders. Search, category, layout and the open sheets are local state, while
 * the cart lives in the sourcing hook and is shared with the offer rows and the cart sheet.
 * Choosing a product opens its comparison, where offers are added; the cart button then leads to
 * the order and on to the purchases page.
 */
import { useRouter } from 'expo-router';
import { useState } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { EmptyState, FilterBar, FilterChip, Sheet } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { ReportScreenLayout } from '@/components/report';
import { textSearch } from '@/lib/values/fold';
import { useResponsive } from '@/theme/responsive';
import { CartSheet } from './CartSheet';
import { CompareRow } from './OfferRow';
import { WhenOnline } from './online';
import { ProductGridCard, ProductRow } from './ProductRow';
import { useSourcingMock } from './SourcingMockProvider';
import { isNear, offersForProduct, type SourcingProduct, sampleCategories, sampleProducts, sellerById } from './sample';
import { showDeskToast } from './toast';

const PURCHASES = '/merchant/sourcing/purchases';

/**
 * A product must pass both filters. A null category lets everything through, and the search looks
 * at name, brand and barcode together. The line breaks keep the end of one field from running into
 * the start of the next.
 */
function findProducts(search: string, category: string | null): SourcingProduct[] {
  const isFound = textSearch(search);
  return sampleProducts()
    .filter((product) => !category || product.category === category)
    .filter(({ name, brand, barcode }) => isFound(`${name}\n${brand}\n${barcode}`));
}

/** What wholesale sellers offer. A prototype: its sellers and prices are made up. */
export function SourcingBrowseScreen() {
  const router = useRouter();
  const onBack = useSafeBackHandler();
  const { lineCount, placeOrder } = useSourcingMock();
  const [search, setSearch] = useState('');
  const [category, setCategory] = useState<string | null>(null);
  // Not part of the product search. It is passed down to the rows, cards and comparison, which
  // filter their offers by it, so turning it on does not shorten the list.
  const [nearMeOnly, setNearMeOnly] = useState(false);
  const [asRows, setAsRows] = useState(false);
  // Holds the product being compared and at the same time says that the sheet is open; null closes
  // it.
  const [compared, setCompared] = useState<SourcingProduct | null>(null);
  const [isCartOpen, setIsCartOpen] = useState(false);
  const { columns: roomFor, isMobile } = useResponsive();
  // Compact rows and phones use one column, otherwise as many as there is room for. With room for
  // 3, switching to compact goes from 3 to 1.
  const columns = asRows || isMobile ? 1 : roomFor;

  // A refused order shows its reason and returns early, so the cart stays open for changes. On
  // success the cart closes before the purchases page is pushed, so it is not still open when the
  // merchant steps back.
  const handlePlace = () => {
    const placed = placeOrder();
    if (!placed.ok) return showDeskToast(placed.reason);
    setIsCartOpen(false);
    showDeskToast(`${placed.orderIds.length} prototype order(s) created · no warehouse stock was changed`);
    router.push(PURCHASES);
  };

  // The layout's own scrolling is off because the list scrolls itself. The list's key changes with
  // columns and layout, for example from "3:false" to "1:true", since a `FlatList` cannot change
  // `numColumns` while mounted. The remount also resets the scroll position and the units chosen
  // on the cards. Pressing the selected category again clears it.
  return (
    <ReportScreenLayout
      title="Sourcing"
      subtitle="Prototype: nothing is ordered or paid"
      onBack={onBack}
      actions={[
        { key: 'purchases', label: 'Purchases', icon: 'receipt-outline', onPress: () => router.push(PURCHASES) },
        {
          key: 'cart',
          label: 'Cart',
          icon: 'cart-outline',
          primary: true,
          badgeCount: lineCount,
          onPress: () => setIsCartOpen(true),
        },
      ]}
      searchQuery={search}
      onSearchChange={setSearch}
      searchPlaceholder="Search products or brands"
      headerExtension={
        <FilterBar>
          <FilterChip
            label="Near me"
            iconName="location-outline"
            selected={nearMeOnly}
            onPress={() => setNearMeOnly(!nearMeOnly)}
          />
          {sampleCategories.map((name) => (
            <FilterChip
              key={name}
              label={name}
              selected={name === category}
              onPress={() => setCategory(name === category ? null : name)}
            />
          ))}
          <FilterChip label="Compact" iconName="list-outline" selected={asRows} onPress={() => setAsRows(!asRows)} />
        </FilterBar>
      }
      scrollable={false}
    >
      <WhenOnline>
        <FlatList
          keyboardShouldPersistTaps="handled"
          key={`${columns}:${asRows}`}
          numColumns={columns}
          data={findProducts(search, category)}
          keyExtractor={({ id }) => id}
          style={styles.list}
          contentContainerStyle={styles.content}
          ListEmptyComponent={<EmptyState icon="search" title="No product matches" />}
          renderItem={({ item }) => (
            <View style={[styles.cell, { width: `${100 / columns}%` }]}>
              {asRows ? (
                <ProductRow product={item} nearMeOnly={nearMeOnly} onCompare={() => setCompared(item)} />
              ) : (
                <ProductGridCard
                  product={item}
                  nearMeOnly={nearMeOnly}
                  onCompare={() => setCompared(item)}
                  onRoleSelect={(id) => router.push({ pathname: '/merchant/sourcing/store/[id]', params: { id } })}
                />
              )}
            </View>
          )}
        />
      </WhenOnline>
      {compared ? <CompareSheet product={compared} nearMeOnly={nearMeOnly} onClose={() => setCompared(null)} /> : null}
      {isCartOpen ? <CartSheet onPlace={handlePlace} onClose={() => setIsCartOpen(false)} /> : null}
    </ReportScreenLayout>
  );
}

interface CompareSheetProps {
  product: SourcingProduct;
  nearMeOnly: boolean;
  onClose(): void;
}

function CompareSheet({ product, nearMeOnly, onClose }: CompareSheetProps) {
  // Follows the same "near me" switch as the list, so the sheet can be empty and then says so. An
  // offer whose seller is not found is kept even with the switch on.
  const offers = offersForProduct(product.id).filter(({ sellerId }) => {
    const seller = sellerById(sellerId);
    return !nearMeOnly || !seller || isNear(seller);
  });
  // Rows are keyed by offer and not by seller, so a seller with two packs of the product can
  // appear twice.
  return (
    <Sheet visible scroll title={product.name} onClose={onClose} style={styles.sheet}>
      {offers.length === 0 ? <EmptyState icon="location-outline" title="No offers in this region" /> : null}
      {offers.map((offer) => (
        <CompareRow key={offer.id} offer={offer} />
      ))}
    </Sheet>
  );
}

/**
 * The list's margin of -6 cancels the outer padding of the cells. Neighbouring cards stand 12
 * apart, while the outermost ones line up with the rest of the page.
 */
const styles = StyleSheet.create({
  list: { flex: 1, marginHorizontal: -6 },
  content: { paddingBottom: 32 },
  cell: { padding: 6 },
  sheet: { maxWidth: 640 },
});
