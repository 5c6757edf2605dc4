import { randomUUID } from 'node:crypto';
import type { MemberRow, Row } from '../data/rows';
import type { Store, Writer } from '../data/store';
import { conflict } from '../http/errors';
import { asInput } from '../http/input';

/** The stock a sales rep carries. Each rep has one van at most, and each van one rep. */
export function vanOf(store: Store, storeId: string, userId: string): Row | undefined {
  return vansOf(store, storeId).find((van) => van.assigned_user_id === userId);
}

export const vansOf = (store: Store, storeId: string): Row[] =>
  store
    .ofOutlet('inventory_locations', storeId)
    .filter((place) => place.location_type === 'agent_bag' && !place.deleted_at);

export function unitsIn(store: Store, van: Row): number {
  return store
    .ofOutlet('inventory_balances', String(van.store_id))
    .filter((row) => row.location_id === van.id)
    .reduce((total, row) => total + Number(row.quantity_base), 0);
}

/** Gives a rep a van: a new one, or one that exists, which may have to be taken from somebody else. */
export function assignVan(write: Writer, store: Store, member: MemberRow, choice: unknown): Row | undefined {
  const { action, location_id: locationId, name, confirm_in_use: isConfirmed } = asInput(choice);
  const label = typeof name === 'string' && name.trim() ? name.trim() : undefined;
  if (action === 'assign') {
    const van = vansOf(store, member.store_id).find((row) => row.id === locationId);
    if (!van) throw conflict('This Van Inventory no longer exists.', { code: 'FIELD_STOCK_NOT_FOUND' });
    const isTaken = van.assigned_user_id && van.assigned_user_id !== member.user_id;
    if (isTaken && isConfirmed !== true) {
      throw conflict(`${van.name} belongs to another sales rep. Give it to this person?`, {
        code: 'FIELD_STOCK_IN_USE',
        location_id: van.id,
      });
    }
    return write.put('inventory_locations', {
      id: van.id,
      assigned_user_id: member.user_id,
      ...(label && { name: label }),
    });
  }
  const own = vanOf(store, member.store_id, member.user_id);
  if (own || action !== 'create') return own;
  return createVan(write, store, member.store_id, { name: label, userId: member.user_id });
}

/** Without a rep it is free. */
export function createVan(
  write: Writer,
  store: Store,
  storeId: string,
  { name, userId }: { name?: string; userId: string | null },
): Row {
  const id = randomUUID();
  return write.put('inventory_locations', {
    id,
    store_id: storeId,
    merchant_id: store.get('stores', storeId)?.merchant_id,
    code: `agent-bag-${id.slice(0, 8)}`,
    name: name ?? 'Van Inventory',
    location_type: 'agent_bag',
    assigned_user_id: userId,
    is_active: true,
    is_default: false,
    is_default_floor: false,
    is_sellable: true,
  });
}

/** Somebody who still carries goods can't change jobs or leave: they have to be counted and taken back first. */
export function refuseLoadedVan(store: Store, member: MemberRow): void {
  const van = vanOf(store, member.store_id, member.user_id);
  const units = van ? unitsIn(store, van) : 0;
  if (van && units !== 0) {
    throw conflict('This person still holds van stock. Settle the van first.', {
      code: 'FIELD_STOCK_UNSETTLED',
      location_id: van.id,
      unit_count: units,
    });
  }
}
