import { beforeEach, expect, it } from 'vitest';
import { readWorkspaceProduct } from '@/lib/catalog/workspace/readers';
import { localDataEvents } from '@/stores/local-data-events';
import {
  invalidateOverviewCache,
  type OverviewSnapshot,
  readOverviewCache,
  writeOverviewCache,
} from './overview-cache';

const snapshot: OverviewSnapshot = {
  model: { product: readWorkspaceProduct({}), units: [], listings: [], stock: [], permissions: null, source: 'store' },
  rules: null,
};
const keep = (id: number) => writeOverviewCache(`store:S1:${id}`, 'v1', snapshot);
const holds = (id: number, version = 'v1') => readOverviewCache(`store:S1:${id}`, version) !== null;

beforeEach(() => invalidateOverviewCache());

it('holds the sixty that were used last, each for its version', () => {
  for (let id = 1; id <= 60; id += 1) keep(id);
  expect([holds(1), holds(1, 'v2')]).toEqual([true, false]);
  keep(61);
  expect([holds(1), holds(2), holds(61)]).toEqual([true, false, true]);
});

it.each([
  [{ tables: ['customers'] }, [true, true]],
  [{ tables: ['products'], productIds: ['12'] }, [false, true]],
  [{ tables: ['product_price_tiers'] }, [false, false]],
])('forgets what %o changes, also while no screen shows it', (event, held) => {
  keep(12);
  keep(112);
  localDataEvents.emit({ source: 'local-write', reason: 'test', ...event });
  expect([holds(12), holds(112)]).toEqual(held);
});
