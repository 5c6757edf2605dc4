/*
 * Builds the day close of a store for a period. The period is first turned into business days,
 * whose sales are read slice by slice and then totalled once over all days. Drawer cash and held
 * cents come from the money-in report of the same period, read for the whole shop, so a void or a
 * debt payment is treated there and not here.
 */
import { type Period, slicesOf } from '@/lib/reports/business-range';
import { computeDayClose, salesOfBusinessDates } from '@/lib/reports/day-close/totals';
import { drawerCashOf } from '@/lib/reports/money-in/lines';
import type { CommercialSaleRow } from './commercial-row';
import { listCommercialSales } from './commercial-sales';
import { loadMoneyIn } from './money-in';
import { readPeriodDays } from './older-sales';
import type { Pace } from './pace';

export type DayClose = Awaited<ReturnType<typeof loadDayClose>>;

/** The drawer is read as money in and the cash-up read it, so that all three expect the same cash. */
export async function loadDayClose(storeId: string, period: Period, pace?: Pace) {
  const { timezone, dates: businessDates, olderSales } = await readPeriodDays(storeId, period);
  const slices: CommercialSaleRow[][] = [];
  for (const days of slicesOf(businessDates)) {
    await pace?.();
    const rows = await listCommercialSales({
      storeId,
      startBusinessDate: days[0] ?? '',
      endBusinessDate: days.at(-1) ?? '',
    });
    // Each slice goes in front of those read before it, so flat() joins the slices in the reverse
    // of their reading order.
    slices.unshift(salesOfBusinessDates({ sales: rows, timezone, businessDates: days }));
  }
  const sales = slices.flat();
  const moneyIn = await loadMoneyIn({ storeId, ...period, scope: 'shop' }, pace);
  return {
    sales,
    totals: computeDayClose({ sales, timezone, businessDates }),
    drawer: drawerCashOf(moneyIn),
    heldCents: moneyIn.heldCents,
    olderSales,
  };
}
