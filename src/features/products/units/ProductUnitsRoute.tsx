/*
 * Shows a product's units and prices for editing, either in the full editor or as guided
 * questions. The route finds the product and owns the ref to the open form, through which the page
 * asks about unsaved changes before it replaces that form. One opening state says which form is
 * shown, on which unit, and how often the units were read. Saving passes through the page, which
 * compares kept prices around the save and then leaves or opens the form again. Permissions decide
 * between editing, reading and a notice.
 */
import { useLocalSearchParams } from 'expo-router';
import { type RefObject, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { useKeptPrices } from '@/components/catalog/use-kept-prices';
import { useProductContext } from '@/components/catalog/use-product-context';
import { WhatStaysBanner } from '@/components/catalog/WhatStays';
import { Loaded } from '@/components/data';
import { Button, EmptyState, FORM_SCREEN_WIDE_MAX_WIDTH, FormScreenLayout } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { showAlert, showInfo } from '@/components/overlays/alerts';
import { PlaceOf, useProductPlace } from '@/components/place';
import { type ProductContext, routeText } from '@/lib/catalog/product-context';
import { canViewCosts } from '@/lib/catalog/product-permissions';
import { productBackHref } from '@/lib/catalog/product-routes';
import { TIER_SAVE_QUEUED_OFFLINE_MSG, type TierSaveResult } from '@/lib/catalog/tier-save';
import type { KeptPrice } from '@/lib/catalog/what-stays';
import { positiveQuantity } from '@/lib/quantities/typed';
import { catalogProductsHref } from '@/services/catalog/catalog-routes';
import { watchKeptPrices } from '@/services/catalog/workspace/kept-prices';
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
  // The productId param wins; id is used when that one gives no text.
  const productId = routeText(params.productId) || routeText(params.id);
  const editor = useRef<UnitsEditorHandle>(null);
  // Back leads to the product when there is one, otherwise to the catalog's list.
  const goBack = useSafeBackHandler(productId ? productBackHref(productId, context) : catalogProductsHref());
  // The product's id is also the key of ProductUnits, so another product mounts it anew and no
  // opening or count carries over from the last one.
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
        <ProductUnits key={productId} {...{ productId, context, editor, goBack }} unitId={routeText(params.unit)} />
      ) : (
        <EmptyState icon="cube-outline" title="Select a product to configure its units." />
      )}
    </FormScreenLayout>
  );
}

const UNITS_SAVED = 'Unit settings saved successfully.';

interface Opening {
  way: 'editor' | 'guided';
  unitId?: string;
  /** Which of the unit's prices was asked for. */
  price?: KeptPrice['kind'];
  /**
   * Part of the key under which the units are read: the first opening reads under "1", the next
   * under "2".
   */
  times: number;
}

interface ProductUnitsProps {
  productId: string;
  context: ProductContext | null;
  editor: RefObject<UnitsEditorHandle | null>;
  goBack(): void;
  /** The unit whose fields were asked for. */
  unitId?: string;
}

function ProductUnits({ productId, context, editor, goBack, unitId }: ProductUnitsProps) {
  const { can, loading } = usePermission();
  const kept = useKeptPrices(context, productId);
  const atOldPrice = (id?: string): Omit<Opening, 'times'> => {
    // An entry with a storeId belongs to one outlet and is passed over, since this page edits the
    // price shared by outlets without their own. Without a match the price stays undefined.
    const old = kept.find(({ uomId, storeId }) => uomId === id && !storeId);
    return { way: 'editor', unitId: id, price: old?.kind };
  };
  // Each opening reads the units anew.
  const [opening, setOpening] = useState<Opening>({ ...atOldPrice(unitId), times: 1 });
  const { way } = opening;
  /** How often another unit was asked for while something was unsaved. */
  const [led, setLed] = useState(0);
  const units = useEditableUnits(productId, context, String(opening.times));
  // Until the units are loaded, the place is worked out from the context alone.
  const place = useProductPlace(context, units.data?.listings, units.data?.currencyCode);
  // The opening is replaced as a whole, so a unit or price that isn't given is cleared, and the
  // raised count makes the units be read again.
  const open = (how: Omit<Opening, 'times'>) => setOpening(({ times }) => ({ ...how, times: times + 1 }));

  function changeUnit(id: string) {
    // A form with unsaved changes that already has the unit can stay open. In the other cases,
    // also when no form is mounted, the opening is replaced, but unlessUnsaved gets to ask first.
    if (way !== 'editor' || !editor.current?.hasUnsavedChanges() || !editor.current.hasUnit(id))
      return unlessUnsaved(editor.current, () => open(atOldPrice(id)));
    // The count of openings stays as it is: raising it would read the units again and put the
    // unsaved draft at risk.
    setOpening({ ...opening, ...atOldPrice(id) });
    // Asking twice for the same unit gives an equal opening, so this count is what tells the
    // editor of the second request.
    setLed(led + 1);
  }

  /** Whoever has more to do here stays. */
  function confirmSave({ status }: TierSaveResult, stays: readonly KeptPrice[]) {
    const isQueued = status === 'queued_offline';
    // With the save confirmed and no price left behind, the message is followed by going back.
    if (!isQueued && stays.length === 0) return showInfo('Saved', UNITS_SAVED, goBack);
    // The form opens again on the same unit with units read after the save. No price is passed, so
    // none is singled out this time.
    open({ way, unitId: opening.unitId });
    showAlert('Saved', isQueued ? TIER_SAVE_QUEUED_OFFLINE_MSG : UNITS_SAVED);
  }

  return (
    <PlaceOf place={place}>
      {context && kept.length > 0 ? (
        <View style={styles.banner}>
          <WhatStaysBanner
            context={context}
            productId={productId}
            kept={kept}
            onChangeUnit={changeUnit}
            onFollowed={units.retry}
          />
        </View>
      ) : null}
      <Loaded from={units} what="the units">
        {({ draft, save, productName, outletPrices, permissions }) => {
          // What came with the units takes precedence, even when it is false; the general
          // permission is asked just when there is nothing there.
          const mayEdit = permissions?.canUpdateProduct ?? can('products', 'update');
          // The units come with their costs.
          const seesCosts = permissions?.canViewCosts ?? canViewCosts(can);
          // While permissions still load, nothing is shown, so the notice doesn't flash up for
          // someone who turns out to have access.
          if (!mayEdit && !seesCosts)
            return loading ? null : (
              <EmptyState icon="lock-closed-outline" title="Ask a manager to change units and prices." />
            );
          // The guided questions ask how many base units a pack holds.
          const hasParts = draft.packs.some(({ qty }) => (positiveQuantity(qty) ?? 1) < 1);
          // Both forms take these props, so saving, cancelling and the heading work alike in them.
          // The button that switches forms is left out when a pack holds less than one base unit,
          // such as 0.5; a quantity that can't be read counts as 1 and doesn't hide it.
          const form: UnitsFormProps = {
            handle: editor,
            initialDraft: draft,
            onSave: async (draft) => {
              // This has to come before the save, because the function it returns is called
              // afterwards to tell which prices stayed.
              const sinceSave = await watchKeptPrices(context, productId);
              const result = await save(draft);
              const stays = await sinceSave();
              if (result.status !== 'rejected') confirmSave(result, stays);
              // The form gets the result in any case; after a rejected save it is the sole sign,
              // as no message is shown here.
              return result;
            },
            // Outside a store context the id is undefined, and askForAllOutlets then agrees
            // without asking.
            onNewPrices: () => askForAllOutlets(context?.kind === 'store' ? context.storeId : undefined),
            onCancel: goBack,
            doneLabel: kept.length > 0 ? 'Done' : undefined,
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
                    onPress={() =>
                      unlessUnsaved(editor.current, () => open({ way: way === 'editor' ? 'guided' : 'editor' }))
                    }
                  />
                )}
              </View>
            ),
          };
          // Whoever may see costs but not edit gets the guided form for reading, whichever way was
          // opened. The children given here replace those in the props, and with them the button
          // that switches forms.
          if (!mayEdit)
            return (
              <UomConfiguratorWizard {...form} readOnly>
                <Strong>{productName}</Strong>
              </UomConfiguratorWizard>
            );
          return way === 'guided' ? (
            <UomConfiguratorWizard {...form} />
          ) : (
            <MasterUnitsPricingEditor
              {...form}
              outletPrices={outletPrices}
              openUnitId={opening.unitId}
              openPrice={opening.price}
              led={led}
            />
          );
        }}
      </Loaded>
    </PlaceOf>
  );
}

// The footer's bar runs the window's whole width; the forms keep their own column.
const styles = StyleSheet.create({
  body: { flex: 1, maxWidth: '100%' },
  banner: {
    width: '100%',
    maxWidth: FORM_SCREEN_WIDE_MAX_WIDTH + 32,
    alignSelf: 'center',
    paddingHorizontal: 16,
    paddingBottom: 12,
  },
});
