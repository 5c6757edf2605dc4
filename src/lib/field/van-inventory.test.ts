/*
 * Checks how a van's stored name and code turn into what people read, when a van may be deleted,
 * and how typed counts are understood. The tables pair old and current spellings with the text
 * expected for each. The last case drives `readTypedVanCount` with one product, since its modes
 * treat an emptied field differently.
 */
import { expect, it } from 'vitest';
import { readTypedVanCount } from './van-counts';
import { displayVanInventoryName, displayVanInventorySlug, vanInventoryRosterCard } from './van-inventory';

// "Bagshot" stays whole because an old prefix must be followed by a separator, a space or the end.
it.each([
  ['Field Stock - North', 'Inventory · North'],
  ['BAG|East', 'Inventory · East'],
  ['fieldstock', 'Inventory'],
  ['Bagshot', 'Bagshot'],
  ['', 'Inventory'],
])('shows the van "%s" as "%s"', (name, shown) => expect(displayVanInventoryName(name)).toBe(shown));

// "1a2b3c4d" has eight characters and keeps its last seven. "van-abc12345" fits neither pattern
// and comes back as it is.
it.each([
  ['VAN-AB12CD', 'van-ab12cd'],
  ['agent-bag-1a2b3c4d', 'van-a2b3c4d'],
  ['field-stock_X9', 'van-x9'],
  ['van-abc12345', 'van-abc12345'],
  ['', null],
])('makes of the code "%s" the slug %s', (code, slug) => expect(displayVanInventorySlug(code)).toBe(slug));

it('offers only an empty van without a rep for deletion', () => {
  expect(vanInventoryRosterCard({ sku_count: 0, unit_count: 0 }).canDelete).toBe(true);
  expect(vanInventoryRosterCard({ sku_count: 3, unit_count: 0 }).canDelete).toBe(false);
  const held = { assigned_user_id: 'u', assignee_role: 'manager', sku_count: 1, unit_count: 1 };
  expect(vanInventoryRosterCard(held)).toMatchObject({
    canDelete: false,
    meta: 'Assigned · Manager · 1 SKUs / 1 units',
  });
});

it('takes an emptied field for none in a settlement, and for a question in the weekly count', () => {
  const draft = { lines: [{ productId: 'p', name: 'Rice', expected: 2 }] };
  // Without an argument the product has no entry at all, which a settlement refuses, while an
  // empty text is an entry and counts as 0.
  const typed = (quantity?: string, cash = '0.125', reason = '') => ({
    quantities: Object.fromEntries(quantity === undefined ? [] : [['p', quantity]]),
    cash,
    reason,
  });
  const problem = (text: string) => ({ problem: text });
  expect(readTypedVanCount('settle', draft, typed(''))).toEqual({ cashCountedCents: 13, countedByProduct: { p: 0 } });
  expect(readTypedVanCount('settle', draft, typed('1/2'))).toMatchObject({ countedByProduct: { p: 0.5 } });
  expect(readTypedVanCount('settle', draft, typed())).toEqual(problem('Enter how many Rice came back.'));
  expect(readTypedVanCount('weekly', draft, typed(' '))).toEqual(problem('Enter how many Rice you counted.'));
  expect(readTypedVanCount('weekly', draft, typed('1', '-1'))).toEqual(problem('Enter the cash you counted.'));
  expect(readTypedVanCount('force_release', draft, typed('1', '0', ' '))).toHaveProperty('problem');
});
