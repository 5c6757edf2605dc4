/*
 * Shows customer returns as a log or summed by product, with a search over either. One read of the
 * returned lines feeds both views, so switching between them needs no new query. Pressing a
 * product sets it as a filter and turns to the log; pressing a return opens the timeline of its
 * sale. View, product filter and search text are separate pieces of state that showReturnsOf
 * changes together.
 */
import { useDeferredValue, useState } from 'react';
import { StyleSheet } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { Loaded, useLocalData } from '@/components/data';
import { EmptyState, FilterChip } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { openOrderTimeline } from '@/components/receipts/open-order-timeline';
import { HorizontalCarouselScrollView, ReportScreenLayout } from '@/components/report';
import { NeedsStockRight } from '@/components/stock/NeedsStockRight';
import { INVENTORY_ROUTE } from '@/lib/stock/inventory-paths';
import {
  buildProductReturnSummaries,
  buildReturnLog,
  filterProductSummaries,
  filterReturnLog,
  type ProductReturnSummary,
  type ReturnLogEntry,
} from '@/lib/stock/returns-log';
import { MOST_RETURN_LINES, queryReturnLines, RETURN_LOG_TABLES } from '@/services/stock/returns-log';
import { ReturnedProductRows, ReturnLogRows } from './ReturnRows';

const TITLE = 'Customer returns';

/** What customers brought back, return by return or product by product. */
export function ReturnsLogScreen() {
  return (
    <NeedsStockRight title={TITLE}>
      <ReturnsLog />
    </NeedsStockRight>
  );
}

/**
 * A component of its own, so that the hooks and the query in it start only once NeedsStockRight
 * renders it.
 */
function ReturnsLog() {
  const { storeId } = useOutletMoney();
  const { can } = usePermission();
  const onBack = useSafeBackHandler(INVENTORY_ROUTE);
  const [isByProduct, setIsByProduct] = useState(false);
  // The filter is kept when the user turns to the product view, where its chip is hidden and it
  // has no effect. It applies again on going back to the log.
  const [product, setProduct] = useState<ProductReturnSummary | null>(null);
  const [search, setSearch] = useState('');
  // The search field follows the typing at once, while the rows are filtered by this deferred
  // text, so a long log does not slow down the keys.
  const query = useDeferredValue(search);
  // The line count is kept beside the two results because neither tells it: several lines may end
  // up in one return or one product. The empty text and the notice about the limit both need it.
  const returns = useLocalData(storeId, RETURN_LOG_TABLES, async () => {
    const lines = await queryReturnLines(storeId);
    return { log: buildReturnLog(lines), products: buildProductReturnSummaries(lines), lineCount: lines.length };
  });

  // Without the right to read sales a press does nothing. A return that names no original sale
  // opens by its own id.
  const openSale = (entry: ReturnLogEntry) => {
    if (can('sales', 'read')) openOrderTimeline(entry.originalTransactionId ?? entry.id, storeId);
  };
  // The search is emptied because the text that found the product could hide its returns: the
  // product view also matches a SKU, which the log's search field does not offer.
  const showReturnsOf = (chosen: ProductReturnSummary) => {
    setProduct(chosen);
    setSearch('');
    setIsByProduct(false);
  };
  // Lines that exist but are filtered away need another message than no lines at all. A count of 0
  // and data not yet there both lead to the second text.
  const empty = returns.data?.lineCount ? (
    <EmptyState icon="search-outline" title="No returns match" />
  ) : (
    <EmptyState
      icon="return-down-back-outline"
      title="No returns yet"
      description="Goods taken back from a sale show here."
    />
  );
  // Reaching the limit exactly is what brings up the notice that older lines are not counted. The
  // number in its text is typed out, so it has to change together with MOST_RETURN_LINES.
  return (
    <ReportScreenLayout
      title={TITLE}
      subtitle="What came back, and whether it went on the shelf again."
      onBack={onBack}
      searchQuery={search}
      onSearchChange={setSearch}
      searchPlaceholder={isByProduct ? 'Search product, SKU or reason' : 'Search customer, product or reason'}
      syncMessage={
        returns.data?.lineCount === MOST_RETURN_LINES ? 'Only the newest 2,000 returned lines are counted.' : null
      }
      headerExtension={
        <HorizontalCarouselScrollView contentContainerStyle={styles.chips}>
          <FilterChip label="Log" selected={!isByProduct} onPress={() => setIsByProduct(false)} />
          <FilterChip label="By product" selected={isByProduct} onPress={() => setIsByProduct(true)} />
          {product && !isByProduct ? (
            <FilterChip
              selected
              iconName="close"
              label={product.productName}
              accessibilityLabel={`Show all products, not only ${product.productName}`}
              onPress={() => setProduct(null)}
            />
          ) : null}
        </HorizontalCarouselScrollView>
      }
      scrollable={false}
    >
      <Loaded from={returns} what="the returns">
        {({ log, products }) =>
          isByProduct ? (
            <ReturnedProductRows rows={filterProductSummaries(products, query)} onPress={showReturnsOf} empty={empty} />
          ) : (
            <ReturnLogRows rows={filterReturnLog(log, query, product?.productKey)} onPress={openSale} empty={empty} />
          )
        }
      </Loaded>
    </ReportScreenLayout>
  );
}

const styles = StyleSheet.create({ chips: { flexDirection: 'row', gap: 8 } });
