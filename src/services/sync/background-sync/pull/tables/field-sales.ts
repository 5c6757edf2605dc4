/*
 * Rules for pulled rows of the agents' field work and of van settlements. Most go through one
 * shared writer, `applyFieldRows`, which is told the table's name; settlements have a writer of
 * their own, and their lines are stored as sent. Removing and holding back come from the shared
 * rules, except that a settlement's line waits with its settlement.
 */
import { filledText } from '@/lib/values/server-row';
import { applyFieldRows, type FieldTable, withVisitTimes } from '@/services/field/server-rows';
import { applyVanSettlementRow } from '@/services/sync/sync-apply/pull-snapshot';
import type { TableRule } from '../row-change';
import { storedAsSent, writtenBy } from './rule';

const fieldTable = (table: FieldTable): TableRule =>
  writtenBy(table, (db, rows, options) => applyFieldRows(db, table, rows, options));

const visits = fieldTable('agent_visits');

const agentVisits: TableRule = {
  ...visits,
  // Only writing sees the row with its visit times; removing and holding back work on the row as
  // it came.
  write: (run, changes) =>
    visits.write(
      run,
      changes.map((change) => ({ ...change, row: withVisitTimes(change.row) })),
    ),
};

/**
 * The usual check would look for the line's own id, find nothing unsent, and let the server's
 * lines into a count that still waits here.
 */
const settlementLines: TableRule = {
  ...storedAsSent('van_settlement_lines'),
  // A count goes out as a whole: its lines have no outbox rows of their own.
  isHeld: ({ unsent }, { row, storeId }) =>
    unsent.has({ id: filledText(row.settlement_id), storeId }, 'van_settlements'),
};

export const FIELD_SALES_TABLES: Readonly<Record<string, TableRule>> = {
  customer_service_covers: fieldTable('customer_service_covers'),
  agent_duty_sessions: fieldTable('agent_duty_sessions'),
  agent_visits: agentVisits,
  agent_visit_activities: fieldTable('agent_visit_activities'),
  agent_routes: fieldTable('agent_routes'),
  agent_route_stops: fieldTable('agent_route_stops'),
  agent_targets: fieldTable('agent_targets'),
  outlet_product_sales_targets: fieldTable('outlet_product_sales_targets'),
  van_settlements: writtenBy('van_settlements', applyVanSettlementRow),
  van_settlement_lines: settlementLines,
};
