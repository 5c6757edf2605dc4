/*
 * Compiles a scope (floor, one warehouse, vans or all) into SQL pieces that a query over products
 * can embed: a quantity expression, the joins it needs and their parameters. Floor stock has its
 * own expression, and other places are summed from their balances by location id. Each plan is
 * checked before it is returned, and a broken rule throws. For a given outlet the joins then go
 * through planJoinsAtOutlet, and the quantity expression can be turned into a stock filter.
 */
import { floorStockJoinsSql } from '@/db/stock';
import type { InventoryStockFilter } from '@/lib/stock/grid/row';
import type { InventoryScope } from '@/lib/stock/grid/scope';
import { DEFAULT_LOW_STOCK_THRESHOLD } from '@/lib/stock/low-stock';
import { FLOOR_STOCK_EXPR } from '../inventory-list';

/** How a query over products `p` comes by each one's quantity in a scope. Only the joins hold placeholders. */
export interface InventoryQtyPlan {
  kind: InventoryScope['kind'];
  qtySql: string;
  joinsSql: string;
  bindParams: string[];
}

export interface InventoryQtyPlanInput {
  scope: InventoryScope;
  assignedWarehouseIds: readonly string[];
  floorLocationId: string | null;
  isolationLocationId?: string | null;
  fieldStockLocationIds?: readonly string[];
}

type Quantity = Omit<InventoryQtyPlan, 'kind'>;

/**
 * Kept as one constant because planJoinsAtOutlet finds this exact text in a plan and replaces it.
 */
const FLOOR_JOINS = floorStockJoinsSql();
const FLOOR: Quantity = { qtySql: FLOOR_STOCK_EXPR, joinsSql: FLOOR_JOINS, bindParams: [] };
const KINDS_OF_PLACE = ['agent_bag', 'isolation', 'floor', 'warehouse'];

export function compileInventoryQtyPlan(input: InventoryQtyPlanInput): InventoryQtyPlan {
  const plan = { kind: input.scope.kind, ...quantityOf(input) };
  assertQtyPlanInvariants(plan, input.floorLocationId, input.isolationLocationId);
  return plan;
}

function quantityOf(input: InventoryQtyPlanInput): Quantity {
  const { scope, assignedWarehouseIds, floorLocationId, isolationLocationId, fieldStockLocationIds = [] } = input;
  // The floor is barred because its own expression already counts it, the depot because its goods
  // are not for sale. Names of kinds and blanks are no location ids.
  const neverSummed = [...KINDS_OF_PLACE, '', floorLocationId, isolationLocationId];
  const cleaned = (ids: readonly string[]) => [...new Set(ids)].filter((id) => !neverSummed.includes(id));
  if (scope.kind === 'floor') return FLOOR;
  // Not cleaned, unlike the lists: a floor or depot id has to reach the invariant check and throw,
  // where cleaning would quietly show 0.
  if (scope.kind === 'warehouse') return locationSum([scope.locationId]);
  if (scope.kind === 'field_stock') return locationSum(cleaned(fieldStockLocationIds));

  const others = locationSum(cleaned([...assignedWarehouseIds, ...fieldStockLocationIds]));
  // With no other place left, "all" is just the floor, though the plan's kind stays "all".
  if (others.bindParams.length === 0) return FLOOR;
  // The floor's joins hold no placeholders at this point, so the parameters are those of the other
  // places alone.
  return { ...others, qtySql: `(${FLOOR.qtySql}) + ${others.qtySql}`, joinsSql: `${FLOOR_JOINS} ${others.joinsSql}` };
}

/** A warehouse has a balance for each outlet that it serves, and all of them count. */
function locationSum(ids: string[]): Quantity {
  // An empty list would give `IN ()`, which the check below refuses, so the quantity is a plain 0
  // with no join.
  if (ids.length === 0) return { qtySql: '0', joinsSql: '', bindParams: [] };
  return {
    qtySql: 'COALESCE(wh_sum.qty, 0)',
    joinsSql: `LEFT JOIN (
      SELECT ib.product_id, SUM(ib.quantity_base) AS qty FROM inventory_balances ib
      WHERE ib.location_id IN (${ids.map(() => '?').join(', ')}) GROUP BY ib.product_id
    ) wh_sum ON wh_sum.product_id = p.id`,
    bindParams: ids,
  };
}

/** Guards against counting the floor twice, and against counting damaged goods as stock. */
export function assertQtyPlanInvariants(
  { kind, qtySql, joinsSql, bindParams }: InventoryQtyPlan,
  floorLocationId: string | null,
  isolationLocationId: string | null = null,
): void {
  const refuse = (isBroken: boolean, message: string) => {
    if (isBroken) throw new Error(message);
  };
  const binds = (id: string | null) => id !== null && bindParams.includes(id);
  if (kind === 'floor') {
    refuse(qtySql !== FLOOR_STOCK_EXPR, 'floor qtySql must be FLOOR_STOCK_EXPR');
    refuse(/wh_sum|wh_balance/.test(qtySql + joinsSql), 'floor plan must not add a warehouse SUM');
    return;
  }
  // A filter by outlet would lose part of a shared warehouse: with balances of 100 and 50 for two
  // outlets, the first would see 100 and not 150.
  refuse(/(ib|wh_balance)\.store_id/.test(joinsSql), 'warehouse lookup must not filter inventory_balances.store_id');
  if (kind === 'warehouse') {
    refuse(/FLOOR_STOCK|floor_balance/.test(qtySql), 'warehouse qtySql must not add FLOOR_STOCK_EXPR');
    refuse(binds(floorLocationId), 'warehouse plan must not bind the floor location_id');
  }
  refuse(binds(floorLocationId), 'floor location_id must not appear in warehouse binds');
  refuse(binds(isolationLocationId), 'qty plan must not bind isolation location_id');
  refuse(/IN\s*\(\s*\)/i.test(joinsSql), 'All qty plan must not emit IN ()');
}

/** A product of a shared catalog may belong to another outlet: the floor must be the one that is shown. */
export function planJoinsAtOutlet(plan: InventoryQtyPlan, storeId: string): { sql: string; bindParams: string[] } {
  // Plans for a warehouse or for vans have no floor part and pass through unchanged.
  if (!plan.joinsSql.includes(FLOOR_JOINS)) return { sql: plan.joinsSql, bindParams: plan.bindParams };
  // Placeholders bind by position. The floor's joins stand first in the text, so their four outlet
  // ids go before the location ids. If floorStockJoinsSql gains or loses a placeholder, this list
  // has to change with it.
  return {
    sql: plan.joinsSql.replace(FLOOR_JOINS, floorStockJoinsSql('?')),
    bindParams: [storeId, storeId, storeId, storeId, ...plan.bindParams],
  };
}

/** Stock below 0 passes only "all". */
export function stockFilterSql(qtySql: string, filter: InventoryStockFilter): string {
  // A product's own threshold wins, even when it is 0. The default stands in only for null.
  const threshold = `COALESCE(p.low_stock_threshold, ${DEFAULT_LOW_STOCK_THRESHOLD})`;
  if (filter === 'all') return '1 = 1';
  if (filter === 'in_stock') return `(${qtySql}) > ${threshold}`;
  // With a threshold of 10, a stock of 11 is in stock, 10 and 1 are low, and exactly 0 is out.
  return filter === 'low_stock' ? `(${qtySql}) > 0 AND (${qtySql}) <= ${threshold}` : `(${qtySql}) = 0`;
}
