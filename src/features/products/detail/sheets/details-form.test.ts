/*
 * Checks that a threshold stored in the base unit comes back in the smaller unit it was counted
 * in.
 */
import { expect, it } from 'vitest';
import type { WorkspaceUnit } from '@/lib/catalog/workspace/data';
import type { ScreenProduct } from '@/lib/catalog/workspace/screen-product';
import { openDetailsForm } from './details-form';

// 7 / 24 is stored rounded as 0.2917, and 0.2917 × 24 is 7.0008, so the form must absorb that
// remainder to show 7.
it('an alert at 7 packets of a carton of 24 opens again as 7 packets', () => {
  const carton = { uom_id: 'carton', uom_name: 'Carton', conversion_factor: 1, allow_buying: true };
  const packet = { uom_id: 'packet', uom_name: 'Packet', conversion_factor: 1 / 24, allow_selling: true };
  const product = { name: 'Milk', base_uom_id: 'carton', low_stock_threshold: 0.2917 } as ScreenProduct;
  const { threshold, thresholdUnit } = openDetailsForm(product, [carton, packet] as WorkspaceUnit[]);
  expect([threshold, thresholdUnit?.uomId]).toEqual(['7', 'packet']);
});
