import { expect, it, vi } from 'vitest';
import { buildRules, KEEP_ALL } from '@/lib/catalog/unit-review/choices';
import { describeOutcome } from '@/lib/catalog/unit-review/outcomes';
import { planChanges } from '@/lib/catalog/unit-review/plan';
import { patchCatalogUnitRules } from '@/services/catalog/business-api-service';
import { productService } from '@/services/catalog/product-service';
import { applyUnitPlan, loadUnitsUnderReview, retryUnits } from '@/services/catalog/unit-review';
import { withSignedInCashier } from '@/services/session/testing';
import { TINY } from '../server/testing';
import { expectNoDrift } from './drift';
import { openTill } from './tills';

const { merchantId, catalogId, storeId, boxId, products } = TINY;
const at = { merchantId, catalogId };
const server = withSignedInCashier();

it('takes every box off the tills, also the one that a colleague changes meanwhile', { timeout: 120_000 }, async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  server().store.change({}, (write) => {
    for (const { id } of products) {
      write.put('product_uom_stacks', { id: `box-${id}`, product_id: id, uom_id: boxId, conversion_factor: 12 });
    }
  });
  const desk = await openTill(server(), 'Desk', TINY.owner);
  const till = await openTill(server(), 'Till');
  const boxesAtTill = () =>
    till(async () => {
      await expectNoDrift(storeId);
      const options = await Promise.all(products.map(({ id }) => productService.getSellOptions(id, storeId)));
      return options.filter(({ sell_options }) =>
        sell_options.some((option) => option.uom_id === boxId && option.pos_enabled !== false),
      ).length;
    });
  expect(await boxesAtTill()).toBe(products.length);

  const rules = buildRules({ kind: 'name', value: 'box' }, { ...KEEP_ALL, inStore: 'off' });
  const first = await desk(async () => {
    const { rows, productIds } = await loadUnitsUnderReview(at, null);
    const changed = rows.find(({ uom_id }) => uom_id === boxId);
    const colleagues = { product_id: changed?.product_id ?? '', uom_id: boxId, marketplace_enabled: false };
    await patchCatalogUnitRules(merchantId, catalogId, [
      { ...colleagues, expected_token: changed?.snapshot_token ?? '' },
    ]);
    return applyUnitPlan(at, planChanges(rows, productIds, rules));
  });
  expect(first.outcomes.map(describeOutcome).sort()).toEqual([
    'Changed elsewhere since it was loaded',
    'Updated',
    'Updated',
  ]);
  expect(await boxesAtTill()).toBe(1);

  const second = await desk(() => {
    const path = `/merchants/${merchantId}/catalogs/${catalogId}/unit-rules`;
    server().faults.next(path, { kind: 'slow', ms: 0 });
    server().faults.next(path, { kind: 'answer-lost' });
    return retryUnits(at, first.outcomes, rules, {});
  });
  expect(second.outcomes.map(describeOutcome)).toContain('Request failed (network)');
  const third = await desk(() => retryUnits(at, second.outcomes, rules, {}));
  expect(third.outcomes.map(describeOutcome).sort()).toEqual(['Already up to date', 'Updated', 'Updated']);
  expect(await boxesAtTill()).toBe(0);
  const boxes = server()
    .store.all('product_uom_stacks')
    .filter(({ uom_id }) => uom_id === boxId);
  expect(boxes.filter(({ marketplace_enabled }) => marketplace_enabled === false)).toHaveLength(1);
});
