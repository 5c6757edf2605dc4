/*
 * Gathers what a rep sees while visiting a customer: the visit, the goods in the bag, the
 * customer's open orders and balance, and what the visit has brought so far. `loadStopHub` works
 * in two rounds. It first finds the running visit and the rep's bag, and stops with null if there
 * is no visit. It then reads the rest in parallel, since those queries need the visit's id, its
 * customer or the bag's id. The result is a snapshot, so it has to be loaded again after a change
 * in one of `STOP_HUB_TABLES`.
 */
import { withLocalDb } from '@/db';
import type { VisitActivityType } from '@/lib/field/activities';
import { evaluateFieldSellGate } from '@/lib/field/field-selling';
import { vanStockUnitCount } from '@/lib/field/van-inventory';
import type { AgentVisit } from '@/lib/field/visit';
import type { VisitBreakdown } from '@/lib/field/visit-end';
import { loadStoreTimezone } from '@/services/settings/store-timezone';
import { getLocalAgentBagLocation, listLocalBagStockByLocationId } from '@/services/stock/agent-bag-service';
import { listVisitActivities } from './activities';
import { LIVE_SALE_PRED, OPEN_TICKET_STATUSES } from './sale-scope';
import { getActiveVisit, getVisitCommercialBreakdown } from './visit-reads';

/** What changes a visit's hub. */
export const STOP_HUB_TABLES = [
  'agent_visits',
  'agent_visit_activities',
  'sales',
  'credit_transactions',
  'customers',
  'inventory_balances',
  'inventory_locations',
];

/**
 * The query below returns these rows unmapped, so each field name must match a column or alias in
 * its SQL. A total of 4000 with 500 of goods not supplied comes out as 3500.
 */
export interface OpenTicket {
  id: string;
  /** Of what is handed over: less what wasn't supplied. */
  total_cents: number;
  fulfillment_status: string;
  placed_at: string | null;
  /** The visit on which it was booked. */
  visit_id: string | null;
  /**
   * Null when the order has no lines left that aren't deleted.
   */
  first_item_name: string | null;
  /**
   * Counts order lines, not units: one line of 12 pieces is 1.
   */
  item_count: number;
}

/** The orders that a customer still waits for, newest first. */
export const listCustomerOpenTickets = (storeId: string, customerId: string): Promise<OpenTicket[]> =>
  withLocalDb((db) =>
    db.getAllAsync(
      `SELECT s.id, COALESCE(s.total_cents, 0) - COALESCE(s.short_supply_goods_cents, 0)
           - COALESCE(s.short_supply_shipping_cents, 0) AS total_cents, s.fulfillment_status, s.placed_at, s.visit_id,
         (SELECT COUNT(*) FROM sale_items i WHERE i.sale_id = s.id AND i.deleted_at IS NULL) AS item_count,
         (SELECT i.product_name FROM sale_items i WHERE i.sale_id = s.id AND i.deleted_at IS NULL
          ORDER BY i.created_at LIMIT 1) AS first_item_name
       FROM sales s WHERE s.store_id = ? AND s.customer_id = ? AND ${LIVE_SALE_PRED}
         AND s.fulfillment_status IN ${OPEN_TICKET_STATUSES} ORDER BY s.placed_at DESC`,
      [storeId, customerId],
    ),
  );

export interface StopHub {
  visit: AgentVisit;
  /**
   * Null when the rep has no bag. The stock is then an empty list, and the gate is asked with a
   * null location.
   */
  bagLocationId: string | null;
  unitCount: number;
  gate: ReturnType<typeof evaluateFieldSellGate>;
  tickets: OpenTicket[];
  breakdown: VisitBreakdown;
  /** Oldest first, repeats kept. */
  activityTypes: VisitActivityType[];
  /**
   * Is 0 when the customer's row is missing on this device or holds no balance.
   */
  balanceCents: number;
}

/** Null while the rep visits nobody. */
export async function loadStopHub(storeId: string, agentUserId: string): Promise<StopHub | null> {
  // A time zone that can't be loaded doesn't block the page; the visit is then looked up with
  // null.
  const timezone = await loadStoreTimezone(storeId).catch(() => null);
  const [visit, bag] = await Promise.all([
    getActiveVisit(storeId, agentUserId, { timezone }),
    getLocalAgentBagLocation(storeId, agentUserId),
  ]);
  if (!visit) return null;
  // Without a bag the plain empty array passes through `Promise.all` as it is. If one of these
  // reads fails, the whole load fails.
  const [stock, tickets, breakdown, activities, customer] = await Promise.all([
    bag ? listLocalBagStockByLocationId(storeId, bag.id) : [],
    listCustomerOpenTickets(storeId, visit.customer_id),
    getVisitCommercialBreakdown(visit.id),
    listVisitActivities(visit.id),
    withLocalDb((db) =>
      db.getFirstAsync<{ cents: number | null }>('SELECT credit_balance_cents AS cents FROM customers WHERE id = ?', [
        visit.customer_id,
      ]),
    ),
  ]);
  // Worked out once, so that the gate judges the same bag and count that the caller is given.
  const [bagLocationId, unitCount] = [bag?.id ?? null, vanStockUnitCount(stock)];
  return {
    visit,
    bagLocationId,
    unitCount,
    gate: evaluateFieldSellGate({ assignedLocationId: bagLocationId, unitCount }),
    tickets,
    breakdown,
    activityTypes: activities.map((activity) => activity.activity_type),
    balanceCents: customer?.cents ?? 0,
  };
}
