/*
 * Runs the product wizard: it keeps the typed form, the current step and the last saved version,
 * and hands the screens one object of state and actions. Next looks up the handler of the current
 * step, which checks, saves where needed and then moves on. The product is written on leaving
 * pricing, and the units and opening stock steps build on its id. A handler that throws ends in
 * one shared alert and leaves the person on the same step. Packs, photo and captured details join
 * the flow through the same state.
 */
import { router, useLocalSearchParams } from 'expo-router';
import { useRef, useState } from 'react';
import { usePermission } from '@/components/access/use-permission';
import { useLocalData } from '@/components/data';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { useLeaveQuestion } from '@/components/navigation/use-leave-question';
import { showAlert, showError } from '@/components/overlays/alerts';
import { showSuccessToast } from '@/components/overlays/toast';
import { classifyProductSaveError, USE_NEW_SKU_ACTION_LABEL } from '@/lib/catalog/save-errors';
import type { FormProblem } from '@/lib/catalog/unit-editing/draft-problems';
import { pickDefaultBaseUnit, unitChoiceNamed } from '@/lib/catalog/unit-editing/unit-choices';
import type { UnitsDraft } from '@/lib/catalog/unit-editing/units-draft';
import type { PackagingPlanSummary } from '@/lib/intake/evidence';
import { isOutermostUnit } from '@/lib/intake/packaging-text';
import { type BulkProductRow, isDefaultUom } from '@/lib/intake/row';
import { isSame } from '@/lib/values/changes';
import { PhotoIdNeededError } from '@/services/access/auth/identity';
import { productService } from '@/services/catalog/product-service';
import { saveUnitsDraft } from '@/services/catalog/units/edit-units';
import { loadOpeningPlaces } from '@/services/stock/opening-places';
import { useAuthStore } from '@/stores/auth-store';
import { unlessUnsaved } from '../units/unless-unsaved';
import { useUnitPool } from '../units/use-unit-pool';
import type { UnitsEditorHandle } from '../units/use-units-form';
import { captureAboutPrefill, capturedPackaging } from './capture/captured-product';
import { useProductCapture } from './capture/use-product-capture';
import { findConnectionProblem, INVALID_OPENING_QUANTITY, noPlaceProblem, saveOpeningStock } from './opening-stock';
import {
  EMPTY_PRODUCT_FORM,
  type ProductForm,
  validateAboutProductFields,
  validatePricingFields,
} from './product-form';
import { type SavedProduct, saveProduct } from './save-product';
import { useProductHome } from './use-product-home';
import { useProductPhoto } from './use-product-photo';
import { CREATE_WIZARD_STEPS, type CreateWizardStep, type WaysToSell } from './wizard-steps';

/**
 * Handlers end with `return tell(problem)`: the step stops there without throwing, so the person
 * sees this message and not the general failure alert.
 */
const tell = ({ title, message }: FormProblem) => showError(title, message);

/** The wizard's state and what its buttons do. The product is written on leaving the Pricing step. */
export function useCreateWizard(storeId: string, takesPhotos: boolean, leave: () => void) {
  const { can } = usePermission(storeId);
  // The Control Centre leads here from the set-up of one outlet, which is then to sell the product.
  const { storeId: namedId } = useLocalSearchParams<{ storeId?: string }>();
  // Kept in state so that it stays the same for the life of the screen. It is what an unsaved form
  // is compared with, so an outlet ticked by the route doesn't count as a change made by the
  // person.
  const [blank] = useState<ProductForm>({ ...EMPTY_PRODUCT_FORM, alsoListAtStoreIds: namedId ? [namedId] : [] });
  const [form, setForm] = useState(blank);
  const whereabouts = useProductHome(storeId, form.alsoListAtStoreIds);
  const { home } = whereabouts;
  const pool = useUnitPool();
  const userId = useAuthStore((auth) => auth.user?.id);
  const outletName = useAuthStore((auth) => auth.selectedStore?.name);
  const photo = useProductPhoto();
  const [isSaving, run] = useOneAtATime();
  const editor = useRef<UnitsEditorHandle>(null);
  // Without photos, a user or a merchant there is no draft key. Otherwise the parts are joined
  // with colons, as in "u1:m1:wizard:master", which keeps drafts apart by user, merchant and place
  // of work.
  const draftOf = takesPhotos && userId && home.merchantId ? [userId, home.merchantId] : null;
  const capture = useProductCapture(
    draftOf && [...draftOf, 'wizard', whereabouts.isMaster ? 'master' : storeId].join(':'),
    {
      merchantId: home.merchantId ?? '',
      storeId,
    },
  );
  // Without photos there is nothing to do on the first step.
  const steps = CREATE_WIZARD_STEPS.filter((each) => takesPhotos || each !== 'capture');
  const [step, setStep] = useState<CreateWizardStep>(takesPhotos ? 'capture' : 'about');
  const [saved, setSaved] = useState<SavedProduct | null>(null);
  const [ways, setWays] = useState<WaysToSell>('ask');
  const [appliedCapture, setAppliedCapture] = useState<string>();
  const [packs, setPacks] = useState<PackagingPlanSummary | null>(null);
  const [quantity, setQuantity] = useState(0);
  const [placeId, setPlaceId] = useState<string | null>(null);
  const [isFinished, setIsFinished] = useState(false);
  const places = useLocalData(`${storeId}:${home.merchantId}`, ['inventory_locations'], () =>
    loadOpeningPlaces(storeId, home.merchantId),
  );
  // One that was chosen and is gone is never taken for another.
  const place = placeId ? places.data?.find(({ id }) => id === placeId) : places.data?.[0];
  // Opening stock needs both the right to adjust inventory and a product that will be listed at
  // this outlet. When either is missing, the last step just finishes.
  const recordsStock = can('inventory', 'adjust') && home.listAtStore;
  // Before the first save the form is compared with the blank one, afterwards with the version
  // last saved. A picked photo counts only before that save, because leaving the pricing step
  // tries to attach it.
  const isUnsaved = !isSame(form, saved?.form ?? blank) || (!saved && photo.uri !== null);
  const message = saved ? 'Your last changes aren’t saved yet.' : 'This product isn’t saved yet.';
  /** The next product begins without them. */
  const emptyPhotos = () =>
    void capture?.empty().catch((error) => console.warn('[CreateProductWizard] The photos stay in their draft', error));
  useLeaveQuestion({ isAsked: isUnsaved, message, drop: emptyPhotos });
  // Merges into the latest form and not the one of this render, so two changes made in a row don't
  // overwrite each other.
  const change = (fields: Partial<ProductForm>) => setForm((typed) => ({ ...typed, ...fields }));

  /** A product that comes in packs is sold in them too, unless the person says otherwise. */
  function takePacks(plan: PackagingPlanSummary) {
    setPacks(plan);
    setWays('multi');
  }

  // Fills the form from a captured row. A unit that is already chosen wins; otherwise the row's
  // unit is used if it is neither blank nor the default one, and else the unit stays null for
  // checkAbout to fill in. Packs are taken only with the update right, as saving them changes an
  // existing product.
  function applyCapture(row: BulkProductRow) {
    setAppliedCapture(row.extraction?.requestId);
    const unit = form.unit ?? (row.uom.trim() && !isDefaultUom(row.uom) ? unitChoiceNamed(pool, row.uom) : null);
    change({ ...captureAboutPrefill(row, form), unit });
    const levels = capturedPackaging(row, unit?.name ?? row.uom);
    if (levels && can('products', 'update')) takePacks({ levels, label: row.packaging?.text ?? '' });
  }

  // Writes nothing. The saved product's id is excluded from the code check, or a person who came
  // back to this step would be refused because of their own product's codes.
  async function checkAbout() {
    const problem = validateAboutProductFields(form);
    if (problem) return tell(problem);
    // Only for its refusal of a taken code: blank ones are made up when the product is written.
    await productService.resolveCreateIdentifiers({ ...home, ...form, excludeProductId: saved?.id });
    change({ unit: form.unit ?? pickDefaultBaseUnit(pool, form.name) });
    setStep('pricing');
  }

  // The order matters: the photo needs the id that saveProduct returns, and the draft photos are
  // emptied only after that. If saveProduct throws, none of the later lines run and the step stays
  // on pricing. A second pass hands over the earlier saved product.
  async function savePricing() {
    const problem = validatePricingFields(form);
    if (problem) return tell(problem);
    const onOffer = whereabouts.outletsToTick.map(({ id }) => id);
    // The catalog may have changed since a box was ticked. With a and b ticked and only b still on
    // offer, just b is sent.
    const alsoListAtStoreIds = form.alsoListAtStoreIds.filter((id) => onOffer.includes(id));
    const product = await saveProduct({ ...form, alsoListAtStoreIds }, home, saved);
    setSaved(product);
    setForm(product.form);
    await photo.attachPrimaryImageIfNeeded(product.id, storeId, form.name.trim());
    emptyPhotos();
    setStep('uom');
  }

  // For several sizes this only asks the editor to save. The move to the stock step comes from
  // onUnitsSaved, which the editor receives as its onSaved.
  async function saveWaysToSell() {
    if (ways === 'ask') showAlert('How do you sell this?', 'Pick one size, or different sizes like cartons and packs.');
    else if (ways === 'single') setStep('stock');
    else await editor.current?.save();
  }

  /** The editor can change what the Pricing step shows. */
  async function saveUnits(productId: string, draft: UnitsDraft) {
    const result = await saveUnitsDraft(productId, draft, null);
    // The base unit, price and cost are copied back into the form, and the same object becomes the
    // saved version. The pricing step then shows the edited values, and the form doesn't count as
    // unsaved.
    const priced = { ...form, unit: draft.base.unit, price: draft.base.sellPrice, cost: draft.base.buyCost };
    setForm(priced);
    setSaved({ id: productId, form: priced });
    setPacks(null);
    return result;
  }

  // A quantity of 0 means there is no opening stock, so the wizard finishes without a stock
  // record.
  async function saveStock() {
    if (!saved || !recordsStock || quantity === 0) return finish();
    // Written as a negation so that NaN is refused along with negative numbers; `quantity <= 0`
    // would let NaN through.
    if (!(quantity > 0)) return tell(INVALID_OPENING_QUANTITY);
    if (!place) return tell(noPlaceProblem(places.status === 'loading'));
    const problem = await findConnectionProblem(place);
    if (problem) return tell(problem);
    // Both callbacks go to one `then`, so the error branch handles a failed stock save only and
    // not an error thrown inside finish.
    await saveOpeningStock({ storeId, productId: saved.id, place, quantity }).then(finish, (error) => {
      console.error('[CreateProductWizard] Failed to update stock:', error);
      // The stock may have moved all the same, so the step isn't offered again.
      setIsFinished(true);
      showAlert('Error', 'Stock adjustment failed. Product was created.', [
        { text: 'OK', style: 'cancel', onPress: leave },
      ]);
    });
  }

  function finish() {
    // The screen stays for a moment, and a second tap would record the stock again.
    setIsFinished(true);
    showSuccessToast(`${form.name.trim()} added`);
    leave();
  }

  // Besides OK, the alert can offer up to two ways out, depending on the error. Neither retries by
  // itself: a new SKU only blanks the field, and the person presses Next again.
  function showFailure(error: unknown) {
    const { title, message, canAllocateSku } = classifyProductSaveError(error, 'The product could not be saved.');
    const newSku = { text: USE_NEW_SKU_ACTION_LABEL, onPress: () => change({ sku: '' }) };
    // It opens above this form, which stays as it is typed.
    const photoId = { text: 'Add photo ID', onPress: () => router.push('/settings/identity') };
    const ways = [...(canAllocateSku ? [newSku] : []), ...(error instanceof PhotoIdNeededError ? [photoId] : [])];
    showAlert(title, message, [...ways, { text: 'OK' }]);
  }

  // The map only names the handlers; just the one for the current step is called. The isFinished
  // check stops a further run after the product is done, even while the screen is still visible.
  function next() {
    const leaveStep = {
      capture: async () => setStep('about'),
      about: checkAbout,
      pricing: savePricing,
      uom: saveWaysToSell,
      stock: saveStock,
    }[step];
    if (!isFinished) run(leaveStep).catch(showFailure);
  }

  // One size needs no editor and goes straight to stock. The other two choices stay on this step
  // and only change what it shows.
  function chooseWays(choice: WaysToSell) {
    unlessUnsaved(editor.current, () => {
      setWays(choice);
      if (choice === 'single') setStep('stock');
    });
  }

  // The typed form survives going back, but the opening quantity is reset and must be entered
  // again.
  function goBackTo(earlier: CreateWizardStep) {
    unlessUnsaved(editor.current, () => {
      setQuantity(0);
      setStep(earlier);
    });
  }

  const isBusy = isSaving || isFinished;
  // On the first step the index is 0, so this reads steps[-1], which is undefined, and closeStep
  // is then undefined too. Without photos that first step is 'about'.
  const previous = steps[steps.indexOf(step) - 1];

  /** Whoever calls it has asked for edited units. */
  function closeStep() {
    if (isBusy || !previous) return;
    // From the units editor, back leads to the choice of sizes first; a second press leads to
    // pricing.
    if (step === 'uom' && ways === 'multi') return setWays('ask');
    setQuantity(0);
    setStep(previous);
  }

  return {
    ...{ step, form, saved, ways, whereabouts, pool, photo, isSaving, isBusy, editor },
    ...{ next, closeStep: previous && closeStep, goBackTo, finish, chooseWays, saveUnits },
    // A carton that is sold whole comes in nothing larger.
    takePacks: can('products', 'update') && !isOutermostUnit(form.unit?.name ?? '') ? takePacks : undefined,
    ...{ steps, packs, capture, appliedCapture, applyCapture, endCapture: () => setStep('about') },
    onUnitsSaved: () => setStep('stock'),
    formStep: { form, disabled: isBusy, onChange: change, onSubmit: next },
    stock: {
      ...{ isAllowed: recordsStock, quantity, setQuantity, places, place, setPlaceId },
      // In the Control Centre nobody sees which outlet is open.
      outletName: whereabouts.isMaster ? outletName : undefined,
    },
  };
}

export type CreateWizard = ReturnType<typeof useCreateWizard>;
