import type { Entity } from '../operation';
import { columnsOf, putPayload } from '../rules';

/** Records without rules of their own: the payload is the row. */
const plain = (table: string, permission: string | readonly string[]): Entity => ({
  permission: () => permission,
  apply: (operation, books) => ({
    row: putPayload(table, operation, books, {
      ...columnsOf(operation.payload, ['customer_name', 'agent_name']),
      id: operation.entityId,
      store_id: operation.outlet.id,
    }),
  }),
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
  agent_visits: plain('agent_visits', 'visits:create'),
  agent_visit_activities: plain('agent_visit_activities', 'visits:create'),
  agent_duty_sessions: plain('agent_duty_sessions', 'visits:create'),
};
