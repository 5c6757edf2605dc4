import { useRef, useState } from 'react';
import { usePermission } from '@/components/access/use-permission';
import { useLocalData } from '@/components/data';
import { showAlert, showError } from '@/components/overlays/alerts';
import { showSuccessToast } from '@/components/overlays/toast';
import { useOneAtATime } from '@/components/stock/use-one-at-a-time';
import { classifyProductSaveError, USE_NEW_SKU_ACTION_LABEL } from '@/lib/catalog/save-errors';
import type { FormProblem } from '@/lib/catalog/unit-editing/draft-problems';
import { pickDefaultBaseUnit } from '@/lib/catalog/unit-editing/unit-choices';
import type { UnitsDraft } from '@/lib/catalog/unit-editing/units-draft';
import { productService } from '@/services/catalog/product-service';
import { saveUnitsDraft } from '@/services/catalog/units/edit-units';
import { unlessUnsaved } from '../units/unless-unsaved';
import { useUnitPool } from '../units/use-unit-pool';
import type { UnitsEditorHandle } from '../units/use-units-form';
import {
  findConnectionProblem,
  INVALID_OPENING_QUANTITY,
  loadOpeningPlaces,
  noPlaceProblem,
  saveOpeningStock,
} from './opening-stock';
import {
  EMPTY_PRODUCT_FORM,
  type ProductForm,
  validateAboutProductFields,
  validatePricingFields,
} from './product-form';
import { type SavedProduct, saveProduct } from './save-product';
import { useProductHome } from './use-product-home';
import { useProductPhoto } from './use-product-photo';
import { type CreateWizardStep, previousCreateWizardStep, type WaysToSell } from './wizard-steps';

const tell = ({ title, message }: FormProblem) => showError(title, message);

/** The wizard's state and what its buttons do. The product is written on leaving the Pricing step. */
export function useCreateWizard(storeId: string, leave: () => void) {
  const { can } = usePermission(storeId);
  const whereabouts = useProductHome(storeId);
  const { home } = whereabouts;
  const pool = useUnitPool();
  const photo = useProductPhoto();
  const [isSaving, run] = useOneAtATime();
  const editor = useRef<UnitsEditorHandle>(null);
  const [step, setStep] = useState<CreateWizardStep>('about');
  const [form, setForm] = useState(EMPTY_PRODUCT_FORM);
  const [saved, setSaved] = useState<SavedProduct | null>(null);
  const [ways, setWays] = useState<WaysToSell>('ask');
  const [quantity, setQuantity] = useState(0);
  const [placeId, setPlaceId] = useState<string | null>(null);
  const [isFinished, setIsFinished] = useState(false);
  const places = useLocalData(`${storeId}:${home.merchantId}`, ['inventory_locations'], () => loadOpeningPlaces(home));
  const place = places.data?.find(({ id }) => id === placeId) ?? places.data?.[0];
  const recordsStock = can('inventory', 'adjust') && home.listAtStore;
  const change = (fields: Partial<ProductForm>) => setForm((typed) => ({ ...typed, ...fields }));

  async function checkAbout() {
    const problem = validateAboutProductFields(form);
    if (problem) return tell(problem);
    // Only for its refusal of a taken code: blank ones are made up when the product is written.
    await productService.resolveCreateIdentifiers({ ...home, ...form, excludeProductId: saved?.id });
    change({ unit: form.unit ?? pickDefaultBaseUnit(pool, form.name) });
    setStep('pricing');
  }

  async function savePricing() {
    const problem = validatePricingFields(form);
    if (problem) return tell(problem);
    const product = await saveProduct(form, home, saved);
    setSaved(product);
    setForm(product.form);
    await photo.attachPrimaryImageIfNeeded(product.id, storeId, form.name.trim());
    setStep('uom');
  }

  async function saveWaysToSell() {
    if (ways === 'ask') showAlert('How do you sell this?', 'Pick one size, or different sizes like cartons and packs.');
    else if (ways === 'single') setStep('stock');
    else await editor.current?.save();
  }

  /** The editor can change what the Pricing step shows. */
  async function saveUnits(productId: string, draft: UnitsDraft) {
    const result = await saveUnitsDraft(productId, draft, null);
    const priced = { ...form, unit: draft.base.unit, price: draft.base.sellPrice, cost: draft.base.buyCost };
    setForm(priced);
    setSaved({ id: productId, form: priced });
    return result;
  }

  async function saveStock() {
    if (!saved || !recordsStock || quantity === 0) return finish();
    if (!(quantity > 0)) return tell(INVALID_OPENING_QUANTITY);
    if (!place) return tell(noPlaceProblem(places.status === 'loading'));
    const problem = await findConnectionProblem(place);
    if (problem) return tell(problem);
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

  function showFailure(error: unknown) {
    const { title, message, canAllocateSku } = classifyProductSaveError(error, 'The product could not be saved.');
    const newSku = { text: USE_NEW_SKU_ACTION_LABEL, onPress: () => change({ sku: '' }) };
    showAlert(title, message, [...(canAllocateSku ? [newSku] : []), { text: 'OK' }]);
  }

  function next() {
    const leaveStep = { about: checkAbout, pricing: savePricing, uom: saveWaysToSell, stock: saveStock }[step];
    if (!isFinished) run(leaveStep).catch(showFailure);
  }

  function chooseWays(choice: WaysToSell) {
    unlessUnsaved(editor.current, () => {
      setWays(choice);
      if (choice === 'single') setStep('stock');
    });
  }

  function goBackTo(earlier: CreateWizardStep) {
    unlessUnsaved(editor.current, () => {
      setQuantity(0);
      setStep(earlier);
    });
  }

  function back() {
    const previous = previousCreateWizardStep(step);
    if (step === 'uom' && ways === 'multi') chooseWays('ask');
    else if (previous) goBackTo(previous);
    else leave();
  }

  const isBusy = isSaving || isFinished;
  return {
    ...{ step, form, saved, ways, whereabouts, pool, photo, isSaving, isBusy, editor },
    ...{ next, back, goBackTo, finish, chooseWays, saveUnits },
    onUnitsSaved: () => setStep('stock'),
    formStep: { form, disabled: isBusy, onChange: change, onSubmit: next },
    stock: { isAllowed: recordsStock, quantity, setQuantity, places, place, setPlaceId },
  };
}

export type CreateWizard = ReturnType<typeof useCreateWizard>;
