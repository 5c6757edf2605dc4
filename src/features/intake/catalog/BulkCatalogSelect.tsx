/*
 * Lists the catalogs in a select, with product counts where known, and reports the chosen id.
 */
import { FilterSelect } from '@/components/kit/FilterSelect';
import { countOf } from '@/lib/text/count';
import type { IntakeCatalog } from '@/services/catalog/intake/catalog-cache';
import type { ProductCounts } from './use-target-catalog';

interface BulkCatalogSelectProps {
  catalogs: readonly IntakeCatalog[];
  catalogId: string | null;
  productCounts: ProductCounts;
  onSelect: (catalogId: string) => void;
  disabled?: boolean;
}

export function BulkCatalogSelect({ catalogs, catalogId, productCounts, onSelect, disabled }: BulkCatalogSelectProps) {
  const options = catalogs.map(({ id, name }) => {
    // Testing the type keeps a count of 0 in the label, while a catalog without a count shows its
    // name alone.
    const count = productCounts[id];
    return { value: id, label: typeof count === 'number' ? `${name} · ${countOf(count, 'product')}` : name };
  });
  return (
    <FilterSelect
      label="Catalog"
      value={catalogId ?? ''}
      options={options}
      onChange={(id) => {
        // FilterSelect is not told of `disabled`, so a choice is dropped here instead.
        if (!disabled) onSelect(id);
      }}
    />
  );
}
