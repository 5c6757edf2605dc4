import { randomUUID } from 'node:crypto';
import { isSuggestedStockName, suggestedRepStockName } from '../../../src/lib/stock/workspace/places';
import type { MemberRow, Row } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { conflict, HttpError } from '../../http/errors';
import { asInput } from '../../http/input';
import { cashHeldAt } from '../money/cash-ups';
import { personName } from '../stock/stock-history';

/** The stock a sales rep carries. Each rep has one van at most, and each van one rep. */
export function vanOf(store: Store, storeId: string, userId: string): Row | undefined {
  return vansOf(store, storeId).find((van) => van.assigned_user_id === userId);
}

export const vansOf = (store: Store, storeId: string): Row[] =>
  store
    .ofOutlet('inventory_locations', storeId)
    .filter((place) => place.location_type === 'agent_bag' && !place.deleted_at);

/** The products that it holds, also those of which more was sold than it had. */
export const heldIn = (store: Store, van: Row): Row[] =>
  store
    .having('inventory_balances', 'location_id', van.id)
    .filter((row) => row.store_id === van.store_id && !row.deleted_at && Number(row.quantity_base) !== 0);

/** Of several products: more than two places would only tell what is left in an open carton. */
export const unitsIn = (store: Store, van: Row): number =>
  Math.round(heldIn(store, van).reduce((total, row) => total + Number(row.quantity_base), 0) * 100) / 100;

/** Who had the van may still bring sales from it: on the road their phone hears of nothing. */
export function takeFromRep(write: Writer, van: Row): void {
  const { id, store_id, assigned_user_id: userId } = van;
  if (userId) write.put('van_holders', { id: `${id}:${userId}`, store_id });
  write.put('inventory_locations', { id: String(id), assigned_user_id: null });
}

export const hasHadVan = (store: Store, van: Row, userId: string): boolean =>
  van.assigned_user_id === userId || store.get('van_holders', `${van.id}:${userId}`) !== undefined;

const inUse = (question: string, van: Row) => conflict(question, { code: 'FIELD_STOCK_IN_USE', location_id: van.id });

/** Gives a rep a van: a new one, or one that exists, which may have to be taken from somebody else. */
export function assignVan(write: Writer, store: Store, member: MemberRow, choice: unknown): Row | undefined {
  const { action, id, location_id: locationId, name, confirm_in_use: isConfirmed } = asInput(choice);
  const label = typeof name === 'string' && name.trim() ? name.trim() : undefined;
  if (action === 'assign') {
    const van = vansOf(store, member.store_id).find((row) => row.id === locationId);
    if (!van) throw conflict('This Van Inventory no longer exists.', { code: 'FIELD_STOCK_NOT_FOUND' });
    return handOver(write, store, van, { member, name: label, isConfirmed: isConfirmed === true });
  }
  const own = vanOf(store, member.store_id, member.user_id);
  if (action !== 'create' || (own && !id)) return own;
  // The form keeps the id, so a call whose answer got lost finds the van that it has made.
  const made = id ? store.get('inventory_locations', String(id)) : undefined;
  if (made && !vansOf(store, member.store_id).includes(made)) throw conflict('This id belongs to another place.');
  const van =
    made ?? createVan(write, store, member.store_id, { name: label, userId: null, ...(id ? { id: String(id) } : {}) });
  return handOver(write, store, van, { member, isConfirmed: isConfirmed === true });
}

/** The van may have gone to somebody else since, which a newcomer can't be asked about: a manager gives them another. */
export function giveInvitedVan(write: Writer, store: Store, member: MemberRow, choice: unknown): void {
  try {
    assignVan(write, store, member, choice);
  } catch (error) {
    if (!(error instanceof HttpError)) throw error;
  }
}

/** Whoever had the van is left without one, and the rep leaves the van that they had. */
function handOver(
  write: Writer,
  store: Store,
  van: Row,
  { member, name, isConfirmed }: { member: MemberRow; name?: string; isConfirmed: boolean },
): Row {
  const isTaken = van.assigned_user_id && van.assigned_user_id !== member.user_id;
  if (isTaken) refuseWithCash(store, van);
  if (isTaken && !isConfirmed) throw inUse(`${van.name} belongs to another sales rep. Give it to this person?`, van);
  const former = vansOf(store, member.store_id).filter(
    (other) => other.id !== van.id && other.assigned_user_id === member.user_id,
  );
  const loaded = former.find((other) => heldIn(store, other).length > 0);
  if (loaded && !isConfirmed) {
    throw inUse(`This person still has goods in ${loaded.name}. Change vans, and leave them there?`, loaded);
  }
  for (const other of [...former, ...(isTaken ? [van] : [])]) takeFromRep(write, other);
  const own = suggestedRepStockName(personName(store, member.user_id));
  return write.put('inventory_locations', {
    id: van.id,
    assigned_user_id: member.user_id,
    name: name ?? (isSuggestedStockName(String(van.name ?? '')) ? own : van.name),
  });
}

export function freeVan(write: Writer, store: Store, van: Row, isConfirmed: boolean): void {
  refuseWithCash(store, van);
  if (heldIn(store, van).length > 0 && !isConfirmed) {
    throw inUse(`${van.name} still holds goods. Take it from its sales rep, and leave them in the van?`, van);
  }
  takeFromRep(write, van);
}

export function deleteVan(write: Writer, store: Store, van: Row): void {
  const refuse = (why: string) => conflict(why, { code: 'FIELD_STOCK_NOT_EMPTY', location_id: van.id });
  if (van.assigned_user_id) throw refuse(`${van.name} belongs to a sales rep. Unassign it first.`);
  if (heldIn(store, van).length > 0) throw refuse(`${van.name} still holds goods. Return them to the floor first.`);
  const isOnTheWay = ['source_location_id', 'destination_location_id']
    .flatMap((end) => store.having('stock_transfers', end, van.id))
    .some((transfer) => ['pending', 'shipped'].includes(String(transfer.status)));
  if (isOnTheWay) throw refuse(`A transfer with ${van.name} isn't finished yet.`);
  write.put('inventory_locations', { id: van.id, deleted_at: store.now().toISOString(), is_active: false });
}

/** Without a rep it is free. */
export function createVan(
  write: Writer,
  store: Store,
  storeId: string,
  { id = randomUUID(), name, userId }: { id?: string; name?: string; userId: string | null },
): Row {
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

/** Somebody who still carries goods or cash can't change jobs or leave: first the van is settled. */
export function refuseLoadedVan(store: Store, member: MemberRow): void {
  const van = vanOf(store, member.store_id, member.user_id);
  if (van && heldIn(store, van).length > 0) throw unsettled(store, van);
  if (van) refuseWithCash(store, van);
}

/** Only who has a van can hand in its cash: without one, nobody would ask for it again. */
function refuseWithCash(store: Store, van: Row): void {
  if (van.assigned_user_id && cashOfVan(store, van) > 0) throw unsettled(store, van);
}

const cashOfVan = (store: Store, van: Row): number =>
  cashHeldAt(store, String(van.store_id), String(van.assigned_user_id), store.now().toISOString());

function unsettled(store: Store, van: Row): HttpError {
  const holder = personName(store, van.assigned_user_id);
  return conflict(`${holder} still holds stock or cash from the van. Settle the van first.`, {
    code: 'FIELD_STOCK_UNSETTLED',
    location_id: van.id,
    holder_user_id: van.assigned_user_id,
    holder_name: holder,
    unit_count: unitsIn(store, van),
    cash_cents: cashOfVan(store, van),
  });
}
