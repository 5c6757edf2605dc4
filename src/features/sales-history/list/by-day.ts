/*
 * Hands sales to the shared date grouping by order date and id, with the present time read on each
 * call.
 */
import { groupItemsByDate } from '@/lib/dates/date-groups';
import { type OrderReportRow, standingCentsOf } from '@/lib/orders/report/row';

export const byDay = (rows: readonly OrderReportRow[], timezone: string) =>
  groupItemsByDate(
    rows,
    (row) => row.orderDate,
    (row) => row.id,
    new Date(),
    standingCentsOf,
    timezone,
  );
