import type { Entity } from '../operation';
import { columnsOf, putPayload } from '../rules';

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
};
