/**
 * Fixes the order of the wizard's steps and the wording tied to each. The order of this array is
 * also what decides which chips lead back, so moving an entry changes both the flow and the
 * navigation.
 */
export const CREATE_WIZARD_STEPS = ['capture', 'about', 'pricing', 'uom', 'stock'] as const;
export type CreateWizardStep = (typeof CREATE_WIZARD_STEPS)[number];
export type WaysToSell = 'ask' | 'single' | 'multi';

/**
 * Only the stock step has no next text, which makes createProductNextLabel choose one for it.
 */
export const STAGES: Record<CreateWizardStep, { chip: string; title: string; next?: string }> = {
  capture: { chip: 'Capture', title: 'Capture · optional', next: 'Skip to About' },
  about: { chip: 'About', title: 'About this product', next: 'Next: Price' },
  pricing: { chip: 'Pricing', title: 'Set the price', next: 'Next: Ways to sell' },
  uom: { chip: 'Ways to sell', title: 'Ways to sell', next: 'Continue' },
  stock: { chip: 'Opening stock', title: 'Opening stock' },
};

export const CREATE_PRODUCT_WAYS_TO_SELL_CHIPS = [
  { id: 'single', label: 'One size', title: 'I only sell one size', body: 'The unit you priced is enough.' },
  {
    id: 'multi',
    label: 'Different sizes',
    title: 'I sell this in different ways',
    body: 'Cartons, trays, packs, and other sizes.',
  },
] as const;

/**
 * The position in the full list, including 'capture' even when the wizard leaves that step out.
 * Comparisons still hold, because leaving out a step doesn't reorder the rest.
 */
const placeOf = (step: CreateWizardStep) => CREATE_WIZARD_STEPS.indexOf(step);

/** Only the way back is free: going on checks and saves. */
export const canSelectCreateProductStageChip = (current: CreateWizardStep, chip: CreateWizardStep): boolean =>
  placeOf(chip) < placeOf(current);

/**
 * On the stock step with stock to save, a width of 399 gives "Save" and 400 gives "Save and
 * finish". Without stock to save it is "Finish" at either width.
 */
export function createProductNextLabel(step: CreateWizardStep, savesStock: boolean, windowWidth: number): string {
  const save = windowWidth < 400 ? 'Save' : 'Save and finish';
  return STAGES[step].next ?? (savesStock ? save : 'Finish');
}

/**
 * A saved product gets the same hint on every step, so the step matters only before the first
 * save.
 */
export function createProductPersistHint(step: CreateWizardStep, isSaved: boolean): string {
  if (isSaved) return 'Product saved';
  return step === 'about' ? 'Validates only — saves on Pricing Next' : 'Saves on Pricing Next';
}
