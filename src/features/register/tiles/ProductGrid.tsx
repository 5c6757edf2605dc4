import { type ReactElement, type RefObject, useEffect, useRef } from 'react';
import { FlatList, StyleSheet } from 'react-native';
import { useIgnoresStockCap } from '@/components/cart/use-ignores-stock-cap';
import { useNow } from '@/components/dates/use-now';
import { PRODUCT_CARD_MARGIN, PRODUCT_LIST_PAD_H } from '@/lib/cart/till-layout';
import { useThemeColor } from '@/theme/theme-store';
import { useTextEnlargement } from '@/theme/use-type-scale';
import type { RegisterProduct } from '../catalog/register-product';
import type { SellActions } from '../selling/sell-actions';
import { PRICE_CLOCK_MS } from '../selling/use-unit-price';
import { ProductTile } from './ProductTile';
import { createTileStyles } from './tile-styles';

interface ProductGridProps {
  products: readonly RegisterProduct[];
  /** Names the search that the products answer. A new one starts at the top; fresh stock doesn't. */
  query: string;
  columns: number;
  /** Of the window: so many rows are drawn before the list has measured itself. */
  height: number;
  currencyCode: string;
  isVan: boolean;
  /** Room for what floats over the end of the list. */
  endRoom: number;
  actionsRef: RefObject<SellActions>;
  empty: ReactElement;
}

export function ProductGrid({
  products,
  query,
  columns,
  height,
  currencyCode,
  isVan,
  endRoom,
  actionsRef,
  empty,
}: ProductGridProps) {
  const colors = useThemeColor();
  const now = useNow(PRICE_CLOCK_MS);
  const ignoreStockCap = useIgnoresStockCap();
  const tileStyles = createTileStyles(colors, columns, useTextEnlargement());
  const { slotHeight } = tileStyles;
  const list = useRef<FlatList<RegisterProduct>>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the query is the reason to scroll
  useEffect(() => list.current?.scrollToOffset({ offset: 0, animated: false }), [query]);

  return (
    <FlatList
      key={columns}
      ref={list}
      data={products}
      numColumns={columns}
      // By place: a typed letter brings other products, and giving them to the tiles costs far less than new tiles.
      keyExtractor={(_, place) => String(place)}
      getItemLayout={(_, row) => ({ length: slotHeight, offset: slotHeight * row, index: row })}
      initialNumToRender={Math.ceil(height / slotHeight) - 1}
      maxToRenderPerBatch={3}
      windowSize={3}
      keyboardShouldPersistTaps="handled"
      ListEmptyComponent={empty}
      contentContainerStyle={[styles.content, { paddingBottom: endRoom }]}
      renderItem={({ item }) => (
        <ProductTile
          product={item}
          currencyCode={currencyCode}
          now={now}
          ignoreStockCap={ignoreStockCap}
          bagScopedRegister={isVan}
          colors={colors}
          styles={tileStyles}
          actionsRef={actionsRef}
        />
      )}
    />
  );
}

const styles = StyleSheet.create({ content: { paddingHorizontal: PRODUCT_LIST_PAD_H - PRODUCT_CARD_MARGIN } });
