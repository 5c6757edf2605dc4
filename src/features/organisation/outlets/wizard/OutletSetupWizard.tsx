/*
 * Leads through the setup of an outlet step by step and saves the whole draft at the end. The
 * draft lives in the outlet configuration; on each render it is joined with the library into one
 * view object, which the current step draws and whose callbacks write back to the draft. Continue
 * asks whether the step's needs are met, then opens the next step or, on the last, checks and
 * saves. The foot bar shows whatever stands in the way. Creating a catalog is the exception to
 * saving at the end: it is sent at once, and the draft then picks it.
 */
import { useRouter } from 'expo-router';
import { useState } from 'react';
import { ActivityIndicator, ScrollView, StyleSheet, View } from 'react-native';
import { Subject } from '@/components/base/use-meant-press';
import { useServerData } from '@/components/data';
import { EmptyState } from '@/components/kit';
import { askToDrop } from '@/components/navigation/use-leave-question';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { CreateCatalogModal } from '@/components/organisation/dialogs/CreateCatalogModal';
import { DemoPrimaryButton, demoHub } from '@/components/organisation/form';
import { useMerchantRights } from '@/components/organisation/navigation/use-places';
import { showAlert } from '@/components/overlays/alerts';
import {
  activeListingCountAtOutlet,
  type CatalogCount,
  OUTLET_WIZARD_STEPS,
  outletWizardStepIndex,
  toWizardCatalogOption,
  toWizardSupplierOption,
  toWizardWarehouseOption,
  type WizardStep,
  wizardContinueBlock,
} from '@/lib/organisation/outlet-wizard';
import { messageOr } from '@/lib/values/error-message';
import { createMerchantCatalog, getCatalogDetail, getMerchantCatalog } from '@/services/catalog/business-api-service';
import { addProductMasterHref } from '@/services/catalog/catalog-routes';
import type { OutletLibrary, OutletSummary } from '@/services/organisation/outlets';
import { useThemeColor } from '@/theme/theme-store';
import { OUTLET_UNSAVED, useOutletConfiguration } from '../editor';
import { FootBar } from '../FootBar';
import { QuietButton } from '../fields';
import { useOutletRights } from '../rights';
import { outletSaveFault } from '../save';
import { toggled } from '../tabs/WarehousesTab';
import { StepStrip } from './StepStrip';
import {
  CatalogStep,
  OperationsStep,
  OutletStep,
  ProductsStep,
  ReviewStep,
  WarehouseStep,
  type WizardView,
} from './steps';

/**
 * Shared by the content and the foot bar, so that their edges line up on a wide screen.
 */
const WIDTH = 800;

/**
 * `satisfies` makes the compiler ask for a component for each step, so a step added to the type
 * without one fails to build, while every entry keeps its exact type.
 */
const VIEWS = {
  outlet: OutletStep,
  catalog: CatalogStep,
  products: ProductsStep,
  warehouse: WarehouseStep,
  operations: OperationsStep,
  review: ReviewStep,
} satisfies Record<WizardStep, unknown>;

/**
 * Only this many products are fetched as examples; the count shown comes from the answer's total
 * and isn't limited by it.
 */
const SAMPLES = 5;

interface OutletSetupWizardProps {
  merchantId: string;
  outlet: OutletSummary;
  library: OutletLibrary;
  /**
   * Called on both kinds of retry and after a catalog was created, when the library in hand may no
   * longer be right.
   */
  onLibraryChanged: () => void;
  /** After saving, and when somebody leaves it for later. */
  onClose: () => void;
}

/** From a new outlet to one that can sell. Nothing is saved before its end. */
export function OutletSetupWizard({ merchantId, outlet, library, onLibraryChanged, onClose }: OutletSetupWizardProps) {
  const router = useRouter();
  const colors = useThemeColor();
  const rights = useOutletRights(outlet);
  const { can } = useMerchantRights();
  const config = useOutletConfiguration(merchantId, outlet.id);
  const [step, setStep] = useState<WizardStep>('outlet');
  // Index of the furthest step opened so far. It only grows, so going back doesn't take the check
  // marks away.
  const [reached, setReached] = useState(0);
  // The message in the foot bar. Changing step, form or warehouses clears it, since any of these
  // may have settled what it complains about.
  const [block, setBlock] = useState<string | null>(null);
  const [isSaving, setIsSaving] = useState(false);
  const [isCreating, setIsCreating] = useState(false);
  const screenExists = useScreenExists();
  const { saved, edited } = config;
  // An empty string while the draft isn't loaded or no catalog is chosen.
  const catalogId = edited?.form.catalogId ?? '';
  const savedCatalogId = saved?.form.catalogId ?? '';

  // Follows the catalog chosen in the draft. The catalog is part of the key, so choosing another
  // asks for that one's products.
  const products = useServerData(catalogId && `wizard-products:${catalogId}`, () =>
    getMerchantCatalog(merchantId, { catalogId, limit: SAMPLES }),
  );
  // Follows the saved catalog instead, because what is on sale at this outlet now depends on what
  // was saved, not on a choice still in the draft.
  const detail = useServerData(savedCatalogId && `wizard-catalog:${savedCatalogId}`, () =>
    getCatalogDetail(merchantId, savedCatalogId),
  );

  /** What was chosen so far stays. */
  const readAgain = () => {
    onLibraryChanged();
    if (!saved) return;
    void config.load(saved).catch((error) => setBlock(messageOr(error, 'Could not load outlet.')));
  };

  // The wizard can't go on without assignments, catalogs and warehouses. Suppliers, tenders and
  // delivery may be unread: the view passes those on as null or false and their steps offer a
  // retry.
  const isUnread = saved?.unread.includes('assets') || !library.catalogs || !library.warehouses;
  if (!saved || !edited || isUnread) {
    // The configuration's own error comes first. Without either failure the outlet is still
    // loading, and the spinner shows.
    const failure =
      config.error ?? (saved && isUnread ? 'The outlet’s catalog and warehouses couldn’t be read.' : null);
    return failure ? (
      <EmptyState
        icon="alert-circle-outline"
        title={failure}
        actionLabel="Try again"
        onAction={() => {
          // Library and configuration are both read again, as either may be what is missing.
          onLibraryChanged();
          void config.loadOrTell();
        }}
      />
    ) : (
      <ActivityIndicator color={demoHub.brand600} accessibilityLabel="Loading the outlet" style={styles.content} />
    );
  }

  const catalogs = (library.catalogs ?? []).map(toWizardCatalogOption);
  const warehouses = (library.warehouses ?? []).filter((place) => place.is_active).map(toWizardWarehouseOption);
  // Joins the draft's choices with the options they refer to. The strip, the check before
  // continuing and the steps all work from this one object, so they agree on which step is open.
  const selection = { catalogId, catalogs, warehouseIds: edited.warehouseIds, warehouses };
  // An outlet sells from one catalog, so it has nothing of the others on sale.
  const countOf = ({ id, productCount }: (typeof catalogs)[number]): CatalogCount => ({
    products: productCount,
    activeHere: id === savedCatalogId ? activeListingCountAtOutlet(detail.data ?? null, outlet.id) : 0,
  });

  // Going back from index 4 to index 1 leaves the furthest at 4; going on to 5 raises it.
  const openStep = (next: WizardStep) => {
    setBlock(null);
    setStep(next);
    setReached((furthest) => Math.max(furthest, outletWizardStepIndex(next)));
  };
  const finish = async () => {
    // Checked before the saving state is set, so a fault leaves the buttons usable and sends
    // nothing.
    const fault = outletSaveFault(edited, rights.canUpdateSettings);
    if (fault) return setBlock(fault);
    setIsSaving(true);
    try {
      // A save that gives a falsy answer without throwing keeps the wizard open with the draft in
      // it.
      if (await config.save(rights)) onClose();
    } catch (error) {
      setBlock(messageOr(error, 'Could not save.'));
    }
    setIsSaving(false);
  };
  const index = outletWizardStepIndex(step);
  // Undefined on the last step, which turns the button into "Save and finish" and makes going on
  // save.
  const next = OUTLET_WIZARD_STEPS[index + 1];
  // The check runs on the last step too, before `finish` looks for faults of its own.
  const goOn = () => {
    const missing = wizardContinueBlock(step, selection);
    if (missing) setBlock(missing);
    else if (next) openStep(next.key);
    else void finish();
  };
  const goBack = async () => {
    // On the first step the index is -1 and finds nothing, so the button means leaving; only a
    // dirty draft brings the question first.
    const previous = OUTLET_WIZARD_STEPS[index - 1];
    if (previous) openStep(previous.key);
    else if (!config.isDirty || (await askToDrop(OUTLET_UNSAVED))) onClose();
  };
  // Gives undefined, not a function that does nothing, because the steps leave out a button whose
  // callback is missing.
  const wayTo = (screen: string) =>
    rights.canUpdateSettings && screenExists(screen) ? () => router.push(screen) : undefined;

  // `saved` decides what could be read and `edited` holds the values, so something unread goes out
  // as null or false here even though the draft has a value for it.
  const view: WizardView = {
    outletName: edited.form.displayName,
    outletCode: edited.form.code,
    form: edited.form,
    selection,
    suppliers: library.suppliers?.map(toWizardSupplierOption) ?? null,
    supplierIds: edited.supplierIds,
    posPayments: saved.unread.includes('tenders') ? null : edited.posPayments,
    isShippingRead: !saved.unread.includes('delivery'),
    counts: Object.fromEntries(catalogs.map((catalog) => [catalog.id, countOf(catalog)])),
    isCounting: detail.status === 'loading',
    products: {
      state: products.data ? 'ready' : products.status === 'loading' ? 'loading' : 'failed',
      count: products.data?.total ?? 0,
      names: (products.data?.products ?? []).map(({ name }) => name),
    },
    onStepChange: openStep,
    onFormChange: (form) => {
      setBlock(null);
      config.change(form);
    },
    onToggleWarehouse: (id) => {
      setBlock(null);
      config.set({ warehouseIds: toggled(edited.warehouseIds, id) });
    },
    onToggleSupplier: (id) => config.set({ supplierIds: toggled(edited.supplierIds, id) }),
    // Only the entry that was pressed is copied with its state flipped; order and the other
    // entries stay.
    onPosPaymentToggle: (id) =>
      config.set({
        posPayments: edited.posPayments.map((one) => (one.id === id ? { ...one, enabled: !one.enabled } : one)),
      }),
    onRetry: products.retry,
    onReadAgain: readAgain,
    onAdd:
      rights.canEditProducts && catalogId
        ? () => router.push(addProductMasterHref(catalogId, merchantId, outlet.id))
        : undefined,
    onImport:
      rights.canEditProducts && wayTo('/merchant/bulk')
        ? () => router.push({ pathname: '/merchant/bulk', params: { merchantId, catalogId, storeId: outlet.id } })
        : undefined,
    onCreateCatalog: rights.canEditProducts ? () => setIsCreating(true) : undefined,
    onCreateWarehouse: can('warehouse', 'create') ? wayTo('/merchant/warehouses/create') : undefined,
    onCreateSupplier: wayTo('/merchant/suppliers/new'),
  };
  const StepView = VIEWS[step];
  // The scroll view is keyed by step, so each step begins at its top instead of where the last one
  // was scrolled to.
  return (
    <View style={[styles.page, { backgroundColor: colors.backgroundSoft }]}>
      <ScrollView key={step} keyboardShouldPersistTaps="handled" contentContainerStyle={styles.content}>
        <StepStrip current={step} reached={reached} selection={selection} onStepChange={openStep} />
        <StepView {...view} />
      </ScrollView>
      <FootBar problem={block} maxWidth={WIDTH}>
        <View style={styles.buttons}>
          <QuietButton label={index === 0 ? 'Later' : 'Back'} disabled={isSaving} onPress={() => void goBack()} />
          <Subject value={step}>
            <DemoPrimaryButton
              label={isSaving ? 'Saving…' : next ? 'Continue' : 'Save and finish'}
              disabled={isSaving || config.isCatchingUp}
              onPress={goOn}
            />
          </Subject>
        </View>
      </FootBar>
      <CreateCatalogModal
        visible={isCreating}
        onClose={() => setIsCreating(false)}
        onCreate={async (draft) => {
          try {
            // The new id is known only once the call returns, so the library is told first and the
            // draft picks the catalog after it; a failed call does neither.
            const { id } = await createMerchantCatalog(merchantId, draft);
            onLibraryChanged();
            config.change({ catalogId: id });
          } catch (error) {
            showAlert('Catalog not created', messageOr(error, 'Could not create this catalog.'));
            // Thrown on after the alert, so the modal's promise rejects and a failure can be told
            // from a success.
            throw error;
          }
        }}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1 },
  buttons: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  content: { width: '100%', maxWidth: WIDTH, alignSelf: 'center', gap: 16, padding: 16, paddingBottom: 32 },
});
