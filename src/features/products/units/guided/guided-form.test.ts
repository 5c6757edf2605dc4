/*
 * Runs the guided form's conversions without rendering anything. One saved draft of a bottle and a
 * crate is turned into a form, single answers are changed, and the result goes back through
 * draftFromForm to findFormProblem or on to a payload. The expected texts and cents therefore
 * cover both the form's own checks and those made on the finished draft.
 */
import { expect, it } from 'vitest';
import { buildStackFromPayload } from '@/lib/catalog/unit-editing/payload';
import { getPresetById } from '@/lib/catalog/unit-editing/presets';
import { unitChoiceNamed } from '@/lib/catalog/unit-editing/unit-choices';
import { newUnitCard, payloadFromDraft, type UnitsDraft } from '@/lib/catalog/unit-editing/units-draft';
import { draftFromForm, findFormProblem, formFromDraft, formFromPreset, type GuidedForm } from './guided-form';

const card = (name: string, more: Parameters<typeof newUnitCard>[1]) => newUnitCard(unitChoiceNamed([], name), more);
/**
 * The crate carries a minimum sale of 2, which the form has no field for; the last test relies on
 * it to show that such values survive.
 */
const BEFORE: UnitsDraft = {
  base: card('Bottle', { qty: '1', sellPrice: '5' }),
  packs: [card('Crate', { qty: '24', sellPrice: '108', buyCost: '96', minSell: '2' })],
};
const FORM = formFromDraft(BEFORE);

// The first row passes with no quantity because " bottle" normalizes to the base unit's name, so
// there is no purchase unit to check. The half bottle passes the form's own checks and is stopped
// by the draft's.
it.each<[Partial<GuidedForm>, string | undefined]>([
  [{ purchaseName: ' bottle', purchaseQty: '' }, undefined],
  [{ purchaseQty: '1' }, 'Enter how many bottles are inside one crate (more than 1).'],
  [{ purchaseCost: '' }, 'Enter the cost of one crate.'],
  [{ purchaseQty: '12' }, '"Crate" must hold as many bottles as the one you buy.'],
  [{ packs: FORM.packs.map((pack) => ({ ...pack, price: '' })) }, 'Set a sell price for "Crate".'],
  [
    { baseName: 'Carton', purchaseName: '', packs: FORM.packs.map((pack) => ({ ...pack, name: 'Half Crate' })) },
    'One carton holds several of "Half Crate". Add it under "All settings".',
  ],
  [
    { packs: FORM.packs.map((pack) => ({ ...pack, name: 'Half bottle', qty: '2', price: '2.50' })) },
    'One Half bottle can’t hold 2 Bottles and cost less than one. Check its size and both prices. What isn’t asked here is under "All settings".',
  ],
])('with %j says %s', (typed, message) => {
  const form = { ...FORM, ...typed };
  expect(findFormProblem(form, draftFromForm(form, BEFORE, []))?.message).toBe(message);
});

it.each([
  ['GHS', '3.00'],
  ['XOF', ''],
])('an example has Ghana’s prices: in %s "%s"', (currency, price) => {
  const water = getPresetById('mineral-water');
  expect(water && formFromPreset(water, currency)).toMatchObject({ basePrice: price, packs: [{ qty: '24' }, {}] });
});

it('keeps what it doesn’t ask, and sells nothing that is only bought', () => {
  // 2,880 for 960 bottles is 288000 / 960 = 300 cents for one bottle. The pallet takes over the
  // buying, so the crate loses it.
  const draft = draftFromForm(
    { ...FORM, purchaseName: 'Pallet', purchaseQty: '960', purchaseCost: '2,880' },
    BEFORE,
    [],
  );
  expect(buildStackFromPayload(payloadFromDraft(draft, ({ name }) => name))).toMatchObject([
    { uom_id: 'Bottle', sell_price_cents: 500, buy_cost_cents: 300 },
    { uom_id: 'Crate', sell_price_cents: 10800, min_sell_quantity: 2, allow_buying: false },
    { uom_id: 'Pallet', allow_selling: false, is_default_buy: true, buy_cost_cents: 288000 },
  ]);
});
