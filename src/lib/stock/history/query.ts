/*
 * Turns a chosen period and filters into the request for a store's stock history. The period
 * becomes a date scope with calendar days, and the path builder writes only what differs from the
 * server's defaults.
 */
import { calendarYmd } from '@/lib/dates/calendar-date';
import { createStoreDatePresetRange } from '@/lib/dates/date-range';
import type { StockHistoryFilters, StockHistoryQuery } from './types';

export function movementsPeriodQuery(
  preset: string,
  days: { from?: string; to?: string },
  timezone: string,
  now = new Date(),
): Pick<StockHistoryFilters, 'dateScope' | 'from' | 'to'> {
  if (preset === 'thisMonth') return { dateScope: 'month' };
  if (preset === 'custom') return { dateScope: 'custom', ...days };
  const { startDate, endDate } = createStoreDatePresetRange(preset, timezone, now);
  if (!startDate || !endDate) return { dateScope: 'all' };
  return { dateScope: 'custom', from: calendarYmd(startDate), to: calendarYmd(endDate) };
}

/** Without a date the server answers for the current month. */
export function stockHistoryPath(storeId: string, query: StockHistoryQuery): string {
  const { dateScope, from, to, type = 'all', transferKind = 'all', placeId, placeSide = 'either', format } = query;
  // One day alone is dropped, so a half-filled custom range is answered like the current month.
  const hasDays = dateScope === 'custom' && from && to;
  // Whatever is falsy here is left out of the search below. A transfer kind counts only among
  // transfers, a side only with a place, and an export takes no cursor, so it doesn't start
  // midway.
  const keys = {
    all_dates: dateScope === 'all' && '1',
    from: hasDays && from,
    to: hasDays && to,
    type: type !== 'all' && type,
    transfer_kind: type === 'transfers' && transferKind !== 'all' && transferKind,
    place_id: placeId,
    place_side: placeId && placeSide,
    person: query.personId,
    product_id: query.productId,
    format,
    cursor: !format && query.cursor,
  };
  const search = new URLSearchParams();
  for (const [key, value] of Object.entries(keys)) if (value) search.append(key, value);
  return [`/stores/${encodeURIComponent(storeId)}/stock-history`, search.toString()].filter(Boolean).join('?');
}
