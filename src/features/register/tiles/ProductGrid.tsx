/*
 * Lays the products out as a list of tiles of one height, in as many columns as it is told. It
 * reads the clock, the stock cap and the theme once and hands them down, so that the tiles share
 * one time and one style sheet. The height from the styles also gives the list its row positions.
 * Presses go from the tile through a ref to the selling actions.
 */
import type { ReactElement, RefObject } from 'react';
import { StyleSheet } from 'react-native';
import { PressGround, Subject } from '@/components/base/use-meant-press';
import { useIgnoresStockCap } from '@/components/cart/use-ignores-stock-cap';
import { useNow } from '@/components/dates/use-now';
import { SearchedList } from '@/components/kit/SearchedList';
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
  /**
   * A ref keeps its identity when the actions behind it change, so new actions don't redraw the
   * memoized tiles. They read it at the moment of a press.
   */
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

  // The key on the columns mounts a new list when their number changes, as React Native's lists
  // can't change it in place. Positions count rows and not products: row 3 starts at three slot
  // heights. A window of 800 with slots of 100 draws 7 rows at first.
  return (
    <PressGround value="harmless">
      <SearchedList
        key={columns}
        rows={products}
        search={query}
        numColumns={columns}
        getItemLayout={(_, row) => ({ length: slotHeight, offset: slotHeight * row, index: row })}
        initialNumToRender={Math.ceil(height / slotHeight) - 1}
        maxToRenderPerBatch={3}
        windowSize={3}
        empty={empty}
        contentContainerStyle={[styles.content, { paddingBottom: endRoom }]}
        renderRow={(product) => (
          <Subject value={product.id}>
            <ProductTile
              product={product}
              currencyCode={currencyCode}
              now={now}
              ignoreStockCap={ignoreStockCap}
              bagScopedRegister={isVan}
              colors={colors}
              styles={tileStyles}
              actionsRef={actionsRef}
            />
          </Subject>
        )}
      />
    </PressGround>
  );
}

/**
 * A slot brings the card margin as its own padding, so it is taken off here and the cards end up
 * at the full list padding.
 */
const styles = StyleSheet.create({ content: { paddingHorizontal: PRODUCT_LIST_PAD_H - PRODUCT_CARD_MARGIN } });
