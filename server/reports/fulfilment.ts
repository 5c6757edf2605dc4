/*
 * Measures how long orders take, in hours with one decimal. One report goes through the sales and
 * keeps those with a usable delivery time; the other goes through the packing batches of each
 * outlet and keeps the unpacked ones too. Both rely on the same helper, which gives null where no
 * sensible duration can be told, and each decides for itself what null means for its rows.
 */
import { businessHourOf } from '../../src/lib/dates/business-hour';
import { filledText } from '../../src/lib/values/server-row';
import { BATCH_ITEMS, BATCHES } from '../books/orders/orders';
import type { Row } from '../data/rows';
import { asInput } from '../http/input';
import { nameOfOutlet, type ReportBuilder, saleFacts, timezoneOf } from './scope';

// Reports about orders on their way to the customer.

const HOUR_MS = 3_600_000;

/**
 * A missing or unreadable time parses to NaN and ends as null, and so does an end before its
 * start. Otherwise the result is rounded to a tenth: 100 minutes are 1.67 hours, times ten and
 * rounded 17, so 1.7.
 */
const hoursBetween = (from: unknown, to: unknown): number | null => {
  const hours = (Date.parse(String(to)) - Date.parse(String(from))) / HOUR_MS;
  return Number.isFinite(hours) && hours >= 0 ? Math.round(hours * 10) / 10 : null;
};

/** From the order to the customer's door, the slowest first. */
export const fulfilmentCycleTime: ReportBuilder = async (scope) => {
  const { store } = scope;
  const rows = (await saleFacts(scope)).flatMap(({ id, outlet, row, date, customerId, netCents }): Row[] => {
    const order = store.get('orders', id);
    const metadata = asInput(store.get('transactions', id)?.metadata);
    // The order's own time goes first; the one in the transaction's metadata stands in where the
    // order has none.
    const deliveredAt = filledText(order?.delivered_at) ?? filledText(metadata.deliveredAt);
    const hours = deliveredAt ? hoursBetween(row.placed_at ?? row.created_at, deliveredAt) : null;
    // Sales without a delivery, or with times that make no duration, leave the list here, so the
    // sort below compares real numbers.
    if (hours === null) return [];
    return [
      {
        customer_name: String(store.get('customers', String(customerId))?.name ?? '') || `Order ${id.slice(-6)}`,
        store_name: nameOfOutlet(outlet),
        date,
        amount_cents: netCents,
        cycle_hours: hours,
        age_label: `${hours} ${hours === 1 ? 'hour' : 'hours'}`,
      },
    ];
  });
  return { rows: rows.sort((a, b) => Number(b.cycle_hours) - Number(a.cycle_hours)) };
};

/** How soon each batch was packed. */
export const batchSla: ReportBuilder = async (scope) => {
  const { store, from, to } = scope;
  // Sales are read without the report's days, because a batch of these days may hold orders placed
  // earlier. The days are held against the batch's own date further down.
  const sales = new Map((await saleFacts({ ...scope, from: null, to: null })).map((sale) => [sale.id, sale]));
  const rows = scope.outlets.flatMap((outlet) =>
    store.ofOutlet(BATCHES, outlet.id).flatMap((batch): Row[] => {
      // The day is that of the outlet's time zone, so a batch assigned near midnight falls on the
      // outlet's date. It is empty where no business hour can be told.
      const date = businessHourOf(String(batch.assigned_at ?? batch.created_at), timezoneOf(store, outlet))?.ymd ?? '';
      // Dates are compared as year-month-day text. An empty date sorts before any other, so it
      // fails a given start but passes a given end.
      if (batch.deleted_at || (from && date < from) || (to && date > to)) return [];
      // Items whose sale isn't among those read above drop out, and count in neither the orders
      // nor the amount.
      const orders = store
        .having(BATCH_ITEMS, 'batch_id', batch.id)
        .flatMap(({ sale_id }) => sales.get(String(sale_id)) ?? []);
      // Null hours don't remove the batch, unlike in the delivery report: it stays with a label in
      // place of a duration.
      const hours = hoursBetween(batch.assigned_at, batch.packed_at);
      const told = hours === null ? 'Not packed yet' : `Packed in ${hours} h`;
      return [
        {
          batch_code: batch.code,
          store_name: nameOfOutlet(outlet),
          date,
          order_count: orders.length,
          amount_cents: orders.reduce((sum, { netCents }) => sum + netCents, 0),
          cycle_hours: hours,
          age_label: told,
        },
      ];
    }),
  );
  // Newest day first. Batches of the same day keep the order of their outlets, as the sort is
  // stable.
  return { rows: rows.sort((a, b) => String(b.date).localeCompare(String(a.date))) };
};
