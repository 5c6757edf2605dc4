/*
 * Draws the products as a long list in which a row opens its product's page, unfolds an overview
 * or, in the table form, shows further prices. The window's width decides between cards and table
 * lines for the head and the rows alike. The table holds the row whose prices are shown and gets
 * the expanded id from a hook; the rows just report presses. More rows are asked for through
 * onEndReached as the end comes near.
 */
import { router } from 'expo-router';
import { type ReactElement, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { ProductOverviewPanel } from '@/components/catalog/overview/ProductOverviewPanel';
import { useExpandedProduct } from '@/components/catalog/use-expanded-product';
import { Button, KIT_RADIUS, Sheet } from '@/components/kit';
import { ControlRow } from '@/components/kit/ControlRow';
import { SearchedList } from '@/components/kit/SearchedList';
import { useIsLowOverTabBar, useListEnd } from '@/components/navigation/tab-bar-clearance';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { HeadInList } from '@/components/report';
import type { ProductContext } from '@/lib/catalog/product-context';
import { productDetailHref } from '@/lib/catalog/product-routes';
import type { StoreProductRow } from '@/lib/catalog/store-product-row';
import { rowHighlight, TOUCH_TARGET } from '@/theme/interaction';
import { useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { Body, Hint, layout, Strong } from '../parts';
import { ProductCardLine, ProductTableHead, ProductTableLine } from './ProductLines';
import { productRowVersion, shouldUseProductsListCards } from './row-texts';

interface StoreProductsTableProps {
  /**
   * Ids have to be unique, as they serve as list keys and tell which row is expanded.
   */
  rows: readonly StoreProductRow[];
  /** With another one the list begins again at its top, with the rows in view alone. */
  rowsKey?: string;
  productContext: ProductContext;
  onEndReached(): void;
  empty: ReactElement;
}

export function StoreProductsTable({ rows, rowsKey, productContext, onEndReached, empty }: StoreProductsTableProps) {
  const colors = useThemeColor();
  const compact = shouldUseProductsListCards(useResponsive().width);
  const end = useListEnd();
  const { expandedId, toggle } = useExpandedProduct(rows.map(({ id }) => id));
  // Holds the pressed row itself, so the open sheet keeps its prices even if the list is reloaded
  // meanwhile.
  const [priced, setPriced] = useState<StoreProductRow | null>(null);
  const isLow = useIsLowOverTabBar();
  // The head goes to one of two places. Above the list it stays put while the rows scroll; in a
  // low window it is part of the list and scrolls away, which leaves more room for rows. Cards
  // have no head.
  const heading = compact ? null : <ProductTableHead />;
  return (
    <View
      testID="long-list"
      style={[styles.frame, end.card, { backgroundColor: colors.surface, borderColor: colors.surfaceBorder }]}
    >
      {isLow ? null : heading}
      <SearchedList
        rows={rows}
        search={rowsKey}
        keyOf={({ id }) => id}
        initialNumToRender={12}
        windowSize={5}
        onEndReached={onEndReached}
        onEndReachedThreshold={0.5}
        contentContainerStyle={end.rows}
        ListHeaderComponent={
          <>
            <HeadInList />
            {isLow ? heading : null}
          </>
        }
        empty={empty}
        renderRow={(row) => (
          <ProductRow
            row={row}
            compact={compact}
            context={productContext}
            isExpanded={row.id === expandedId}
            onToggle={toggle}
            onShowPrices={setPriced}
          />
        )}
      />
      {priced ? <SellingPricesSheet row={priced} onClose={() => setPriced(null)} /> : null}
    </View>
  );
}

interface ProductRowProps {
  row: StoreProductRow;
  compact: boolean;
  context: ProductContext;
  isExpanded: boolean;
  /**
   * Takes the id, so one function serves all rows without a new one being made for each.
   */
  onToggle(id: string): void;
  onShowPrices(row: StoreProductRow): void;
}

function ProductRow({ row, compact, context, isExpanded, onToggle, onShowPrices }: ProductRowProps) {
  const colors = useThemeColor();
  // Used by the row and by the panel's own link, so both lead to the same page.
  const open = () => router.push(productDetailHref(row.id));
  // The opener and the controls are siblings, so pressing "more…" or the chevron doesn't open the
  // product as well. The "more" cell keeps its width of 60 when there are no extra prices;
  // otherwise the columns of such rows would be wider than those around them. The overview is
  // mounted only while its row is expanded, so collapsed rows cost nothing for it.
  return (
    <View style={[styles.rule, { borderColor: colors.surfaceBorder }]}>
      <ControlRow style={styles.line}>
        <Pressable
          role="button"
          onPress={open}
          style={({ pressed }) => [styles.opener, pressed && rowHighlight(colors)]}
        >
          {compact ? <ProductCardLine row={row} /> : <ProductTableLine row={row} />}
        </Pressable>
        {compact ? null : (
          <View style={styles.more}>
            {row.extraSellPrices.length > 0 ? (
              <Pressable
                role="button"
                accessibilityLabel={`more… prices of ${row.name}`}
                onPress={() => onShowPrices(row)}
                style={[styles.control, styles.tall]}
              >
                <Hint style={{ color: colors.primary }}>more…</Hint>
              </Pressable>
            ) : null}
          </View>
        )}
        <Pressable
          role="button"
          accessibilityLabel={`Units, prices and channels of ${row.name}`}
          accessibilityState={{ expanded: isExpanded }}
          onPress={() => onToggle(row.id)}
          style={({ pressed, hovered }) => [styles.control, (pressed || hovered) && rowHighlight(colors)]}
        >
          <Icon name={isExpanded ? 'chevron-up' : 'chevron-down'} size={18} color={colors.neutral} />
        </Pressable>
      </ControlRow>
      {isExpanded ? (
        <View style={{ backgroundColor: colors.surfaceMuted }}>
          <View style={styles.panel}>
            <ProductOverviewPanel
              context={context}
              productId={row.id}
              version={productRowVersion(row)}
              compact={compact}
              onOpenProduct={open}
            />
          </View>
        </View>
      ) : null}
    </View>
  );
}

function SellingPricesSheet({ row, onClose }: { row: StoreProductRow; onClose(): void }) {
  const { money } = useOutletMoney();
  // The base price is put into the shape of the extra ones, so one loop draws them all, base
  // first. A row with two extra prices shows three lines. Without a unit label the first reads
  // "Base".
  const first = { uomId: '', unitLabel: row.defaultUnitLabel ?? 'Base', priceCents: row.baseSellPriceCents };
  // Visible is fixed, because the table mounts the sheet only while a row is set and onClose
  // clears that row.
  return (
    <Sheet visible title={row.name} onClose={onClose}>
      <View style={layout.stack}>
        <Hint>Selling prices</Hint>
        {[first, ...row.extraSellPrices].map(({ uomId, unitLabel, priceCents }) => (
          <View key={uomId} style={layout.row}>
            <Body style={layout.fill}>{unitLabel}</Body>
            <Strong style={layout.figure}>{money(priceCents)}</Strong>
          </View>
        ))}
        <Button title="Close" variant="secondary" onPress={onClose} />
      </View>
    </Sheet>
  );
}

/**
 * The frame clips what reaches past its rounded corners, so focus outlines are drawn 3 inside the
 * controls or they would be cut off. The opener's minWidth of 0 lets it shrink below its content,
 * which keeps the controls beside it in view.
 */
const styles = StyleSheet.create({
  frame: { flex: 1, borderWidth: 1, borderRadius: KIT_RADIUS.card, overflow: 'hidden' },
  rule: { borderBottomWidth: 1 },
  line: { flexDirection: 'row' },
  opener: { flex: 1, minWidth: 0, outlineOffset: -3 },
  more: { width: 60 },
  control: {
    minWidth: TOUCH_TARGET,
    flexGrow: 0,
    alignItems: 'center',
    justifyContent: 'center',
    outlineOffset: -3,
  },
  tall: { flexGrow: 1 },
  panel: { maxWidth: 760, padding: 12 },
});
