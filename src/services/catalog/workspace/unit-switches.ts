import { ApiError } from '@/lib/api/api-error';
import type { ProductContext } from '@/lib/catalog/product-context';
import { listingUnitOf, type ProductWorkspaceData, type UnitRules } from '@/lib/catalog/workspace/data';
import { listingOf } from '@/lib/catalog/workspace/price-sources';
import {
  buildCatalogSwitchChange,
  buildStoreSellOptionUnits,
  buildStoreSwitchPayload,
  draftFromUnit,
} from '@/lib/catalog/workspace/switch-payloads';
import { REASON, type SwitchKey } from '@/lib/catalog/workspace/switches';
import { changesSince } from '@/lib/values/changes';
import { messageOr } from '@/lib/values/error-message';
import { getCatalogUnitRules, patchCatalogUnitRules } from '../business-api-service/product-units';
import { saveOutletUnits } from '../save-at-outlets';
import { mirrorUnitFraction } from '../units/unit-stacks';
import type { OverviewSnapshot } from './overview-cache';

const NOT_CHANGED = 'Could not change this unit.';

export interface SwitchChange {
  uomId: string;
  key: SwitchKey;
  next: boolean;
}

/** What the person is told; nothing when the switch itself says enough. */
export type SwitchOutcome = { success?: string; error?: string };

export const isForbiddenError = (error: unknown) => error instanceof ApiError && error.statusCode === 403;

const catalogIdOf = (context: ProductContext, { product }: ProductWorkspaceData) =>
  (context.kind === 'catalog' && context.catalogId) || product.catalog_id;

/** Null when they can't be had: the switches that need them say so. */
export async function loadUnitRules(context: ProductContext, model: ProductWorkspaceData): Promise<UnitRules | null> {
  const catalogId = catalogIdOf(context, model);
  const productId = model.product.id;
  if (!catalogId || !context.merchantId) return null;
  try {
    const { rows } = await getCatalogUnitRules(context.merchantId, catalogId, [productId]);
    return new Map(rows.filter((rule) => rule.product_id === productId).map((rule) => [rule.uom_id, rule]));
  } catch {
    return null;
  }
}

/** Fractions are the catalog's rule wherever they are switched. Never fails. */
export async function changeUnitSwitch(
  context: ProductContext,
  snapshot: OverviewSnapshot,
  change: SwitchChange,
): Promise<SwitchOutcome> {
  try {
    if (context.kind === 'catalog' || change.key === 'fractions') return await changeRule(context, snapshot, change);
    return await changeAtOutlet(context, snapshot.model, change);
  } catch (error) {
    const isRefused = context.kind === 'store' && isForbiddenError(error);
    return { error: isRefused ? REASON.noPermissionStore : messageOr(error, NOT_CHANGED) };
  }
}

async function changeRule(
  context: ProductContext,
  { model, rules }: OverviewSnapshot,
  { uomId, key, next }: SwitchChange,
): Promise<SwitchOutcome> {
  const catalogId = catalogIdOf(context, model);
  if (!context.merchantId || !catalogId || key === 'sell') return {};
  const change = buildCatalogSwitchChange(rules?.get(uomId), key, next);
  if (!change) return { error: 'Unit settings changed. Refreshing.' };

  const { results } = await patchCatalogUnitRules(context.merchantId, catalogId, [change]);
  const result = results.find(({ uom_id }) => uom_id === uomId);
  if (result?.status === 'conflict' && result.code === 'STALE') {
    return { error: 'This unit was changed elsewhere. Showing the latest settings.' };
  }
  if (result?.status === 'conflict' || result?.status === 'error') return { error: result.message || NOT_CHANGED };
  // The next pull brings it anyway.
  if (context.kind === 'store') await mirrorUnitFraction(model.product.id, uomId, next).catch(() => {});
  return { success: 'Unit updated' };
}

async function changeAtOutlet(
  { merchantId, storeId }: Extract<ProductContext, { kind: 'store' }>,
  model: ProductWorkspaceData,
  { uomId, key, next }: SwitchChange,
): Promise<SwitchOutcome> {
  const unit = model.units.find(({ uom_id }) => uom_id === uomId);
  if (!merchantId || !unit) return {};
  const listing = listingOf(model, storeId);
  const channelControlsActive = listing?.channel_controls_active === true;
  const listingUnit = listingUnitOf(listing, uomId);
  const [seen = { is_active: true }] = listingUnit
    ? buildStoreSellOptionUnits([draftFromUnit(listingUnit)], { channelControlsActive })
    : [];
  const switched = buildStoreSwitchPayload({ unit, listingUnit, key, next, channelControlsActive });
  const edits = switched.map((now) => ({ uom_id: uomId, changes: changesSince({ uom_id: uomId, ...seen }, now) }));

  await saveOutletUnits(merchantId, model.product.id, storeId, edits);
  return {};
}
