/*
 * Lists sales and exceptions that deserve a second look, for members who may view staff reports.
 * The price report joins agreed lines to their sales and filters them by the outlet's local day,
 * while the two exception lists return the newest rows. The day check is also used by the
 * reconciliation routes, so a change to the form it accepts reaches them too.
 */
import { givenAwayCents } from '../../../src/lib/pricing/agreed-price';
import { atNamedOutlet } from '../../auth/access';
import { CLOSED, isReturn } from '../../books/money/sales';
import { isFigure, type Row } from '../../data/rows';
import type { Store } from '../../data/store';
import { badRequest } from '../../http/errors';
import type { Call, Router } from '../../http/router';
import type { Services } from '../../services';

const RIGHT = 'reports:view_staff';
/**
 * Caps the two exception lists. The price report has no cap, its range of days bounds it.
 */
const RECENT = 100;

/**
 * The arguments are swapped to put later times first. This relies on times being stored as text
 * that sorts by date.
 */
const newestFirst = (a: Row, b: Row) => String(b.created_at).localeCompare(String(a.created_at));

/** Sales that somebody should look at. */
export function saleControlCalls(routes: Router, services: Services): void {
  const { store } = services;

  routes.get('/stores/:storeId/agreed-prices/report', (call) => {
    const { outlet } = atNamedOutlet(services, call, RIGHT);
    const [from, to] = [dayIn(call, 'from'), dayIn(call, 'to')];
    const dayOf = dayReaderOf(store.get('store_settings', outlet.id)?.timezone ?? outlet.timezone);
    const lines = store.ofOutlet('transaction_items', outlet.id).flatMap((line) => {
      // Gives false for a line whose price was not agreed and undefined where the sale is not
      // found; the next check drops both.
      const sale = line.price_source === 'agreed' && store.get('transactions', String(line.transaction_id));
      if (!sale || sale.deleted_at || isReturn(sale) || CLOSED.includes(String(sale.payment_status))) return [];
      const day = dayOf(sale.created_at);
      // Both ends belong to the range, and an end that was not given leaves that side open.
      return (from && day < from) || (to && day > to) ? [] : [agreedLine(store, sale, line)];
    });
    return { data: { from, to, lines: lines.sort(newestFirst) } };
  });

  routes.get('/stores/:storeId/listing-exceptions', (call) => {
    const { outlet } = atNamedOutlet(services, call, RIGHT);
    // Sorting works in place, so it is done on a copy and the store's answer keeps its order.
    return { rows: [...store.ofOutlet('listing_exceptions', outlet.id)].sort(newestFirst).slice(0, RECENT) };
  });

  routes.get('/stores/:storeId/job-exceptions', (call) => {
    const { outlet } = atNamedOutlet(services, call, RIGHT);
    const rows = [...store.ofOutlet('job_exceptions', outlet.id)].sort(newestFirst).slice(0, RECENT);
    return { rows: rows.map((row) => ({ ...row, person_name: nameOf(store, row.user_id) })) };
  });
}

function nameOf(store: Store, userId: unknown): string | null {
  const user = store.get('users', String(userId));
  return user ? [user.first_name, user.last_name].filter(Boolean).join(' ') : null;
}

/**
 * Gives null when the day was not asked for, which callers take as an open end or replace by a
 * default.
 */
export function dayIn(call: Call, key: string): string | null {
  const day = call.query.get(key);
  if (day && !/^\d{4}-\d\d-\d\d$/.test(day)) throw badRequest(`${key} must be a date.`);
  return day;
}

/**
 * An unknown zone falls back to UTC, since the formatter would throw on it. The Canadian English
 * format writes year, month and day with dashes, the form that dayIn accepts, so the two compare
 * as text. A time that cannot be read counts as the start of 1970 instead of making the formatter
 * throw.
 */
function dayReaderOf(zone: unknown): (time: unknown) => string {
  const timeZone = Intl.supportedValuesOf('timeZone').find((known) => known === zone) ?? 'UTC';
  const format = new Intl.DateTimeFormat('en-CA', { timeZone });
  return (time) => format.format(Date.parse(String(time)) || 0);
}

function agreedLine(store: Store, sale: Row, line: Row) {
  const agreed = Number(line.unit_price_cents);
  // Without a recorded earlier price the agreed one stands in for it, so the two do not differ.
  const prior = isFigure(line.prior_unit_price_cents) ? line.prior_unit_price_cents : agreed;
  const quantity = Number(line.selected_quantity ?? line.quantity);
  // With a prior price of 1000, an agreed price of 800 and a cost of 850, the line is marked as
  // below cost. A line without a known cost is not marked.
  return {
    id: line.id,
    sale_id: sale.id,
    product_name: line.product_name,
    prior_unit_price_cents: prior,
    agreed_unit_price_cents: agreed,
    quantity,
    below_cost: isFigure(line.unit_cost_cents) && agreed < line.unit_cost_cents,
    customer_name: store.get('customers', String(sale.customer_id))?.name ?? 'Walk-in',
    cashier_name: nameOf(store, sale.cashier_id),
    approver_name: nameOf(store, line.agreed_approver_user_id),
    created_at: sale.created_at,
    given_away_cents: givenAwayCents(
      prior,
      agreed,
      quantity,
      store.get('stores', String(sale.store_id))?.currency_code,
    ),
  };
}
