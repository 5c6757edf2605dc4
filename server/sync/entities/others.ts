import { may } from '../../auth/roles';
import type { Entity } from '../operation';
import { denied } from '../rights';
import { columnsOf, putPayload } from '../rules';

/** What a sales rep did on the road: the payload is the row, and it is theirs. */
const fieldWork = (table: string): Entity => ({
  permission: () => 'visits:create',
  apply(operation, books) {
    const { payload, entityId, outlet, author, member } = operation;
    const doer = books.store.get(table, entityId)?.agent_user_id ?? payload.agent_user_id ?? author.id;
    if (doer !== author.id && !may(member, 'agents:manage')) throw denied('agents:manage');
    const columns = columnsOf(payload, ['customer_name', 'agent_name']);
    const row = { ...columns, agent_user_id: doer, id: entityId, store_id: outlet.id };
    return { row: putPayload(table, operation, books, row) };
  },
});

const storeSettings: Entity = {
  permission: () => 'settings:update',
  apply(operation, books) {
    const { payload, outlet } = operation;
    const columns = columnsOf(payload, ['stock_authority', 'store_protocol_version']);
    const named = payload.changed_fields;
    if (!Array.isArray(named)) {
      return { row: putPayload('store_settings', operation, books, { ...columns, store_id: outlet.id }) };
    }
    // The whole row travels, but the rest of it may be older than what another till has set meanwhile.
    const changes = Object.fromEntries(Object.entries(columns).filter(([name]) => named.includes(name)));
    return { row: books.write.put('store_settings', { ...changes, store_id: outlet.id }) };
  },
};

export const OTHERS: Record<string, Entity> = {
  store_settings: storeSettings,
  agent_visits: fieldWork('agent_visits'),
  agent_visit_activities: fieldWork('agent_visit_activities'),
  agent_duty_sessions: fieldWork('agent_duty_sessions'),
};
