import { Button } from '@/components/kit';
import type { CatalogProducts } from './use-catalog-products';

/** Below the rows so far. Scrolling there loads the next ones, unless that failed or the list was read anew meanwhile. */
export function MoreProducts({ list }: { list: CatalogProducts }) {
  if (!list.page || list.page.products.length >= list.page.total) return null;
  return (
    <Button
      variant="ghost"
      title={list.hasMoreFailed ? 'Could not load more products. Try again' : 'More products'}
      loading={list.isLoadingMore}
      onPress={list.loadMore}
    />
  );
}
