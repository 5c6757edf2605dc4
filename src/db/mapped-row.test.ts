/*
 * Checks how values of a server row turn into the values bound to an upsert. Most cases build a
 * mapping from the real schema, bind one row and look at a single column; the last passes a
 * hand-made column straight to the resolver. The write time is a fixed text, so results that fall
 * back to it can be compared exactly.
 */
import { expect, test } from 'vitest';
import { bindMappedRow, mapRows, resolveMappedValue } from '@/db/mapped-row';

const NOW = '2026-03-05T10:00:00.000Z';

function boundValue(table: string, column: string, row: Record<string, unknown>, options = {}) {
  const mapping = mapRows(table, options);
  // Values are found by place, not by name; an unmapped column reads index -1 and yields
  // undefined.
  return bindMappedRow(mapping, row, NOW)[mapping.byKey.get(column)?.place ?? -1];
}

test.each([
  ['a whole number is rounded, halves upward', 'version', { version: 7.5 }, 8],
  ['below zero too', 'version', { version: -7.5 }, -7],
  ['empty text is no number', 'version', { version: '' }, 1],
  ['text becomes the number it spells', 'price_cents', { price_cents: '250' }, 250],
  ['a null stays null where the column allows it', 'price_cents', { price_cents: null }, null],
  ['a missing value takes the default of the schema', 'is_active', {}, 1],
  ['a time that is no text is the time of writing', 'updated_at', { updated_at: 5 }, NOW],
  ['an object in a text column is written as JSON', 'description', { description: { a: 1 } }, '{"a":1}'],
  ['a JSON column keeps text as it is', 'metadata', { metadata: '{ }' }, '{ }'],
  ['the text "false" is a set flag', 'is_active', { is_active: 'false' }, 1],
  ['the text "0" is not', 'is_active', { is_active: '0' }, 0],
  ['an alias stands in for a missing key', 'store_id', { tenant_id: 'o1' }, 'o1'],
])('%s', (_what, column, row, expected) => {
  // The alias matters only to the row that carries tenant_id.
  const options = { aliases: { store_id: ['tenant_id'] } };
  expect(boundValue('products', column, row, options)).toBe(expected);
});

test('a computed default is converted like a value of the server', () => {
  // Having a default of its own stops the column from keeping null, and the computed '2.5' is then
  // converted to the number 2.5.
  const options = { defaults: { stock_quantity: (row: Record<string, unknown>) => row.opening } };
  expect(boundValue('products', 'stock_quantity', { stock_quantity: null, opening: '2.5' }, options)).toBe(2.5);
});

test('a table outside the schema has no mapping', () => {
  expect(() => mapRows('nowhere')).toThrow('No row-mapping contract for nowhere');
});

test('an explicit null in a column that must be filled takes its default', () => {
  // Built by hand, so the result doesn't hang on the schema's own default.
  const column = {
    name: 'version',
    place: 0,
    kind: 'integer',
    aliases: [],
    emptyIsMissing: false,
    nullStays: false,
    fallback: 3,
  } as const;
  expect(resolveMappedValue(column, null, {}, NOW)).toBe(3);
});
