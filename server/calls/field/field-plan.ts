/*
 * Serves the plan an outlet's manager makes for the sales reps: goals for a month, routes for a
 * weekday or a date, and a short list of focus products with their progress. Each handler resolves
 * the outlet and the right first, and a PUT reads and checks its whole input before it opens
 * store.change, so a refused request has written nothing. A save compares the live rows with what
 * was asked, reuses the id where the subject is the same, and marks the surplus as deleted. The
 * answer to a PUT comes from the same function that answers the matching GET.
 */
import { randomUUID } from 'node:crypto';
import { businessDateInTimezone, storeLocalDayBounds } from '../../../src/lib/dates/store-timezone';
import { daysInMonthKey } from '../../../src/lib/field/goal-inputs';
import { displayNameOf } from '../../../src/lib/text/person-name';
import { findOwnRow } from '../../auth/access';
import { unitsWithBase } from '../../books/catalog/products';
import { countRecruiting } from '../../books/customers/recruiting';
import { CLOSED } from '../../books/money/sales';
import { zoneOf } from '../../books/outlets';
import type { Row, StoreRow } from '../../data/rows';
import type { Writer } from '../../data/store';
import { badRequest } from '../../http/errors';
import { asInput, type Input, inputList, oneOf, optionalName, optionalNumber, requiredNumber } from '../../http/input';
import type { Router } from '../../http/router';
import { lineFacts } from '../../reports/scope';
import type { Services } from '../../services';
import { atFieldOutlet } from './visits';

const RIGHT = 'agents:manage';
const MOST_FOCUS_PRODUCTS = 5;
const MOST_STOPS = 60;
/**
 * These names serve both as input keys and as columns of agent_targets. The ending _pct has a
 * meaning too: readGoals caps such a goal at 100.
 */
const GOALS = ['sales_cents', 'visits', 'new_customers', 'attendance_pct', 'visits_pct', 'productive_pct'] as const;
/**
 * Asking for this unit is the same as naming none: the goal is stored with a null unit and a
 * factor of 1.
 */
const BASE_UNIT = 'unit';

/**
 * No row gives null and not an object full of nulls, so a reader can tell "nothing planned" from a
 * plan with gaps.
 */
const goalsOf = (row: Row | undefined) =>
  row ? Object.fromEntries(GOALS.map((goal) => [goal, row[goal] ?? null])) : null;

/** Goals of which none is set are the same as none at all. */
function readGoals(input: Input): Row | null {
  const goals = GOALS.map((goal) => {
    const most = goal.endsWith('_pct') ? 100 : Number.MAX_SAFE_INTEGER;
    // A goal that was left out becomes an explicit null, so the saved row names all of GOALS.
    // Sending only visits: 40 stores 40 there and null in the other five.
    const value = optionalNumber(input, goal, { min: 0, max: most }) ?? null;
    if (value !== null && !Number.isInteger(value)) throw badRequest(`${goal} must be a whole number.`);
    return [goal, value] as const;
  });
  // Zero is a goal that is set: visits: 0 is kept, while an input with no goal gives null, which
  // tells the caller to remove the row.
  return goals.some(([, value]) => value !== null) ? Object.fromEntries(goals) : null;
}

/**
 * Takes 2025-03 and refuses 2025-3, 2025-13 and 2025-03-01. The exact form matters, because the
 * month is later used as a prefix to match month_start and is extended by -01 to make a date.
 */
function monthIn(value: unknown): string {
  if (typeof value === 'string' && /^\d{4}-(0[1-9]|1[0-2])$/.test(value)) return value;
  throw badRequest('month must be a month, as 2025-03.');
}

/** What a manager plans for the sales reps: the month's goals, the products to push, and who is visited when. */
export function fieldPlanCalls(routes: Router, services: Services): void {
  const { store } = services;
  const live = (table: string, outlet: StoreRow): Row[] =>
    store.ofOutlet(table, outlet.id).filter((row: Row) => !row.deleted_at);
  // Rows are marked, not dropped, and the readers here filter on deleted_at. Only the id and the
  // mark are written.
  const remove = (write: Writer, table: string, rows: readonly Row[]) => {
    for (const { id } of rows) write.put(table, { id, deleted_at: store.now().toISOString() });
  };

  // A deactivated member drops out of this list, and with it out of the targets answer and of what
  // repIn accepts. A rep without a usable name still shows, as Sales Rep.
  const repsOf = (outlet: StoreRow) =>
    store
      .ofOutlet('store_members', outlet.id)
      .filter(({ role, is_active }) => role === 'agent' && is_active)
      .map(({ user_id }) => ({
        user_id,
        display_name: displayNameOf(store.get('users', user_id) ?? null) || 'Sales Rep',
      }));

  // Takes an unchecked value from a query or a body. Returning the id from the list, not the value
  // itself, guarantees a string that belongs to an active rep of this outlet.
  function repIn(value: unknown, outlet: StoreRow): string {
    const rep = repsOf(outlet).find(({ user_id }) => user_id === value);
    if (!rep) throw badRequest('agent_user_id must be a sales rep of this outlet.');
    return rep.user_id;
  }

  function targetsOf(outlet: StoreRow, month: string) {
    const rows = live('agent_targets', outlet).filter((row) => String(row.month_start).startsWith(month));
    // The team's goals are the row without an agent_user_id. The ?? null makes a missing column
    // and a null one alike, so of(null) finds both.
    const of = (userId: string | null) => goalsOf(rows.find((row) => (row.agent_user_id ?? null) === userId));
    return {
      month,
      team: of(null),
      agents: repsOf(outlet).map((rep) => ({ ...rep, goals: of(rep.user_id) })),
      recruiting: countRecruiting(store, outlet, { month }),
    };
  }

  routes.get('/stores/:storeId/field-plan/targets', (call) => {
    const { outlet } = atFieldOutlet(services, call, RIGHT);
    return { data: targetsOf(outlet, monthIn(call.query.get('month'))) };
  });

  routes.put('/stores/:storeId/field-plan/targets', (call) => {
    const { outlet, user } = atFieldOutlet(services, call, RIGHT);
    const month = monthIn(call.body.month);
    // What isn't mentioned stays as it is: without team the team's goals are untouched, and so are
    // those of reps missing from agents. To clear goals, the entry has to be sent with none of
    // them set.
    const said = [
      ...(call.body.team === undefined ? [] : [{ repId: null, goals: readGoals(asInput(call.body.team)) }]),
      ...inputList(call.body, 'agents').map((entry) => ({
        repId: repIn(entry.agent_user_id, outlet),
        goals: readGoals(entry),
      })),
    ];
    store.change({ userId: user.id }, (write) => {
      for (const { repId, goals } of said) {
        const known = live('agent_targets', outlet).filter(
          (row) => (row.agent_user_id ?? null) === repId && String(row.month_start).startsWith(month),
        );
        const [first, ...others] = known;
        // There should be one row for each rep and month. With goals, the first row found keeps
        // its id and any duplicates go; without goals, every row found goes.
        remove(write, 'agent_targets', goals ? others : known);
        if (!goals) continue;
        const of = { store_id: outlet.id, agent_user_id: repId, month_start: `${month}-01` };
        write.put('agent_targets', { id: first?.id ?? randomUUID(), ...of, ...goals });
      }
    });
    return { data: targetsOf(outlet, month) };
  });

  /** The weekday's route, or that of one date. */
  function scopeIn(outlet: StoreRow, said: (key: string) => unknown) {
    const repId = repIn(said('agent_user_id'), outlet);
    const date = said('date');
    // The value is a string from the query and usually a number from the body, and Number takes
    // both. A missing one becomes 0 from the query's null or NaN from the body's undefined, and
    // the range check below refuses either.
    const weekday = Number(said('weekday'));
    // The pattern checks only the shape, so Date.parse is there for the likes of 2025-13-01. When
    // a date is given it wins, and the weekday isn't even checked.
    if (date && !(typeof date === 'string' && /^\d{4}-\d\d-\d\d$/.test(date) && !Number.isNaN(Date.parse(date))))
      throw badRequest('date must be a date.');
    if (!date && !(Number.isInteger(weekday) && weekday >= 1 && weekday <= 7))
      throw badRequest('weekday must be 1 for Monday to 7 for Sunday.');
    // One of the two fields is filled and the other is an explicit null. This object is also
    // spread into the saved route, so a route belongs either to a weekday or to a date.
    const when = date ? { route_date: String(date), weekday: null } : { route_date: null, weekday };
    // A dated route isn't found under its weekday: the weekday branch asks for rows without a
    // route_date. Planning one special Monday therefore leaves the regular Monday route alone.
    const known = live('agent_routes', outlet).filter(
      (row) =>
        row.agent_user_id === repId &&
        (when.route_date
          ? String(row.route_date).startsWith(when.route_date)
          : !row.route_date && row.weekday === weekday),
    );
    return { repId, when, known };
  }

  // Without a route there are no stops, which lets routeAnswer serve a rep who has none. The sort
  // is numeric, so stop 10 comes after stop 2.
  const stopsOf = (route: Row | undefined): Row[] =>
    route
      ? store
          .having('agent_route_stops', 'route_id', String(route.id))
          .filter((stop: Row) => !stop.deleted_at)
          .sort((a: Row, b: Row) => Number(a.sequence) - Number(b.sequence))
      : [];

  // Names are looked up at the time of the answer and not stored with the stop; a customer row
  // that can't be found gives a null name.
  const routeAnswer = (route: Row | undefined) => ({
    data: {
      route: route && { id: route.id, zone_name: route.zone_name ?? null },
      stops: stopsOf(route).map(({ customer_id, planned_time }) => ({
        customer_id,
        customer_name: store.get('customers', String(customer_id))?.name ?? null,
        planned_time: planned_time ?? null,
      })),
    },
  });

  routes.get('/stores/:storeId/field-plan/routes', (call) => {
    const { outlet } = atFieldOutlet(services, call, RIGHT);
    return routeAnswer(scopeIn(outlet, (key) => call.query.get(key)).known[0]);
  });

  // Without stops the route goes, and the rep drives the weekday's again.
  routes.put('/stores/:storeId/field-plan/routes', (call) => {
    const { outlet, user } = atFieldOutlet(services, call, RIGHT);
    const { repId, when, known } = scopeIn(outlet, (key) => call.body[key]);
    // The customer must belong to this outlet. A planned time is optional, but if given it needs
    // two digits on both sides: 08:30 passes, 8:30 and 24:00 don't.
    const stops = inputList(call.body, 'stops').map((stop) => {
      if (!findOwnRow(store, outlet, 'customers', stop.customer_id)) throw badRequest('There is no such customer.');
      const time = stop.planned_time ?? null;
      if (time !== null && !/^([01]\d|2[0-3]):[0-5]\d$/.test(String(time)))
        throw badRequest('planned_time must be as 08:30.');
      return { customer_id: String(stop.customer_id), planned_time: time };
    });
    if (stops.length > MOST_STOPS) throw badRequest(`A route has at most ${MOST_STOPS} stops.`);
    // Saving matches stops to their old rows by customer, so a customer listed twice would claim
    // the same old row twice.
    if (new Set(stops.map(({ customer_id }) => customer_id)).size < stops.length)
      throw badRequest('A customer is on a route once.');
    const zone_name = optionalName(call.body, 'zone_name') ?? null;
    const saved = store.change({ userId: user.id }, (write) => {
      const [first, ...others] = known;
      // With stops, the first route is kept for reuse and only duplicates go; without stops all
      // go. The stops are marked along with their route, so none stays live under a route that is
      // gone.
      for (const route of stops.length > 0 ? others : known) {
        remove(write, 'agent_route_stops', stopsOf(route));
        remove(write, 'agent_routes', [route]);
      }
      if (stops.length === 0) return undefined;
      const of = { store_id: outlet.id, agent_user_id: repId, ...when, zone_name };
      const route: Row = write.put('agent_routes', { id: first?.id ?? randomUUID(), ...of });
      // A reused route brings its old stops; a route with a fresh id has none, and each stop then
      // gets a new id.
      const before = stopsOf(route);
      remove(
        write,
        'agent_route_stops',
        before.filter((stop) => !stops.some(({ customer_id }) => customer_id === stop.customer_id)),
      );
      // The order of the request is the order of the visits. If the route held A and B and the
      // request says B, C, then A has just been marked, B keeps its id and moves to sequence 1,
      // and C gets a new id and sequence 2.
      stops.forEach((stop, at) => {
        const id = before.find(({ customer_id }) => customer_id === stop.customer_id)?.id ?? randomUUID();
        write.put('agent_route_stops', { id, route_id: route.id, ...stop, sequence: at + 1 });
      });
      return route;
    });
    return routeAnswer(saved);
  });

  /** What the outlet sold of each product in a month. */
  function soldIn(outlet: StoreRow, month: string, productIds: ReadonlySet<string>) {
    const zone = zoneOf(store, outlet);
    // The day needs no padding, since a month has at least 28 of them: 2025-02 gives 2025-02-28.
    const lastDay = `${month}-${daysInMonthKey(month)}`;
    // The month is bounded by the outlet's local midnights, the end excluded. A sale placed late
    // on the last local evening still counts, even if it is already the next month in UTC.
    const begins = Date.parse(storeLocalDayBounds(`${month}-01`, zone).startIso);
    const ends = Date.parse(storeLocalDayBounds(lastDay, zone).endExclusiveIso);
    // Starting each product at zero gives one that sold nothing a real 0, and the map also serves
    // as the filter: lines of products outside it are skipped below.
    const sold = new Map([...productIds].map((id) => [id, { cents: 0, units: 0 }]));
    for (const sale of store.ofOutlet('sales', outlet.id)) {
      const isCounted = !sale.deleted_at && !CLOSED.includes(String(sale.lifecycle_status));
      const at = Date.parse(String(sale.placed_at));
      // Written as a negated range on purpose of the odd case: an unreadable placed_at parses to
      // NaN, fails both comparisons, and is skipped.
      if (!isCounted || !(at >= begins && at < ends)) continue;
      for (const { productId, netCents, quantity } of lineFacts(store, { id: String(sale.id) })) {
        const sum = sold.get(productId);
        if (!sum) continue;
        sum.cents += netCents;
        sum.units += quantity;
      }
    }
    return sold;
  }

  function productTargets(outlet: StoreRow, month: string) {
    const rows = live('outlet_product_sales_targets', outlet).sort(
      (a, b) => Number(a.sort_order) - Number(b.sort_order),
    );
    const sold = soldIn(outlet, month, new Set(rows.map(({ product_id }) => String(product_id))));
    const products = rows.map((row) => {
      // Progress is in cents for a revenue goal and otherwise in the summed line quantities. The
      // conversion factor is handed out beside it and is applied to neither the target nor the
      // progress here.
      const actual = sold.get(String(row.product_id));
      return {
        product_id: row.product_id,
        product_name: store.get('products', String(row.product_id))?.name ?? null,
        metric_type: row.metric_type,
        target_value: row.target_value,
        target_uom_id: row.target_uom_id ?? null,
        target_uom_name: row.target_uom_name ?? null,
        conversion_factor: row.conversion_factor ?? 1,
        progress: { outlet_actual: (row.metric_type === 'revenue' ? actual?.cents : actual?.units) ?? 0 },
      };
    });
    return { data: { month_start: `${month}-01`, max_products: MOST_FOCUS_PRODUCTS, products } };
  }

  routes.get('/stores/:storeId/field-plan/product-targets', (call) => {
    const { outlet } = atFieldOutlet(services, call, RIGHT);
    return productTargets(outlet, monthIn(call.query.get('month')));
  });

  // They hold until they are changed, whatever the month.
  routes.put('/stores/:storeId/field-plan/product-targets', (call) => {
    const { outlet, user } = atFieldOutlet(services, call, RIGHT);
    const said = inputList(call.body, 'products').map((entry, at) => {
      const product = findOwnRow(store, outlet, 'products', entry.product_id);
      if (!product) throw badRequest('There is no such product.');
      const metric_type = oneOf(entry, 'metric_type', ['units', 'revenue']);
      const target_value = requiredNumber(entry, 'target_value', { min: 0 });
      if (!Number.isInteger(target_value)) throw badRequest('target_value must be a whole number.');
      // A unit matters only to a goal in units, and only if it isn't the base unit. On a revenue
      // goal a unit that was sent is ignored, not refused.
      const asked = metric_type === 'units' && entry.target_uom_id && entry.target_uom_id !== BASE_UNIT;
      const unit = asked && unitsWithBase(store, product).find(({ uom_id }) => uom_id === entry.target_uom_id);
      // A goal that nobody touched may be in a pack that is gone since. It counts in stock units all the same.
      const isKept = live('outlet_product_sales_targets', outlet).some(
        (row) => row.product_id === product.id && row.target_uom_id === entry.target_uom_id,
      );
      if (asked && !unit && !isKept) throw badRequest(`${product.name} has no such unit.`);
      // The place in the request becomes the sort order, starting at 1. A factor that is zero or
      // not a number falls back to 1.
      return {
        ...{ product_id: String(product.id), metric_type, target_value, sort_order: at + 1 },
        target_uom_id: unit ? unit.uom_id : null,
        target_uom_name: unit ? (unit.display_name ?? unit.uom_name ?? null) : null,
        conversion_factor: unit ? Number(unit.conversion_factor) || 1 : 1,
      };
    });
    if (said.length > MOST_FOCUS_PRODUCTS) throw badRequest(`At most ${MOST_FOCUS_PRODUCTS} focus products.`);
    if (new Set(said.map(({ product_id }) => product_id)).size < said.length)
      throw badRequest('A product is in focus once.');
    store.change({ userId: user.id }, (write) => {
      const before = live('outlet_product_sales_targets', outlet);
      // A product that is already in focus keeps the id of its row, and the ids collected here
      // decide which rows survive the step below.
      const kept = said.map((target) => {
        const id = before.find(({ product_id }) => product_id === target.product_id)?.id ?? randomUUID();
        return write.put('outlet_product_sales_targets', { id, store_id: outlet.id, ...target }).id;
      });
      // The request is the whole list, not an addition to it: live rows that weren't just written
      // are marked, so an empty list clears the focus.
      remove(
        write,
        'outlet_product_sales_targets',
        before.filter(({ id }) => !kept.includes(id)),
      );
    });
    // The saved targets have no month, but progress needs one. It is the current month by the
    // outlet's own calendar: a business date of 2025-03-09 is cut to 2025-03.
    return productTargets(outlet, businessDateInTimezone(store.now(), zoneOf(store, outlet)).slice(0, 7));
  });
}
