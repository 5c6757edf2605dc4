/*
 * Shows which catalog the new product goes into. Where isMaster is false there is no choice, so
 * the outlet's header stands in its place. Otherwise the catalogs appear as chips if there are
 * several and the choice is open, and as plain text if not.
 */
import { View } from 'react-native';
import { OutletCatalogHeader } from '@/components/catalog/OutletCatalogHeader';
import { FilterChip } from '@/components/kit';
import { productCatalogLabel } from '@/lib/catalog/catalog-label';
import { Body, layout, Strong } from '../../parts';
import type { ProductWhereabouts } from '../use-product-home';

export function CreateProductCatalogField({
  whereabouts,
  locked,
}: {
  whereabouts: ProductWhereabouts;
  /**
   * True once the product has been saved, as the step that draws this passes it: the catalog is
   * settled by the first save.
   */
  locked: boolean;
}) {
  const { home, isMaster, catalogs, chooseCatalog } = whereabouts;
  if (!isMaster) return <OutletCatalogHeader storeId={home.storeId} />;
  return (
    <View style={layout.tight}>
      <Strong>Catalog</Strong>
      {catalogs.length > 1 && !locked ? (
        <View style={layout.wrap}>
          {catalogs.map(({ id, name }) => (
            <FilterChip key={id} label={name} selected={id === home.catalogId} onPress={() => chooseCatalog(id)} />
          ))}
        </View>
      ) : (
        <Body>{productCatalogLabel(home.catalogId, catalogs.find(({ id }) => id === home.catalogId)?.name)}</Body>
      )}
    </View>
  );
}
