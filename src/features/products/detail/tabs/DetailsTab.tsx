/*
 * Lays out a product's general facts next to its stock and unit cards, and supplies the shelf list
 * that the details sheet uses too. Two questions steer the editing: whether the section may be
 * edited at all, and whether this user may change the master fields. Edits are made in sheets that
 * the workspace opens, not here.
 */
import { View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { useLocalData } from '@/components/data';
import { showAlert } from '@/components/overlays/alerts';
import { formatProductExpiry, normalizeExpiryKind } from '@/lib/catalog/expiry';
import { getCategories } from '@/services/catalog/shelf-labels';
import { useCategoryLabel } from '../../category/use-taxonomy';
import { ProductCategoryField } from '../../fields/ProductCategoryField';
import { ProductTabSection, type SectionCta } from '../../ProductTabSection';
import { Body, layout } from '../../parts';
import type { Workspace } from '../workspace';
import { Columns, Fact } from './layout';
import { StockSection } from './StockTab';
import { UnitsCard } from './UnitsTab';

/**
 * A null key stands for having no outlet. The store id is part of the key, which keeps the shelves
 * of two outlets apart, and callers get an empty list for as long as there is no data.
 */
export function useShelfLabels(storeId: string | undefined) {
  return (
    useLocalData(storeId ? `shelves:${storeId}` : null, ['product_categories'], () => getCategories(storeId ?? ''))
      .data ?? []
  );
}

const explainLock = () =>
  showAlert(
    'Master fields locked',
    'Product masters (name, SKU, taxonomy) are edited in Control Centre by catalog managers. You can still change branch price and listing status here.',
  );

export function DetailsTab(workspace: Workspace) {
  const { product, outlet, sections, openSheet } = workspace;
  // Undefined while the shelves load, or when the product's shelf is not among them.
  const shelf = useShelfLabels(outlet?.storeId).find(({ id }) => id === product.shelf_label_id);
  const category = useCategoryLabel(product.taxonomy_leaf_id);
  // Either the permission or being in the catalog is enough.
  const mayEditMaster = usePermission().can('products', 'update') || sections.isCatalog;
  // Without the right to the master fields the button stays visible with a lock, and a tap
  // explains why instead of opening the sheet.
  const edit: SectionCta = mayEditMaster
    ? { label: 'Edit details', icon: 'create-outline', variant: 'soft', onPress: () => openSheet('details') }
    : { label: 'Edit details', icon: 'lock-closed-outline', variant: 'locked', onPress: explainLock };
  // Without canEditDetails there is no button and the category is a plain fact. With it the
  // category can be tapped, and the lock is explained there as well if the master fields are out
  // of reach.
  return (
    <Columns>
      <ProductTabSection title="General" cta={sections.canEditDetails ? edit : undefined}>
        {product.description ? <Body>{product.description}</Body> : null}
        <Fact label="SKU" value={product.sku} />
        <Fact label="Barcode" value={product.barcode} />
        {sections.canEditDetails ? (
          <ProductCategoryField
            hideHint
            valueLabel={category}
            onPress={() => (mayEditMaster ? openSheet('category') : explainLock())}
          />
        ) : (
          <Fact label="Category" value={category} />
        )}
        {outlet ? (
          <>
            <Fact label="Shelf" value={shelf?.name} />
            <Fact
              label="Shelf life"
              value={formatProductExpiry(product.expires_on, normalizeExpiryKind(product.expiry_kind))}
            />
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
