/*
 * Reads the marketplace's categories as shared server data and turns a leaf id into the label to
 * show for it.
 */
import { useServerData } from '@/components/data';
import { leafLabel } from '@/lib/catalog/taxonomy/tree';
import { getCachedLeafCategoryNames, getGlobalTaxonomyIndex } from '@/services/settings/platform-catalog';

/** All categories of the marketplace; after the first time also without a connection. */
export const useTaxonomy = () => useServerData('taxonomy', () => getGlobalTaxonomyIndex());

export function useCategoryLabel(leafId: string | null | undefined): string | null {
  const { data } = useServerData(leafId ?? null, async () => {
    const leaf = (await getGlobalTaxonomyIndex())?.leaves.find(({ id }) => id === leafId);
    return leaf ? leafLabel(leaf) : null;
  });
  if (!leafId) return null;
  // The cached names fill in while the lookup runs or finds nothing. An id that they lack too
  // reads as 'Set', because a category has been chosen.
  return data ?? getCachedLeafCategoryNames().get(leafId) ?? 'Set';
}
