/*
 * Leads a person through creating a product in steps such as capture, pricing and opening stock.
 * CreateProductWizard checks that an outlet is open and that the person may create products, then
 * mounts Wizard. The object from useCreateWizard holds the current step and the product so far,
 * and the header, the step, the preview and the footer all work on that one object. StepBody
 * chooses the form for the step, and Footer moves on through wizard.next.
 */
import { useLocalSearchParams } from 'expo-router';
import { use, useState } from 'react';
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { useProductContext } from '@/components/catalog/use-product-context';
import { Button, Card, EmptyState, FormScreenLayout, KIT_WIDE_BREAKPOINT } from '@/components/kit';
import { PageWithin } from '@/components/navigation/PageWithin';
import { InnerPageContext, leavePage, replaceWhenIdle, useSafeBackHandler } from '@/components/navigation/safe-back';
import {
  CATALOG_MASTER_WRITE_CHECKS,
  StoreCatalogSetupPrompt,
  shouldOfferCatalogWriteCta,
} from '@/components/organisation/StoreCatalogSetupPrompt';
import { showInfoToast } from '@/components/overlays/toast';
import { PlaceOf, useProductPlace } from '@/components/place';
import { useScan } from '@/components/shortcuts';
import { articleNumber } from '@/lib/intake/library';
import { catalogProductsHref, FROM_MENU } from '@/services/catalog/catalog-routes';
import { useAuthStore } from '@/stores/auth-store';
import { useThemeColor } from '@/theme/theme-store';
import { Hint, layout } from '../parts';
import { CapturedTexts, ProductCaptureStep } from './capture/ProductCaptureStep';
import { LivePreview } from './LivePreview';
import { OutletFirst } from './OutletFirst';
import { AboutStep } from './steps/AboutStep';
import { OpeningStockStep } from './steps/OpeningStockStep';
import { ProductSimplePricingStep } from './steps/ProductSimplePricingStep';
import { SizesEditor, WaysToSellChoice } from './steps/WaysToSellStep';
import { type CreateWizard, useCreateWizard } from './use-create-wizard';
import { WIZARD_MAX_WIDTH, WizardHeader } from './WizardHeader';
import { createProductNextLabel } from './wizard-steps';

export function CreateProductWizard() {
  const storeId = useAuthStore((auth) => auth.selectedStore?.id);
  const { can, loading } = usePermission();
  const context = useProductContext();
  const { from } = useLocalSearchParams<{ from?: string }>();
  // Where leaving leads: to the products of the catalog if the form was opened for one, otherwise
  // to the products tab.
  const home = context?.kind === 'catalog' ? catalogProductsHref(context.catalogId) : '/(tabs)/products';
  // Called even when the menu's way out is used instead, because a hook has to run on every
  // render.
  const goBack = useSafeBackHandler(home);
  // The Control Centre's menu put this form in its own place, and one step back would lead to a till.
  const leave = from === FROM_MENU ? () => leavePage(() => replaceWhenIdle(home)) : goBack;
  // It is open before its landing has led back to this form.
  const [isEntering, setIsEntering] = useState(false);
  // Both rights are needed; with just one of them the wizard is told that it takes no photos.
  const takesPhotos = can('product_media', 'read') && can('product_media', 'create');
  // The second condition keeps OutletFirst mounted after the store id is set. Without it the
  // wizard would replace it while it is still entering the outlet.
  if (!storeId || isEntering) return <OutletFirst onBack={leave} onEntering={setIsEntering} />;
  // The key in the next line ties the wizard to the outlet: when another one opens, it mounts anew
  // and what was entered for the first is not carried over.
  if (can('products', 'create'))
    return <Wizard key={storeId} storeId={storeId} takesPhotos={takesPhotos} leave={leave} />;
  // Reached while permissions load as well as after a refusal. The page stays blank during
  // loading, so a person who may create products does not see the refusal flash by.
  return (
    <FormScreenLayout title="Create Product" onBack={leave}>
      {loading ? null : <EmptyState icon="lock-closed-outline" title="Ask a manager to add products." />}
    </FormScreenLayout>
  );
}

function Wizard({ storeId, takesPhotos, leave }: { storeId: string; takesPhotos: boolean; leave(): void }) {
  const wizard = useCreateWizard(storeId, takesPhotos, leave);
  const colors = useThemeColor();
  // Until the product is saved there is no id for the sizes or the opening stock. In the 'uom'
  // step the choice of ways stays in view until then, and the stock step draws no form.
  const { step, saved, ways, whereabouts } = wizard;
  const { catalogs, home } = whereabouts;
  // Not found while the catalogs are missing or none is assigned; the place then gets no currency
  // from here.
  const catalog = catalogs.find(({ id }) => id === home.catalogId);
  const place = useProductPlace(useProductContext(), [], catalog?.currency_code);
  const isCapture = step === 'capture';
  // The capture step takes the full width even on a wide window, and has neither preview nor
  // footer. The other steps show the preview beside the form from the breakpoint on, and under it
  // below that.
  const isSplit = useWindowDimensions().width >= KIT_WIDE_BREAKPOINT && !isCapture;
  const header = <WizardHeader wizard={wizard} onLeave={leave} />;
  // Only an element here. It is drawn inside PageWithin, in the side pane or the bottom bar, and
  // reads InnerPageContext from that spot. Drawn outside it, Back would not get the close function
  // meant for the steps.
  const footer = <Footer wizard={wizard} leave={leave} />;
  return (
    <PlaceOf place={place}>
      <FormScreenLayout header={header} scrollable={false} maxWidth={WIZARD_MAX_WIDTH} contentStyle={layout.fill}>
        <PageWithin onClose={wizard.closeStep}>
          <View style={[layout.fill, isSplit && styles.split]}>
            <View style={styles.formPane}>
              {step === 'uom' && ways === 'multi' && saved ? (
                <SizesEditor wizard={wizard} productId={saved.id} />
              ) : (
                <FormScreenLayout key={step} embedded keyboardAvoiding={false} contentStyle={styles.body}>
                  <StepBody wizard={wizard} />
                  {isSplit || isCapture ? null : <LivePreview wizard={wizard} />}
                </FormScreenLayout>
              )}
            </View>
            {isSplit ? (
              <FormScreenLayout embedded keyboardAvoiding={false} style={styles.summaryPane} contentStyle={styles.body}>
                <LivePreview wizard={wizard} />
                {footer}
              </FormScreenLayout>
            ) : isCapture ? null : (
              <View style={[styles.bar, { backgroundColor: colors.surface, borderColor: colors.surfaceBorder }]}>
                {footer}
              </View>
            )}
          </View>
        </PageWithin>
      </FormScreenLayout>
    </PlaceOf>
  );
}

function StepBody({ wizard }: { wizard: CreateWizard }) {
  const { step, saved, whereabouts } = wizard;
  // Asked for the product's home store, which need not be the open outlet, since the catalog
  // prompt below acts on that store.
  const { loading, role, canAny } = usePermission(whereabouts.home.storeId);
  return (
    <>
      {whereabouts.lacksCatalog ? (
        <StoreCatalogSetupPrompt
          storeId={whereabouts.home.storeId}
          merchantId={whereabouts.home.merchantId}
          canAssign={shouldOfferCatalogWriteCta(loading, canAny(CATALOG_MASTER_WRITE_CHECKS), false, role)}
          onAssigned={whereabouts.setAssigned}
        />
      ) : null}
      {step === 'capture' ? <CaptureStep wizard={wizard} /> : null}
      {step === 'about' ? <CapturedTexts wizard={wizard} /> : null}
      {step === 'about' ? <AboutStep wizard={wizard} /> : null}
      {step === 'pricing' ? <ProductSimplePricingStep wizard={wizard} /> : null}
      {step === 'uom' ? <WaysToSellChoice wizard={wizard} /> : null}
      {step === 'stock' && saved ? <OpeningStockStep wizard={wizard} productId={saved.id} /> : null}
    </>
  );
}

/**
 * The scanner is listened to here as long as this step is mounted. A scanned code is written to
 * the form at once, and the toast says where it went because no barcode field is in view.
 */
function CaptureStep({ wizard }: { wizard: CreateWizard }) {
  useScan((code) => {
    const barcode = articleNumber(code);
    wizard.formStep.onChange({ barcode });
    showInfoToast(`Barcode ${barcode} goes into the next step.`);
  });
  // Photos are read for an organisation, so without its id a card stands in. It brings its own
  // button onward, because this step has no footer.
  if (wizard.whereabouts.home.merchantId) return <ProductCaptureStep wizard={wizard} />;
  return (
    <Card style={layout.stack}>
      <Hint>Capture is optional. Connect to your business to read photos, or enter the product yourself.</Hint>
      <Button size="lg" title="Skip to About" onPress={wizard.endCapture} />
    </Card>
  );
}

/**
 * Next and Skip differ in the stock step: next goes through the wizard's handling of the step,
 * while Skip calls finish directly. Skip is offered only where stock is allowed, and both it and
 * Back are disabled while the wizard is busy.
 */
function Footer({ wizard, leave }: { wizard: CreateWizard; leave(): void }) {
  const { step, stock, ways, isBusy } = wizard;
  // Back closes the inner page if the context offers a close function; otherwise it leaves the
  // whole form.
  const { close: back = leave } = use(InnerPageContext);
  const { width } = useWindowDimensions();
  // The label depends on the width as well as on the step and on whether stock may be entered, so
  // it is worked out again when the window changes size.
  const title = createProductNextLabel(step, stock.isAllowed, width);
  const size = width < KIT_WIDE_BREAKPOINT ? 'md' : 'lg';
  return (
    <View style={layout.tight}>
      <View style={layout.row}>
        <Button variant="secondary" size={size} title="Back" disabled={isBusy} onPress={back} />
        <Button
          // Without a way chosen it only says so.
          variant={step === 'uom' && ways === 'ask' ? 'secondary' : 'primary'}
          size={size}
          title={title}
          loading={isBusy}
          onPress={wizard.next}
          style={layout.fill}
        />
      </View>
      {step === 'stock' && stock.isAllowed ? (
        <Button variant="ghost" title="Skip — add stock later" disabled={isBusy} onPress={wizard.finish} />
      ) : null}
    </View>
  );
}

/**
 * The panes share the row 7 to 5, so 1200 gives 700 for the form and 500 for the summary. The
 * minWidth of 0 lets a pane shrink below its content's width; long content could otherwise push
 * the split out of proportion.
 */
const styles = StyleSheet.create({
  split: { flexDirection: 'row' },
  formPane: { flex: 7, minWidth: 0 },
  summaryPane: { flex: 5, minWidth: 0 },
  body: { gap: 12 },
  bar: { paddingHorizontal: 16, paddingVertical: 12, borderTopWidth: 1 },
});
