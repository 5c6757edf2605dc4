import { useLocalSearchParams } from 'expo-router';
import { type RefObject, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { useProductContext } from '@/components/catalog/use-product-context';
import { Loaded } from '@/components/data';
import { Button, EmptyState, FORM_SCREEN_WIDE_MAX_WIDTH, FormScreenLayout } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { showAlert, showInfo } from '@/components/overlays/alerts';
import { PlaceOf, useProductPlace } from '@/components/place';
import { type ProductContext, routeText } from '@/lib/catalog/product-context';
import { canViewCosts } from '@/lib/catalog/product-permissions';
import { productBackHref } from '@/lib/catalog/product-routes';
import { TIER_SAVE_QUEUED_OFFLINE_MSG, type TierSaveResult } from '@/lib/catalog/tier-save';
import { positiveQuantity } from '@/lib/quantities/typed';
import { catalogProductsHref } from '@/services/catalog/catalog-routes';
import { Hint, layout, Strong } from '../parts';
import { askForAllOutlets } from './ask-for-all-outlets';
import { MasterUnitsPricingEditor } from './editor/MasterUnitsPricingEditor';
import { UomConfiguratorWizard } from './guided/UomConfiguratorWizard';
import { unlessUnsaved } from './unless-unsaved';
import { useEditableUnits } from './use-editable-units';
import type { UnitsEditorHandle, UnitsFormProps } from './use-units-form';

export function ProductUnitsRoute() {
  const params = useLocalSearchParams();
  const context = useProductContext();
  const productId = routeText(params.productId) || routeText(params.id);
  const editor = useRef<UnitsEditorHandle>(null);
  const goBack = useSafeBackHandler(productId ? productBackHref(productId, context) : catalogProductsHref());
  return (
    <FormScreenLayout
      title="Units & Pricing"
      onBack={goBack}
      maxWidth={FORM_SCREEN_WIDE_MAX_WIDTH}
      scrollable={false}
      keyboardAvoiding={false}
      contentStyle={styles.body}
    >
      {productId ? (
        <ProductUnits key={productId} {...{ productId, context, editor, goBack }} />
      ) : (
        <EmptyState icon="cube-outline" title="Select a product to configure its units." />
      )}
    </FormScreenLayout>
  );
}

interface ProductUnitsProps {
  productId: string;
  context: ProductContext | null;
  editor: RefObject<UnitsEditorHandle | null>;
  goBack(): void;
}

function ProductUnits({ productId, context, editor, goBack }: ProductUnitsProps) {
  const { can, loading } = usePermission();
  const [way, setWay] = useState<'editor' | 'guided'>('editor');
  const units = useEditableUnits(productId, context, way);
  const place = useProductPlace(context, units.data?.listings, units.data?.currencyCode);

  function confirmSave({ status }: TierSaveResult) {
    if (status === 'queued_offline') showAlert('Saved', TIER_SAVE_QUEUED_OFFLINE_MSG);
    else showInfo('Saved', 'Unit settings saved successfully.', goBack);
  }

  return (
    <PlaceOf place={place}>
      <Loaded from={units} what="the units">
        {({ draft, save, productName, outletPrices, permissions }) => {
          const mayEdit = permissions?.canUpdateProduct ?? can('products', 'update');
          // The units come with their costs.
          if (!mayEdit && !(permissions?.canViewCosts ?? canViewCosts(can)))
            return loading ? null : (
              <EmptyState icon="lock-closed-outline" title="Ask a manager to change units and prices." />
            );
          // The guided questions ask how many base units a pack holds.
          const hasParts = draft.packs.some(({ qty }) => (positiveQuantity(qty) ?? 1) < 1);
          const form: UnitsFormProps = {
            handle: editor,
            initialDraft: draft,
            onSave: save,
            onNewPrices: () => askForAllOutlets(context?.kind === 'store' ? context.storeId : undefined),
            onSaved: confirmSave,
            onCancel: goBack,
            children: (
              <View style={layout.row}>
                <View style={layout.fill}>
                  <Strong>{productName}</Strong>
                  <Hint>For every outlet without a price of its own</Hint>
                </View>
                {hasParts ? null : (
                  <Button
                    variant="secondary"
                    size="sm"
                    title={way === 'editor' ? 'Guided setup' : 'All settings'}
                    onPress={() => unlessUnsaved(editor.current, () => setWay(way === 'editor' ? 'guided' : 'editor'))}
                  />
                )}
              </View>
            ),
          };
          if (!mayEdit)
            return (
              <UomConfiguratorWizard {...form} readOnly>
                <Strong>{productName}</Strong>
              </UomConfiguratorWizard>
            );
          return way === 'guided' ? (
            <UomConfiguratorWizard {...form} />
          ) : (
            <MasterUnitsPricingEditor {...form} outletPrices={outletPrices} />
          );
        }}
      </Loaded>
    </PlaceOf>
  );
}

// The footer's bar runs the window's whole width; the forms keep their own column.
const styles = StyleSheet.create({ body: { flex: 1, maxWidth: '100%' } });
