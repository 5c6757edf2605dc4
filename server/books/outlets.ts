import { randomInt, randomUUID } from 'node:crypto';
import { timeZoneOf } from '../../src/lib/countries/time-zones';
import { DEFAULT_STORE_TIMEZONE, resolveStoreTimezone } from '../../src/lib/dates/store-timezone';
import { hasMadeAccount, orgRoleAt } from '../auth/organisation-members';
import type { MemberRow, Row, StoreRow, UserRow } from '../data/rows';
import type { Store, Writer } from '../data/store';
import { FLOOR_CODE } from './stock/stock';

/** Devices go by the settings. */
export const zoneOf = (store: Store, outlet: StoreRow): string =>
  resolveStoreTimezone(store.get('store_settings', outlet.id)?.timezone ?? outlet.timezone);

export interface NewOutlet {
  columns: Row;
  merchantId: string;
  catalogId: string | null;
  owner: UserRow;
}

/** An outlet that can sell at once: its settings, its floor, its depot for damaged goods, and its owner on the team. */
export function openOutlet(
  write: Writer,
  { columns, merchantId, catalogId, owner }: NewOutlet,
  newId: () => string = randomUUID,
): { store: StoreRow; member: MemberRow } {
  const store = write.put('stores', {
    id: newId(),
    country_code: 'GH',
    currency_code: 'GHS',
    timezone: 'Africa/Accra',
    target: ['b2c'],
    store_type: 'retail',
    tax_rate: 0,
    is_active: true,
    accepts_new_commerce: true,
    fulfill_from_warehouse: false,
    ...columns,
    merchant_id: merchantId,
    catalog_id: catalogId,
    owner_id: owner.id,
  });
  write.put('store_settings', {
    store_id: store.id,
    currency_code: store.currency_code,
    timezone: store.timezone,
    stock_authority: 'balances_v1',
    store_protocol_version: 2,
  });
  const place = { store_id: store.id, merchant_id: merchantId, is_active: true, is_default: false };
  write.put('inventory_locations', {
    ...place,
    id: newId(),
    code: FLOOR_CODE,
    name: 'Floor',
    location_type: 'floor',
    is_default_floor: true,
    is_sellable: true,
  });
  write.put('inventory_locations', {
    ...place,
    id: newId(),
    code: 'isolation',
    name: 'Isolation depot',
    location_type: 'isolation',
    is_default_floor: false,
    is_sellable: false,
  });
  write.put('customers', {
    id: newId(),
    store_id: store.id,
    name: 'Walk-in Customer',
    is_default: true,
    is_active: true,
    credit_balance_cents: 0,
    total_purchases_cents: 0,
    total_visits: 0,
  });
  return { store, member: joinTeam(write, { storeId: store.id, userId: owner.id, role: 'owner' }, newId) };
}

interface NewMember {
  storeId: string;
  userId: string;
  role: string;
  invitedBy?: string;
  orgRole?: 'admin' | null;
  /** Had an account before, whose passcode the merchant can't set. */
  choosesPasscode?: boolean;
}

export function joinTeam(
  write: Writer,
  { storeId, userId, role, invitedBy, orgRole, choosesPasscode }: NewMember,
  newId: () => string = randomUUID,
): MemberRow {
  const member = write.put('store_members', {
    id: newId(),
    store_id: storeId,
    user_id: userId,
    role,
    role_version: 1,
    status: 'active',
    is_active: true,
    permissions: {},
    packs: [],
    org_role: orgRole ?? null,
    invited_by: invitedBy ?? null,
    passcode_withheld: choosesPasscode ?? false,
  });
  // The outlet's devices know nothing yet of somebody whose account is older than their place on the team.
  write.derive('users', { id: userId });
  return member;
}

/** For somebody who has an account already. */
export const joinWithAccount = (write: Writer, store: Store, member: NewMember): MemberRow =>
  joinTeam(write, {
    ...member,
    orgRole: orgRoleAt(store, member.storeId, member.userId),
    choosesPasscode: !hasMadeAccount(store, store.get('stores', member.storeId)?.merchant_id, member.userId),
  });

/** For somebody who comes by themselves: the owner gives them a job. */
export const joinWithoutJob = (write: Writer, store: Store, storeId: string, userId: string): MemberRow =>
  joinWithAccount(write, store, { storeId, userId, role: 'team_member' });

/** Before, an outlet that was added abroad went by the time of Accra, and no page changes that. */
export function setClocksOfEarlierOutlets(store: Store): void {
  const strays = store.all('stores').flatMap((outlet) => {
    const timezone = timeZoneOf(outlet.country_code) ?? DEFAULT_STORE_TIMEZONE;
    return timezone !== DEFAULT_STORE_TIMEZONE && zoneOf(store, outlet) === DEFAULT_STORE_TIMEZONE
      ? [{ id: outlet.id, timezone }]
      : [];
  });
  if (strays.length > 0) {
    store.change({}, (write) => {
      for (const { id, timezone } of strays) {
        write.derive('stores', { id, timezone });
        write.derive('store_settings', { store_id: id, timezone });
      }
    });
  }
}

/** "123-456-GH": short enough to be read out over the counter. */
export function freeStoreCode(store: Store, country: string): string {
  const taken = new Set(store.all('stores').map((row) => row.store_code));
  const digits = () => String(randomInt(0, 1000)).padStart(3, '0');
  let code: string;
  do code = `${digits()}-${digits()}-${country.toUpperCase().slice(0, 2)}`;
  while (taken.has(code));
  return code;
}
