import { router } from 'expo-router';
import { type ReactElement, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { WhatStays } from '@/components/catalog/WhatStays';
import { Button } from '@/components/kit';
import { LongList } from '@/components/kit/LongList';
import { Hint, Label } from '@/components/kit/Words';
import { useOneAtATime } from '@/components/stock/use-one-at-a-time';
import { unitsRouteParams } from '@/lib/catalog/product-routes';
import type { KeptOfProduct } from '@/lib/pricing/session/kept';
import { formatCount } from '@/lib/text/count';
import { useThemeColor } from '@/theme/theme-store';
import { usePriceText } from './parts';
import type { PriceSession } from './price-session';

interface KeptListProps {
  session: PriceSession;
  merchantId: string;
  products: readonly KeptOfProduct[];
  /** What became of the save. */
  header: ReactElement;
}

/** On the last page, the products of which something keeps an old price. */
export function KeptList({ session, merchantId, products, header }: KeptListProps) {
  const colors = useThemeColor();
  const money = usePriceText();
  const [isBusy, run] = useOneAtATime();
  // Whoever has gone to a unit's page may have changed its price there.
  const [seen, setSeen] = useState<ReadonlySet<string>>(new Set());
  const left = products.flatMap((product) => {
    const kept = product.kept.filter(({ uomId, storeId }) => storeId || !seen.has(`${product.productId}:${uomId}`));
    return kept.length > 0 ? [{ ...product, kept }] : [];
  });
  const atOutlets = left.filter(({ kept }) => kept.some(({ storeId }) => storeId));

  function changeUnit(productId: string, uomId: string) {
    setSeen(new Set([...seen, `${productId}:${uomId}`]));
    if (session.editor.kind === 'book') return void session.load('single');
    const catalog = { kind: 'catalog', merchantId, catalogId: null } as const;
    router.push({ pathname: '/product/[id]/units', params: unitsRouteParams(productId, catalog, null, uomId) });
  }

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
            {left.length > 0 ? (
              <View style={styles.heading}>
                <View style={styles.words}>
                  <Label role="heading">Some old prices stay</Label>
                  <Hint>{`Of ${formatCount(left.length)} ${left.length === 1 ? 'product' : 'products'}`}</Hint>
                </View>
                {atOutlets.length > 1 ? (
                  <Button
                    size="sm"
                    variant="outline"
                    title={`Use catalog price for ${formatCount(atOutlets.length)}`}
                    loading={isBusy}
                    onPress={() => run(() => session.followCatalog(atOutlets))}
                  />
                ) : null}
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
  words: { flexGrow: 1, flexShrink: 1, flexBasis: 160 },
  // One card around rows that are drawn as they come into view.
  top: { height: 6, borderWidth: 1, borderBottomWidth: 0, borderTopLeftRadius: 12, borderTopRightRadius: 12 },
  row: { gap: 4, paddingHorizontal: 14, paddingVertical: 10, borderLeftWidth: 1, borderRightWidth: 1 },
  end: { height: 6, borderWidth: 1, borderTopWidth: 0, borderBottomLeftRadius: 12, borderBottomRightRadius: 12 },
});
