/*
 * Checks the path from a packaging draft to what a save would change: first whether the draft is
 * complete, then the previewed rows with their status, factor and price, then the change itself.
 * Levels run from the largest to the smallest, and stockAt says which of them is the stock unit
 * with factor 1. Prices are in cents, while the drafts hold typed text.
 */
import { expect, it } from 'vitest';
import {
  emptyPackagingLevel,
  packagingDraftProblem,
  packagingRowHolds,
  previewProductPackaging,
} from './packaging-setup';

const bottle = { stock: { uomId: 'bottle', name: 'Bottle', priceCents: 500 }, units: [] };
/**
 * The id is the name in lower case, so level('Bottle') collides with the stock unit's id, and
 * level('') stands at the stock unit's place, where the id isn't read.
 */
const level = (name: string, more = {}) => ({ ...emptyPackagingLevel(), uomId: name.toLowerCase(), name, ...more });
const carton = level('Carton', { holds: '24' });

it('makes a pack of stock units, priced by what it holds', () => {
  // One carton holds 24 bottles at 500, which makes 12,000; the bottle's own price stays and so
  // isn't part of the change.
  const draft = { levelCount: 2, stockAt: 1, levels: [carton, level('')] };
  expect(packagingDraftProblem(bottle, draft)).toBeNull();
  const { rows, change } = previewProductPackaging(bottle, draft);
  expect(rows.map(({ name, status, priceCents }) => [name, status, priceCents])).toEqual([
    ['Carton', 'new', 12_000],
    ['Bottle', 'stock', 500],
  ]);
  expect(rows[0] && packagingRowHolds(rows[0], rows[1])).toBe('24 × Bottle');
  expect(change).toEqual({ units: [{ uom_id: 'carton', conversion_factor: 24, sell_price_cents: 12_000 }] });
});

it('breaks a stock unit down, with a size in between that nobody sells', () => {
  const sack = { stock: { uomId: 'sack', name: 'Sack', priceCents: 12_000 }, units: [] };
  // The typed 130 replaces the sack's 12,000 with 13,000. A bag is a quarter of a sack, so 3250; a
  // cup is 1/(4 × 5) of it, so 650.
  const levels = [level('', { holds: '4', price: '130' }), level('Bag', { holds: '5', isSold: false }), level('Cup')];
  const { rows, change } = previewProductPackaging(sack, { levelCount: 3, stockAt: 0, levels });
  expect(rows.map(({ status, priceCents }) => [status, priceCents])).toEqual([
    ['stock', 13_000],
    ['reference', 3250],
    ['new', 650],
  ]);
  // The bag isn't sold and is left out of the units, yet its 5 still counts in the cup's factor.
  expect(change).toEqual({
    units: [{ uom_id: 'cup', conversion_factor: 1 / 20, sell_price_cents: 650 }],
    stock_price_cents: 13_000,
  });
});

it.each([
  [{ factor: 24 }, 'existing', /Nothing would change/],
  [{ factor: 12 }, 'conflict', /another size/],
])('never changes a pack that is there: %o', ({ factor }, status, error) => {
  // The draft says 24. A stored 24 leaves nothing to do and a stored 12 is a conflict; in neither
  // case does the change touch the stored unit.
  const units = [{ uomId: 'carton', name: 'Carton', factor, priceCents: 11_000 }];
  const preview = previewProductPackaging(
    { ...bottle, units },
    { levelCount: 2, stockAt: 1, levels: [carton, level('')] },
  );
  expect(preview).toMatchObject({ rows: [{ status }, {}], change: null });
  expect(preview.error).toMatch(error);
});

// Neither the carton nor the bottle has a price, so there is nothing to multiply by 24.
it('never saves a pack without a price', () => {
  const unpriced = { ...bottle, stock: { ...bottle.stock, priceCents: null } };
  const preview = previewProductPackaging(unpriced, { levelCount: 2, stockAt: 1, levels: [carton, level('')] });
  expect(preview).toMatchObject({ error: 'Say what one Carton costs.', change: null });
});

// Problems are reported in a fixed order: the arrangement and the stock unit's place come before
// the levels, which is why the first two drafts can leave them empty.
it.each([
  [{ levelCount: null, stockAt: null, levels: [] }, 'Choose how the pack is arranged.'],
  [{ levelCount: 2, stockAt: null, levels: [] }, 'Choose where the stock unit (Bottle) fits in the breakdown.'],
  [{ levelCount: 2, stockAt: 1, levels: [level('Bottle', { holds: '2' }), level('')] }, 'Bottle is there twice.'],
  [{ levelCount: 2, stockAt: 1, levels: [level('Carton'), level('')] }, 'Say what one Carton holds: a number above 0.'],
])('asks for what is missing', (draft, problem) => {
  expect(packagingDraftProblem(bottle, draft)).toBe(problem);
});
