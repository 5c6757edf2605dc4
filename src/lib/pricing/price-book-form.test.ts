/*
 * Pins down the price book form's rules: which typed values are refused and with what message,
 * what is sent for blank fields, and how a validity span reads.
 */
import { expect, test } from 'vitest';
import {
  emptyPriceBookForm,
  formatPriceBookValidity,
  priceBookFormToInput,
  validatePriceBookForm,
} from './price-book-form';

const form = { ...emptyPriceBookForm('main'), name: ' Hotels ' };

// Each case lays its typed values over a valid form. In the third, the end also lies before the
// start, yet only the start is reported, because the order is judged only once both dates are
// real.
test.each([
  [{ validFrom: '2025-01-31', validTo: '2025-01-31' }, {}],
  [{ validFrom: '2025-02-01', validTo: '2025-01-31' }, { validTo: 'End date must be on or after the start date.' }],
  [{ validFrom: '2025-02-29', validTo: '2025-01-01' }, { validFrom: 'Use YYYY-MM-DD.' }],
  [{ validTo: '2025-1-05' }, { validTo: 'Use YYYY-MM-DD.' }],
  [
    { name: ' ', catalogId: '' },
    { name: 'Name is required.', catalogId: 'Catalog is required.' },
  ],
])('a book with %j', (typed, errors) => {
  expect(validatePriceBookForm({ ...form, ...typed }, { requireCatalog: true })).toEqual(errors);
});

test('sends no catalog that it does not have, and blank dates as none', () => {
  const dates = { valid_from: null, valid_to: null, is_active: true };
  expect(priceBookFormToInput(form)).toEqual({ name: 'Hotels', catalog_id: 'main', ...dates });
  // toEqual would also pass with a catalog_id of undefined; a null there would fail.
  expect(priceBookFormToInput({ ...form, catalogId: '' })).toEqual({ name: 'Hotels', ...dates });
});

test('says when it holds', () => {
  const [from, to] = ['2025-01-01', '2025-06-30'];
  const spans = [
    [from, to],
    [from, null],
    [null, to],
    [null, null],
  ] as const;
  expect(spans.map(([valid_from, valid_to]) => formatPriceBookValidity({ valid_from, valid_to }))).toEqual([
    '2025-01-01 → 2025-06-30',
    'From 2025-01-01',
    'Until 2025-06-30',
    'Open-ended',
  ]);
});
