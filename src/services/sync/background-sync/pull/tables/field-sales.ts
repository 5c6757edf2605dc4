import { shouldApplyIncomingVisit } from '@/lib/field/visit-status';
import { applyVanSettlementRow } from '@/services/sync/sync-apply/pull-snapshot';
import type { RowChange, TableRule } from '../row-change';
import { storedAsSent, writtenBy } from './rule';

const SYNCED = { fixed: { synced: 1 } };

const visits = storedAsSent('agent_visits', {
  ...SYNCED,
  filledColumns: ['merchant_id', 'status', 'ended_at', 'notes', 'unproductive_reason', 'version', 'deleted_at'],
  defaults: { status: 'active', version: 1 },
});

/** Other devices may not know yet that a visit has ended here; they can't open it again. */
const agentVisits: TableRule = {
  ...visits,
  async write(run, changes) {
    const stored = await run.db.getAllAsync<{ id: string; status: string | null }>(
      'SELECT id, status FROM agent_visits WHERE id IN (SELECT value FROM json_each(?))',
      [JSON.stringify(changes.map(({ id }) => id))],
    );
    const known = new Map<unknown, string | null>(stored.map(({ id, status }) => [id, status]));
    const wanted = changes.filter(({ id, row }) => {
      const incomingStatus = row.status ? String(row.status) : 'active';
      const isWanted = shouldApplyIncomingVisit({ localStatus: known.get(id), incomingStatus });
      if (isWanted) known.set(id, incomingStatus);
      else console.log('[backgroundSync] Skipping agent_visits reopen of ended visit:', id);
      return isWanted;
    });
    await visits.write(run, wanted.map(withStart));
  },
};

/** A visit that doesn't say when it was written was so when it began. */
function withStart(change: RowChange): RowChange {
  const { started_at, created_at, updated_at } = change.row;
  const times = { created_at: created_at ?? started_at, updated_at: updated_at ?? started_at };
  return { ...change, row: { ...change.row, ...times } };
}

export const FIELD_SALES_TABLES: Readonly<Record<string, TableRule>> = {
  agent_duty_sessions: storedAsSent('agent_duty_sessions', SYNCED),
  agent_visits: agentVisits,
  agent_visit_activities: storedAsSent('agent_visit_activities', { ...SYNCED, jsonColumns: ['payload'] }),
  agent_routes: storedAsSent('agent_routes'),
  agent_route_stops: storedAsSent('agent_route_stops'),
  agent_targets: storedAsSent('agent_targets'),
  outlet_product_sales_targets: storedAsSent('outlet_product_sales_targets'),
  van_settlements: writtenBy('van_settlements', applyVanSettlementRow),
  van_settlement_lines: storedAsSent('van_settlement_lines'),
};
