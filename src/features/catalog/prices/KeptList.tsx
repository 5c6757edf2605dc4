/*
 * Draws the last page of a price session: what the caller says of the save, then the price books
 * that keep their own prices, then the products for which an old price still stands. That list
 * isn't held here. It is worked out while drawing, from the session's `sent`, `rows` and `busy`
 * and from the store of kept prices, so a change in either brings it up to date. Taking the
 * catalog price goes back through the session, for one product from its row or for several from a
 * heading button that asks first.
 */
import { router } from 'expo-router';
import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Body, layout } from '@/components/catalog/parts';
import { WhatStays } from '@/components/catalog/WhatStays';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { Banner, Button } from '@/components/kit';
import { LongList } from '@/components/kit/LongList';
import { Hint, Label } from '@/components/kit/Words';
import { useMerchantRights } from '@/components/organisation/navigation/use-places';
import { confirm } from '@/components/overlays/alerts';
import { unitsRouteParams } from '@/lib/catalog/product-routes';
import { type KeptPrice, weightOf } from '@/lib/catalog/what-stays';
import { booksBeside, type KeptOfProduct } from '@/lib/pricing/session/kept';
import { formatCount } from '@/lib/text/count';
import { keptIn, useKeptPricesStore } from '@/stores/kept-prices';
import { useThemeColor } from '@/theme/theme-store';
import { usePriceText } from './parts';
import type { PriceSession } from './price-session';

interface KeptListProps {
  session: PriceSession;
  merchantId: string;
  /** What became of the save. */
  header: ReactElement;
}

/**
 * A product weighs as much as its heaviest kept price: weights 1 and 3 give 3. The list must not
 * be empty, as `Math.max()` of nothing is -Infinity; the sort below runs after such products are
 * filtered out.
 */
const weightOfProduct = ({ kept }: KeptOfProduct) => Math.max(...kept.map(weightOf));

/** The products whose prices were sent and of which something keeps an old one. */
function useKeptProducts(session: PriceSession): KeptOfProduct[] {
  const { sent, rows, busy } = useStore(session.state);
  const lists = useKeptPricesStore((state) => state.lists);
  // During a save the list is empty, which hides the heading and its buttons too. The return
  // stands after both store hooks, because React needs the same hooks to run at each render.
  if (busy === 'saving') return [];
  // There is a row for each unit, so a product may come up several times; its entries fall
  // together under one id.
  const names = new Map(rows.map(({ product_id, name }) => [product_id, name]));
  // The set names a product once, though three of its units may have been sent. Before anything is
  // sent `sent?.changes` is undefined, and a set of undefined is empty.
  return [...new Set(sent?.changes.map(({ product_id }) => product_id))]
    .map((productId) => {
      // The editor makes the key, so the session and this list must go on asking the same editor
      // for it, or the lookup finds nothing of what was kept.
      const kept = keptIn(lists, session.editor.keptListKey(productId));
      // A product that is no longer among the rows is still listed, only without a name.
      return { productId, name: names.get(productId) ?? '', kept };
    })
    .filter(({ kept }) => kept.length > 0)
    .sort((a, b) => weightOfProduct(b) - weightOfProduct(a));
}

/** Of some products, what outlets charge instead of a catalog price that is higher, or lower. */
function whereCatalogIs(products: readonly KeptOfProduct[], isSo: (catalog: number, own: number) => boolean) {
  // Leaves out what belongs to no outlet and what has no new price to compare with. The check is
  // against null, so a new price of 0 still counts. With a new price of 1200 and an own one of
  // 1000, `catalog > own` holds and the entry falls under Raise; equal prices fall under neither
  // verb.
  const isMeant = ({ storeId, cents, newCents }: KeptPrice) => storeId && newCents != null && isSo(newCents, cents);
  return products
    .map((product) => ({ ...product, kept: product.kept.filter(isMeant) }))
    .filter(({ kept }) => kept.length > 0);
}

/** What partners pay doesn't follow the catalog. */
function BooksBeside({ session }: { session: PriceSession }) {
  const { sent, rows, busy } = useStore(session.state);
  // Without this right the warning still names the books, but offers no buttons to open them.
  const canChange = useMerchantRights().can('price_books', 'update');
  // Nothing is worked out before there is something sent, nor while it is being saved, so the
  // banner waits for the end of the save.
  const books = sent && busy !== 'saving' ? booksBeside(rows, sent) : [];
  if (books.length === 0) return null;
  return (
    <Banner tone="warning">
      <View style={layout.wrap}>
        <Body variant="sm" style={styles.words}>
          {`Price books keep their prices: ${books.map(({ name }) => name).join(', ')}.`}
        </Body>
        {canChange
          ? books.map(({ id, name }) => (
              <Button
                key={id}
                size="sm"
                variant="outline"
                title={`Change ${name}`}
                onPress={() => router.push(`/merchant/price-books/${encodeURIComponent(id)}`)}
              />
            ))
          : null}
      </View>
    </Banner>
  );
}

/** On the last page, the products of which something keeps an old price. */
export function KeptList({ session, merchantId, header }: KeptListProps) {
  const colors = useThemeColor();
  const money = usePriceText();
  const [isBusy, run] = useOneAtATime();
  // Rows and heading buttons come from this one list. A product with some outlets above the
  // catalog price and others below it counts under both verbs, each time with just the prices
  // meant. A verb needs two products to get a button, since a single one can be dealt with in its
  // row.
  const left = useKeptProducts(session);
  // Nobody lowers a price who only wants the others raised.
  const atOnce = [
    { verb: 'Raise', products: whereCatalogIs(left, (catalog, own) => catalog > own) },
    { verb: 'Lower', products: whereCatalogIs(left, (catalog, own) => catalog < own) },
  ].filter(({ products }) => products.length > 1);

  /** Not all of them may be in sight. */
  async function followCatalog(verb: string, products: readonly KeptOfProduct[]) {
    // One line for each kept price, not for each product: two products with two outlets each make
    // four lines. The default turns an undefined new price into the null that `money` is given.
    const changes = products.flatMap(({ name, kept }) =>
      kept.map(({ label, cents, newCents = null }) => `${name}, ${label}: ${money(cents)} → ${money(newCents)}`),
    );
    // Awaiting both the answer and the change keeps the promise given to `run` open until the
    // session has finished, not just until the question is closed.
    if (await confirm('Use catalog price?', changes.join('\n'), { confirmText: verb }))
      await session.followCatalog(products);
  }

  function changeUnit(productId: string, uomId: string) {
    // For a book the session is loaded again as `single` and no other screen is opened; the unit
    // isn't passed on.
    if (session.editor.kind === 'book') return void session.load('single');
    const catalog = { kind: 'catalog', merchantId, catalogId: null } as const;
    router.push({ pathname: '/product/[id]/units', params: unitsRouteParams(productId, catalog, null, uomId) });
  }

  // The top, the rows and the end must share these colours to look like one card. They come from
  // the theme, so they can't stand in the fixed styles below.
  const edge = { backgroundColor: colors.surface, borderColor: colors.surfaceBorder };
  return (
    <View style={styles.page}>
      <LongList
        bare
        rows={left}
        keyOf={({ productId }) => productId}
        header={
          <>
            {header}
            <BooksBeside session={session} />
            {left.length > 0 ? (
              <View style={styles.heading}>
                <View style={styles.words}>
                  <Label role="heading">Some old prices stay</Label>
                  <Hint>{`Of ${formatCount(left.length)} ${left.length === 1 ? 'product' : 'products'}`}</Hint>
                </View>
                {atOnce.map(({ verb, products }) => (
                  <Button
                    key={verb}
                    size="sm"
                    variant="outline"
                    title={`${verb} ${formatCount(products.length)} to the catalog price`}
                    loading={isBusy}
                    onPress={() => run(() => followCatalog(verb, products))}
                  />
                ))}
              </View>
            ) : null}
            {left.length > 0 ? <View style={[styles.top, edge]} /> : null}
          </>
        }
        footer={left.length > 0 ? <View style={[styles.end, edge]} /> : null}
        renderRow={(product) => (
          <View style={[styles.row, edge]}>
            <Label>{product.name}</Label>
            <WhatStays
              kept={product.kept}
              money={money}
              onChangeUnit={(uomId) => changeUnit(product.productId, uomId)}
              onUseCatalogPrice={() => session.followCatalog([product])}
            />
          </View>
        )}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1, width: '100%', maxWidth: 880, alignSelf: 'center' },
  heading: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 12, paddingVertical: 12 },
  // In a line that wraps, Android heeds the minimum, not the basis, of the one part that gives way.
  words: { flexGrow: 1, flexShrink: 1, flexBasis: 160, minWidth: 160 },
  // One card around rows that are drawn as they come into view.
  top: { height: 6, borderWidth: 1, borderBottomWidth: 0, borderTopLeftRadius: 12, borderTopRightRadius: 12 },
  row: { gap: 4, paddingHorizontal: 14, paddingVertical: 10, borderLeftWidth: 1, borderRightWidth: 1 },
  end: { height: 6, borderWidth: 1, borderTopWidth: 0, borderBottomLeftRadius: 12, borderBottomRightRadius: 12 },
});
