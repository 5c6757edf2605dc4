/*
 * Looks up balances and sorts quantities into statuses and filters. A product or place without an
 * entry counts as 0.
 */
import { addBaseQuantities } from '@/lib/quantities/base';
import type { StockBalances } from './snapshot';

export const qtyAt = (balances: StockBalances, productId: string, placeId: string): number =>
  balances.get(productId)?.[placeId] ?? 0;

export const qtyTotal = (balances: StockBalances, productId: string): number =>
  addBaseQuantities(Object.values(balances.get(productId) ?? {}));

/** The Floor has a figure of its own, which needn't be its balance row. */
export function resolvePlaceGridQty(locationType: string, floorQty: unknown, balanceQty: unknown): number {
  const quantity = Number(locationType === 'floor' ? floorQty : balanceQty);
  return Number.isFinite(quantity) ? quantity : 0;
}

export type StockStatus = 'ok' | 'low' | 'empty';

export function stockStatus(qty: number, reorderFloor: number): StockStatus {
  // Stock below 0 is empty too. With a reorder floor of 10, a quantity of 10 is already low and 11
  // is ok.
  if (qty <= 0) return 'empty';
  return qty <= reorderFloor ? 'low' : 'ok';
}

export type StockQtyFilter = 'all' | 'hide-zeros' | 'zeros-only';

/**
 * One comparison serves both filters; -3 isn't zero, so hide-zeros keeps it.
 */
export const matchesStockQtyFilter = (qty: number, filter: StockQtyFilter): boolean =>
  filter === 'all' || (filter === 'zeros-only') === (qty === 0);
