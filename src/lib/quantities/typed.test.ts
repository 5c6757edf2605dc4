/*
 * Each typed quantity passes through roundEntryQuantity, parseSellQuantityInput and
 * quantityDraftChange, which have to agree on one number. NaN in the table marks text that says no
 * quantity.
 */
import { expect, it } from 'vitest';
import { parseSellQuantityInput, quantityDraftChange } from '@/lib/cart/sell-quantity';
import { roundEntryQuantity } from './entry';

it.each([
  ['2,5', 2.5],
  ['0,75', 0.75],
  ['0,750', 0.75],
  ['1,250', 1250],
  ['1,250.5', 1250.5],
  ['12,345,678', 12_345_678],
  ['1250,5', 1250.5],
  ['1,25', 1.25],
  ['1,2,3', Number.NaN],
  ['1 1/2', 1.5],
  ['1 5', 15],
  ['1 250 1/2', 1250.5],
])('reads the quantity %s as %d', (typed, quantity) => {
  expect(roundEntryQuantity(typed)).toBe(quantity);
  const unit = { is_fractional: true, conversion_factor: 1 };
  expect(parseSellQuantityInput(typed, unit)).toMatchObject(Number.isNaN(quantity) ? { ok: false } : { quantity });
  // The text is typed key by key, each draft feeding the next, so that half-typed states such as
  // "1," or "1 1/" can't lose a character.
  const draft = [...typed].reduce((before, key) => quantityDraftChange(before + key, true).draft, '');
  expect(quantityDraftChange(draft, true)).toEqual({ draft: typed, stored: quantity });
});

it('keeps a comma in a whole unit too, so that 2,5 is refused and not read as 25', () => {
  // The draft keeps 2.5 even for a whole unit; the refusal comes from parseSellQuantityInput.
  expect(quantityDraftChange('2,5', false)).toEqual({ draft: '2,5', stored: 2.5 });
  expect(quantityDraftChange('1 1/2', false)).toEqual({ draft: '1 1/2', stored: 1.5 });
  expect(parseSellQuantityInput('2,5', { conversion_factor: 1 })).toMatchObject({ ok: false, error: 'whole_only' });
});
