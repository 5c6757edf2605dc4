/*
 * Checks the three steps of a product patch: finding the fields a person changed, joining those
 * lists when a newer patch replaces older ones, and laying the listed fields over a newer server
 * row. The list made first is what the other two rely on.
 */
import { expect, it } from 'vitest';
import {
  computeProductChangedFields,
  rebaseProductPatchOnServer,
  unionChangedFieldsForSupersede,
} from './product-rebase';

// Only the names in the later state are looked at, so a missing field is no change. An absent
// barcode and a null one count as the same.
it.each<[string, object, object, string[]]>([
  ['bookkeeping only', { version: 1, stock_quantity: 5 }, { version: 2, stock_quantity: 9, updated_at: 'now' }, []],
  ['new fields, unless they are empty', {}, { sku: 'A', barcode: null, name: 'Milk' }, ['name', 'sku']],
  ['a number that became text', { price: 5 }, { price: '5' }, ['price']],
  ['an equal list, an object in another order', { a: [1], b: { x: 1, y: 2 } }, { a: [1], b: { y: 2, x: 1 } }, ['b']],
  ['fields that went missing', { name: 'Milk' }, {}, []],
])('finds what the person changed: %s', (_name, before, after, expected) => {
  expect(computeProductChangedFields({ ...before }, { ...after })).toEqual(expected);
});

it('joins the fields of superseded patches, or gives up when one keeps none', () => {
  // Text that can't be parsed is skipped, whereas a readable patch without `changed_fields` spoils
  // the whole union.
  const older = ['{"changed_fields":["sku","name"]}', 'no JSON', { changed_fields: ['barcode'] }];
  expect(unionChangedFieldsForSupersede(['name'], older)).toEqual(['barcode', 'name', 'sku']);
  expect(unionChangedFieldsForSupersede(['name'], [{ name: 'Milk' }])).toBeNull();
  expect(unionChangedFieldsForSupersede(undefined, older)).toBeNull();
});

it('lays only the person’s own changes over the server’s product', () => {
  const server = { id: 'p1', version: 7, name: 'Milk', price: 100, sku: 'A' };
  // The price of 90 isn't listed, so the server's 100 stays. `sku` is listed but has no local
  // value: the server's 'A' stays, and the name remains in the list.
  const local = { id: 'p1', version: 3, name: 'Fresh milk', price: 90, changed_fields: ['name', 'sku'] };
  const rebased = {
    id: 'p1',
    version: 7,
    name: 'Fresh milk',
    price: 100,
    sku: 'A',
    changed_fields: ['name', 'sku'],
    merged_from_conflict: true,
    conflict_hint: { strategy: 'rebase_latest_user_intent', message: null },
  };
  expect(rebaseProductPatchOnServer(local, server)).toEqual(rebased);
  expect(rebaseProductPatchOnServer(JSON.stringify(local), server)).toEqual(rebased);
  expect(rebaseProductPatchOnServer({ ...local, changed_fields: [] }, server)).toBeNull();
  expect(rebaseProductPatchOnServer(local, null)).toBeNull();
});
