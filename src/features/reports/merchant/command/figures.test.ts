/*
 * Fixes what the tiles say on ties, zeros and missing data. String serves as the money format, so
 * amounts appear as bare cents, and averages use it too by default.
 */
import { expect, it } from 'vitest';
import { commandKpis, commandLeaders } from './figures';

const outlet = (name: string, net_merchandise_cents: number, visit_count: number) => ({
  store_id: name,
  name,
  net_merchandise_cents,
  visit_count,
  outstanding: 0,
});
/**
 * Keeps just the value and meta of a tile, in the order sales, visits, average.
 */
const leaders = (...outlets: ReturnType<typeof outlet>[]) =>
  commandLeaders(outlets, String, 'light').map(({ value, meta }) => [value, meta]);

it('names the outlets that stand out, of equals the first', () => {
  // A and B tie throughout, so A wins three times. 1000 / 3 is rounded to 333.
  expect(leaders(outlet('A', 1000, 3), outlet('B', 1000, 3), outlet('C', 900, 0))).toEqual([
    ['A', '1000'],
    ['A', '3 visits'],
    ['A', '333'],
  ]);
  // Without visits there is no average to divide, so the last tile gets its fallback words.
  expect(leaders(outlet('A', 0, 0)).at(-1)).toEqual(['No activity', 'No visits']);
  expect(leaders()).toEqual([]);
});

it('says what came before only where that was asked', () => {
  // There is no pack_coverage here, so the outstanding tile has no meta either.
  const kpis = { net_merchandise_cents: 5, visit_count: 1, basket_cents: 5, returns_cents: 0, outstanding: 0 };
  const metas = (comparison?: object) => commandKpis({ kpis, comparison }, String, 'light').map(({ meta }) => meta);
  expect(metas()).toEqual([undefined, undefined, undefined, undefined, undefined]);
  expect(metas({ kpis: { ...kpis, visit_count: 1200 } }).slice(0, 3)).toEqual(['Prior 5', 'Prior 1,200', 'Prior 5']);
});
