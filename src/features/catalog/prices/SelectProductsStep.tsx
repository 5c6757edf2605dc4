/*
 * Lets somebody search the products and tick those whose prices are to change, then starts the
 * session in one of two ways. The picks live in the session's store and not in the list, so a new
 * search or catalog filter leaves them as they are. The list hook supplies the search, the filter,
 * the pages and the total; a phone shows its products as cards, a wider window as a table, and a
 * press on either toggles the pick. “Pick all” hands the session the list's filter and total, not
 * the rows loaded so far. Picking all and going on are blocked while the session is busy.
 */
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Loaded } from '@/components/data';
import { Button, EmptyState } from '@/components/kit';
import { FilterSelect } from '@/components/kit/FilterSelect';
import { LongList, LongTable, type LongTableColumn, RowText } from '@/components/kit/LongList';
import { Hint, Label } from '@/components/kit/Words';
import { ReportScreenLayout } from '@/components/report';
import { SESSION_MAX_PRODUCTS } from '@/lib/pricing/session/money-cells';
import { formatCount } from '@/lib/text/count';
import type { CatalogProduct, MerchantCatalog } from '@/services/catalog/business-api-service';
import { rowHighlight } from '@/theme/interaction';
import { useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { MoreProducts } from '../MoreProducts';
import { useCatalogProducts } from '../use-catalog-products';
import { Foot, priceText } from './parts';
import type { PriceSession } from './price-session';

/**
 * Spread into the screen layout as it is, so the names have to be props of ReportScreenLayout.
 */
interface PriceHead {
  title: string;
  subtitle?: string;
  onBack(): void;
}

interface SelectProductsStepProps {
  session: PriceSession;
  head: PriceHead;
  merchantId: string;
  /** Offered to choose from. A price book has its one. */
  catalogs?: readonly MerchantCatalog[];
  /**
   * Handed to the list hook; after that the filter reads and sets the hook's own catalogId, not
   * this prop.
   */
  catalogId?: string;
}

/** Which products are to have new prices. */
export function SelectProductsStep({ session, head, merchantId, catalogs, catalogId }: SelectProductsStepProps) {
  const { isMobile } = useResponsive();
  // Two narrow selectors instead of the whole state: the step is drawn again when the picks or
  // busy change, not with each other change in the session.
  const picked = useStore(session.state, (state) => state.picked);
  const busy = useStore(session.state, (state) => state.busy);
  const list = useCatalogProducts(merchantId, '', catalogId, 'all', true);
  // A Set, because isChecked is asked for row after row and a search through the array would grow
  // with the number of picks.
  const chosen = new Set(picked);
  // Before the first page is there the total is 0, which keeps “Pick all” disabled and leaves the
  // number out of its title.
  const { products = [], total = 0 } = list.page ?? {};
  const isChecked = ({ id }: CatalogProduct) => chosen.has(id);
  // Shared by the phone's list and the table, so that both page, end and look empty in the same
  // way.
  const rows = {
    rows: products,
    // The product's id is also what the session keeps as a pick, so a row keeps its identity as
    // further pages are added.
    keyOf: ({ id }: CatalogProduct) => id,
    onEndReached: list.loadMore,
    footer: <MoreProducts list={list} />,
    empty: <EmptyState icon="pricetags-outline" title="No products match." />,
  };
  // Decides three things together: the hint above the list, whether “Clear” is offered, and
  // whether the two ways onward are open.
  const isNone = picked.length === 0;
  // For a price book the list still shows public prices, so the hint and the column's title say
  // so; the book's own prices are seen after loading.
  const isBook = session.editor.kind === 'book';
  const most = formatCount(SESSION_MAX_PRODUCTS);
  return (
    <ReportScreenLayout
      {...head}
      searchQuery={list.search}
      onSearchChange={list.setSearch}
      searchPlaceholder="Search product name, SKU, or barcode…"
      searchAccessory={
        catalogs && catalogs.length > 1 ? (
          <FilterSelect
            label="Catalog"
            value={list.catalogId}
            active={list.catalogId !== ''}
            options={[{ value: '', label: 'All' }, ...catalogs.map(({ id, name }) => ({ value: id, label: name }))]}
            onChange={list.setCatalogId}
          />
        ) : undefined
      }
      headerExtension={
        <View style={styles.picks}>
          <Hint style={styles.told}>
            {!isNone
              ? `${formatCount(picked.length)} picked`
              : isBook
                ? `Public prices. Tick up to ${most} products to see the book’s`
                : `Tick products, up to ${most} at a time`}
          </Hint>
          {isNone ? null : <Button size="sm" variant="ghost" title="Clear" onPress={session.clearPicked} />}
          <Button
            size="sm"
            variant="outline"
            title={list.page ? `Pick all ${formatCount(total)}` : 'Pick all'}
            disabled={total === 0 || busy !== null}
            loading={busy === 'selecting'}
            onPress={() => list.filter && void session.selectAllMatching(list.filter, total)}
          />
        </View>
      }
      scrollable={false}
    >
      {!list.page ? (
        <Loaded from={list.reading} what="the products">
          {() => null}
        </Loaded>
      ) : isMobile ? (
        <LongList
          {...rows}
          renderRow={(product) => (
            <ProductCard product={product} isPicked={isChecked(product)} onPress={() => session.toggle(product.id)} />
          )}
        />
      ) : (
        <LongTable
          {...rows}
          columns={columnsWith(isChecked, isBook ? 'Public price' : 'Price')}
          isChecked={isChecked}
          labelOf={(product) => spoken(product, isChecked(product))}
          onRowPress={({ id }) => session.toggle(id)}
        />
      )}
      <Foot
        title={isNone ? 'No products picked yet' : `${formatCount(picked.length)} to change`}
        back={{ title: 'One by one', disabled: isNone || busy !== null, onPress: () => void session.load('single') }}
        next={{
          title: 'All by one rule',
          disabled: isNone || busy !== null,
          loading: busy === 'loading',
          // Both ways load the same picks: 'all' for one rule over all units, 'single' for typing
          // unit by unit. Since each button is disabled while busy isn't null, a second press
          // can't start another load over the first.
          onPress: () => void session.load('all'),
        }}
      />
    </ReportScreenLayout>
  );
}

/**
 * A count of 3 with the name “Box” reads “3 units (Box)”, and 1 without a name reads “1 unit”.
 */
function unitsText({ sellable_unit_count: count, uom_name: name }: CatalogProduct): string {
  // The loose comparison catches undefined as well as null but lets 0 through, which reads “0
  // units”. Without a count the name stands alone, or a dash if that is missing too.
  if (count == null) return name || '—';
  return `${count} ${count === 1 ? 'unit' : 'units'}${name ? ` (${name})` : ''}`;
}

/**
 * What a screen reader says of a row, with the pick in words because the tick is just a picture. A
 * product without a SKU reads “Soap, not selected”, with no empty part between.
 */
const spoken = ({ name, sku }: CatalogProduct, isPicked: boolean) =>
  [name, sku, isPicked ? 'selected' : 'not selected'].filter(Boolean).join(', ');

/**
 * Has no press of its own: the row or card around it toggles the pick.
 */
function Tick({ isPicked }: { isPicked: boolean }) {
  const { primary, neutralSubtle } = useThemeColor();
  return <Icon name={isPicked ? 'checkbox' : 'square-outline'} size={22} color={isPicked ? primary : neutralSubtle} />;
}

/**
 * Uses the currency of the product itself, so a list with several currencies shows each price in
 * its own.
 */
const priceOf = ({ base_price_cents, currency_code }: CatalogProduct) => priceText(base_price_cents, currency_code);

/**
 * A function and not a constant, because the first column closes over isPicked: the columns are
 * built anew with each drawing, and so the ticks follow the present picks.
 */
const columnsWith = (
  isPicked: (product: CatalogProduct) => boolean,
  priceLabel: string,
): LongTableColumn<CatalogProduct>[] => [
  {
    label: 'Product',
    width: 280,
    isKept: true,
    // The tick is drawn inside the name's cell, so the two stay together in a column that is
    // marked as kept.
    render: (product) => (
      <>
        <Tick isPicked={isPicked(product)} />
        <RowText weight="semiBold">{product.name}</RowText>
      </>
    ),
  },
  { label: 'SKU', width: 120, render: ({ sku }) => sku || '—' },
  { label: 'Barcode', width: 130, render: ({ barcode }) => barcode || '—' },
  { label: 'Units', width: 130, render: unitsText },
  {
    label: priceLabel,
    width: 110,
    isFigure: true,
    isKept: true,
    render: priceOf,
  },
];

interface ProductCardProps {
  product: CatalogProduct;
  isPicked: boolean;
  onPress(): void;
}

/**
 * The whole card is one checkbox for assistive technology. In its style the highlight for a press
 * or hover comes after the colour of a picked card, so it wins where both set the same property.
 */
function ProductCard({ product, isPicked, onPress }: ProductCardProps) {
  const colors = useThemeColor();
  const { name, sku, barcode } = product;
  return (
    <Pressable
      role="checkbox"
      accessibilityState={{ checked: isPicked }}
      accessibilityLabel={spoken(product, isPicked)}
      onPress={onPress}
      style={({ pressed, hovered }) => [
        styles.card,
        isPicked && { backgroundColor: colors.primarySoft },
        (pressed || hovered) && rowHighlight(colors),
      ]}
    >
      <Tick isPicked={isPicked} />
      <View style={styles.grow}>
        <Label numberOfLines={2}>{name}</Label>
        <Hint numberOfLines={1}>{[sku || 'No SKU', barcode].filter(Boolean).join(' · ')}</Hint>
        <View style={styles.line}>
          <Hint style={styles.grow}>{unitsText(product)}</Hint>
          <RowText weight="semiBold">{priceOf(product)}</RowText>
        </View>
      </View>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  picks: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 },
  told: { flexGrow: 1, flexShrink: 1, flexBasis: 110 },
  grow: { flex: 1, minWidth: 0 },
  card: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 14,
    paddingVertical: 10,
    outlineOffset: -3,
  },
  line: { flexDirection: 'row', alignItems: 'center', gap: 8 },
});
