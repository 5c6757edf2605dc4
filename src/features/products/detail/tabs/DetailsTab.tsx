import { View } from 'react-native';
import { useLocalData } from '@/components/data';
import { formatProductExpiry, normalizeExpiryKind } from '@/lib/catalog/expiry';
import { getCategories } from '@/services/catalog/shelf-labels';
import { ProductTabSection } from '../../ProductTabSection';
import { Body, layout } from '../../parts';
import type { Workspace } from '../workspace';
import { Columns, Fact } from './layout';
import { StockSection } from './StockTab';
import { UnitsCard } from './UnitsTab';

export function useShelfLabels(storeId: string | undefined) {
  return useLocalData(storeId ? `shelves:${storeId}` : null, ['product_categories'], () => getCategories(storeId ?? '')).data ?? [];
}

export function DetailsTab(workspace: Workspace) {
  const { product, outlet, sections, openSheet } = workspace;
  const shelf = useShelfLabels(outlet?.storeId).find(({ id }) => id === product.shelf_label_id);
  const edit = { label: 'Edit details', icon: 'create-outline', variant: 'soft', onPress: () => openSheet('details') } as const;
  return (
    <Columns>
      <ProductTabSection title="General" cta={sections.canEditDetails ? edit : undefined}>
        {product.description ? <Body>{product.description}</Body> : null}
        <Fact label="SKU" value={product.sku} />
        <Fact label="Barcode" value={product.barcode} />
        {outlet ? (
          <>
            <Fact label="Shelf" value={shelf?.name} />
            <Fact label="Shelf life" value={formatProductExpiry(product.expires_on, normalizeExpiryKind(product.expiry_kind))} />
          </>
        ) : null}
      </ProductTabSection>
      <View style={layout.stack}>
        <StockSection {...workspace} />
        <UnitsCard {...workspace} />
      </View>
    </Columns>
  );
}
