/*
 * Holds the choices made on the movements screen and turns them into the filters that the history
 * is asked for.
 */
import { useState } from 'react';
import { customRangeOf } from '@/lib/reports/date-range-id';
import { movementsPeriodQuery } from '@/lib/stock/history/query';
import { MOVEMENT_TYPE_FILTERS, type StockHistoryFilters } from '@/lib/stock/history/types';

export interface MovementChoices extends Omit<StockHistoryFilters, 'dateScope' | 'from' | 'to'> {
  rangeId: string;
}

/** What the address asks for. */
export type MovementsAddress = Record<'productId' | 'doc' | 'type', string | undefined>;

/** One product or one document is looked for in the whole history. */
export function useMovementFilters({ productId, doc, type }: MovementsAddress, timezone: string) {
  // The address counts only on the first render, and an unknown type becomes "all".
  const [choices, setChoices] = useState<MovementChoices>({
    rangeId: productId || doc ? 'all' : 'thisMonth',
    type: MOVEMENT_TYPE_FILTERS.find((known) => known === type) ?? 'all',
    productId,
  });
  // The range id is not a filter itself: it is replaced by the period worked out from it, with
  // custom days where the id holds them.
  const { rangeId, ...others } = choices;
  const days = customRangeOf(rangeId);
  const period = movementsPeriodQuery(days ? 'custom' : rangeId, { from: days?.start, to: days?.end }, timezone);
  const filters: StockHistoryFilters = { ...period, ...others };
  // Merges into this render's choices, so changes that belong together go in one call.
  return { choices, filters, choose: (change: Partial<MovementChoices>) => setChoices({ ...choices, ...change }) };
}

export type MovementFilters = ReturnType<typeof useMovementFilters>;
