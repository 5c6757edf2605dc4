import { businessDateInTimezone } from '../../../src/lib/dates/store-timezone';
import { displayNameOf } from '../../../src/lib/text/person-name';
import type { StoreRow } from '../../data/rows';
import type { Store } from '../../data/store';
import { zoneOf } from '../outlets';

/** Days of the outlet, as "2025-03-31", or a month, as "2025-03". An empty one sets no bound. */
interface Period {
  month?: string;
  from?: string;
  to?: string;
}

/** Of the customers added in a period: how many each sales rep brought, and how many each has now. */
export function countRecruiting(store: Store, outlet: StoreRow, { month = '', from = '', to = '' }: Period) {
  const timezone = zoneOf(store, outlet);
  const isAsked = (time: unknown) => {
    const day = businessDateInTimezone(new Date(String(time)), timezone);
    return day.startsWith(month) && day >= from && (to === '' || day <= to);
  };
  const added = store
    .ofOutlet('customers', outlet.id)
    .filter((row) => !row.is_default && !row.deleted_at && isAsked(row.created_at));
  const rows = store
    .ofOutlet('store_members', outlet.id)
    .filter(({ role }) => role === 'agent')
    .map(({ user_id }) => ({
      user_id,
      display_name: displayNameOf(store.get('users', user_id) ?? null) || 'Sales Rep',
      created: added.filter((row) => row.created_by === user_id).length,
      owned: added.filter((row) => row.primary_owner_id === user_id).length,
    }))
    .filter(({ created, owned }) => created + owned > 0);
  return {
    store_pool_owned: added.filter((row) => !row.primary_owner_id).length,
    unattributed_created: added.filter((row) => !row.created_by).length,
    rows,
  };
}
