/*
 * Reads and saves the manager's field plan through the API: targets, routes and focus products.
 * Routes and focus products are replaced as a whole, so their saves first fetch the current state,
 * merge the edit into it by comparing with what was opened, and then put the result. Focus
 * products also cope with a server that lacks the endpoint. Only the sellable units come from the
 * device.
 */
import { API_ERROR_REASON, ApiError } from '@/lib/api/api-error';
import { isMissingApiRouteError } from '@/lib/api/api-route';
import {
  FIELD_PLAN_MAX_FOCUS,
  FIELD_PLAN_OFFLINE_COPY,
  type ProductTargetPayload,
  type ProductTargetRow,
  type TeamTargetsRequest,
} from '@/lib/field/field-plan';
import type { FieldGoals } from '@/lib/field/goal-inputs';
import { type SellableUom, sellableUomList } from '@/lib/quantities/sellable-units';
import { withOthersRows } from '@/lib/values/changes';
import { apiClient } from '@/services/api';
import { getProductUomStacksLocal } from '@/services/catalog/units/unit-stacks';

// The plan lives on the server, and reaches the reps' devices with their next sync.

export interface FieldPlanRecruiting {
  store_pool_owned: number;
  unattributed_created: number;
  rows: { user_id: string; display_name: string; created: number; owned: number }[];
}

export interface FieldPlanTargets {
  month: string;
  team: FieldGoals | null;
  agents: { user_id: string; display_name: string; goals: FieldGoals | null }[];
  recruiting: FieldPlanRecruiting | null;
}

export interface PlannedStop {
  /**
   * Identifies the stop when an edited route is merged with the server's.
   */
  customer_id: string;
  customer_name?: string | null;
  planned_time: string | null;
}

export interface PlannedRoute {
  route?: { zone_name: string | null } | null;
  stops: PlannedStop[];
}

/** The weekday's route when there is one, else that of the date. */
export interface RouteScope {
  /**
   * The weekday is tested for truth, so 0 counts as not given and the date is used.
   */
  agentUserId: string;
  weekday?: number | null;
  date?: string | null;
}

export interface ProductTargets {
  month_start: string;
  max_products: number;
  products: ProductTargetRow[];
}

/**
 * `part` is appended as it is, because it may carry a query string; callers encode the values in
 * it themselves.
 */
const planPath = (storeId: string, part: string) => `/stores/${encodeURIComponent(storeId)}/field-plan/${part}`;

export async function fetchFieldPlanTargets(storeId: string, month: string): Promise<FieldPlanTargets> {
  const path = planPath(storeId, `targets?month=${encodeURIComponent(month)}`);
  return (await apiClient.get<{ data: FieldPlanTargets }>(path)).data;
}

export async function saveFieldPlanTargets(storeId: string, body: TeamTargetsRequest): Promise<FieldPlanTargets> {
  return (await apiClient.put<{ data: FieldPlanTargets }>(planPath(storeId, 'targets'), body)).data;
}

export async function fetchFieldPlanRoute(
  storeId: string,
  { agentUserId, weekday, date }: RouteScope,
): Promise<PlannedRoute> {
  // At most one of weekday and date is sent, the weekday first, just as `putRoute` does when
  // saving.
  const query = new URLSearchParams({ agent_user_id: agentUserId });
  if (weekday) query.append('weekday', String(weekday));
  else if (date) query.append('date', date);
  return (await apiClient.get<{ data: PlannedRoute }>(planPath(storeId, `routes?${query}`))).data;
}

export interface EditedRoute {
  zone_name: string | null;
  stops: readonly PlannedStop[];
}

/** The server takes a route whole, so what somebody else has changed since it was opened goes along. */
export async function saveFieldPlanRoute(
  storeId: string,
  at: RouteScope,
  { opened, route }: Record<'opened' | 'route', EditedRoute>,
): Promise<PlannedRoute> {
  // Fetched at the moment of saving, since `opened` may be long out of date by then.
  const now = await fetchFieldPlanRoute(storeId, at);
  // The name is sent only if this manager changed it. Opened as "North" and left alone, while
  // somebody else made it "South", it stays "South".
  const isRenamed = opened.zone_name !== route.zone_name;
  return putRoute(storeId, at, {
    zone_name: isRenamed ? route.zone_name : (now.route?.zone_name ?? null),
    stops: withOthersRows('customer_id', { opened: opened.stops, rows: route.stops }, now.stops),
  });
}

/** On a date, the rep drives the weekday's route again. */
export const dropFieldPlanRoute = (storeId: string, at: RouteScope): Promise<PlannedRoute> =>
  putRoute(storeId, at, { zone_name: null, stops: [] });

async function putRoute(storeId: string, { agentUserId, weekday, date }: RouteScope, route: EditedRoute) {
  // Drops `customer_name`, which is there for display, and keeps the order of the stops.
  const stops = route.stops.map(({ customer_id, planned_time }) => ({ customer_id, planned_time }));
  const body = { agent_user_id: agentUserId, ...(weekday ? { weekday } : { date }), zone_name: route.zone_name, stops };
  return (await apiClient.put<{ data: PlannedRoute }>(planPath(storeId, 'routes'), body)).data;
}

/**
 * A plain 404 or 501 counts too, not only an error recognised as a missing route.
 */
const isProductTargetsApiUnavailable = (error: unknown): boolean =>
  isMissingApiRouteError(error) ||
  (error instanceof ApiError && (error.statusCode === 404 || error.statusCode === 501));

/**
 * Stands in when there is no endpoint. "2025-03" becomes "2025-03-01"; text of another shape is
 * passed on unchanged.
 */
export const emptyProductTargets = (month: string): ProductTargets => ({
  month_start: /^\d{4}-\d\d$/.test(month) ? `${month}-01` : month,
  max_products: FIELD_PLAN_MAX_FOCUS,
  products: [],
});

/**
 * A missing endpoint is an expected answer for these calls, and is dealt with by their `catch`.
 */
const QUIET = { suppressExpectedNotFoundLog: true };

export async function fetchFieldPlanProductTargets(
  storeId: string,
  month: string,
): Promise<{ data: ProductTargets; apiAvailable: boolean }> {
  try {
    const path = planPath(storeId, `product-targets?month=${encodeURIComponent(month)}`);
    const { data } = await apiClient.get<{ data: ProductTargets }>(path, undefined, QUIET);
    return { data, apiAvailable: true };
  } catch (error) {
    // `apiAvailable` tells a server without the endpoint from one whose list is empty. Other
    // failures go on to the caller.
    if (isProductTargetsApiUnavailable(error)) return { data: emptyProductTargets(month), apiAvailable: false };
    throw error;
  }
}

/** The server takes the list whole, so what somebody else has changed since it was opened goes along. */
export async function saveFieldPlanProductTargets(
  storeId: string,
  month: string,
  edit: Record<'opened' | 'rows', readonly ProductTargetPayload[]>,
): Promise<ProductTargets> {
  try {
    // A missing endpoint doesn't throw here but gives an empty list. The put below is then what
    // fails, and leads to the message in the `catch`.
    const { data: now } = await fetchFieldPlanProductTargets(storeId, month);
    // Brings the server's rows into the shape of the edited ones, so that the two can be merged.
    // Any metric other than `revenue` is taken as `units`.
    const rows = now.products.map(
      (row, at): ProductTargetPayload => ({
        product_id: row.product_id,
        metric_type: row.metric_type === 'revenue' ? 'revenue' : 'units',
        target_value: row.target_value,
        target_uom_id: row.target_uom_id ?? null,
        sort_order: at + 1,
      }),
    );
    const merged = withOthersRows('product_id', edit, rows);
    // Numbered again from 1, because merged rows can come from two lists that each had their own
    // numbering.
    const body = { products: merged.map((row, at) => ({ ...row, sort_order: at + 1 })) };
    const path = planPath(storeId, 'product-targets');
    return (await apiClient.put<{ data: ProductTargets }>(path, body, undefined, QUIET)).data;
  } catch (error) {
    if (isProductTargetsApiUnavailable(error))
      throw new Error('Focus products are not available on this server yet. Save again after staging is updated.');
    throw error;
  }
}

/** The units in which each product is sold, largest first. A goal is a number of whole stock units. */
export async function loadSellableUnits(productIds: readonly string[]): Promise<Map<string, readonly SellableUom[]>> {
  // Units smaller than one stock unit are left out: a factor of 0.5 goes, 12 stays. A missing or
  // zero factor is kept. Each product asked for gets an entry, even one without units.
  const stacks = await getProductUomStacksLocal(productIds);
  return new Map(
    productIds.map((id) => [
      id,
      sellableUomList((stacks.get(id) ?? []).filter(({ conversion_factor: size }) => !size || size >= 1)),
    ]),
  );
}

/**
 * Typed as `unknown` so that `includes` accepts whatever reason an error carries.
 */
const NO_CONNECTION: readonly unknown[] = [API_ERROR_REASON.DEVICE_OFFLINE, API_ERROR_REASON.SERVER_UNREACHABLE];

/** What a failed save tells the manager. */
export function fieldPlanFailure(error: unknown, fallback: string): string {
  // Asked before the error's own message is used, so that a lost connection gets the offline text.
  if (error instanceof ApiError && NO_CONNECTION.includes(error.reason)) return FIELD_PLAN_OFFLINE_COPY;
  // `fallback` is only for thrown values that aren't an `Error`.
  return error instanceof Error ? error.message : fallback;
}
