/** The rows the server keeps. Tables that its own rules read have their columns named; the others are free. */

export type Json = string | number | boolean | null | Json[] | { [key: string]: Json | undefined };

export interface Row {
  [column: string]: Json | undefined;
}

/** An amount or a quantity that comes in. Sums of tens of thousands of them are still exact. */
export const isFigure = (value: unknown): value is number => typeof value === 'number' && Math.abs(value) < 1e11;

/** What such figures may add up to. */
export const isSum = (value: unknown): value is number =>
  typeof value === 'number' && Math.abs(value) <= Number.MAX_SAFE_INTEGER;

/** As devices write it: by ISO-8601, or by SQLite. JavaScript reads a time into much else. */
export const isTime = (value: unknown): value is string =>
  typeof value === 'string' && /^\d{4}-\d{2}-\d{2}/.test(value) && !Number.isNaN(Date.parse(value));

/** The time that a device says, unless it is still to come: its clock is fast, and what is dated so counts nowhere yet. */
export const notLater = (said: unknown, now: string, instead = now): string =>
  isTime(said) && Date.parse(said) <= Date.parse(now) ? said : instead;

export type MemberStatus = 'active' | 'suspended' | 'revoked';

export interface UserRow extends Row {
  id: string;
  username: string;
  phone: string | null;
  email: string | null;
  first_name: string | null;
  last_name: string | null;
  role: string;
  country_code: string;
  is_active: boolean;
  created_at: string;
}

/** Never leaves the server. */
interface UserSecretRow extends Row {
  id: string;
  password_hash: string;
  password_salt: string;
}

export interface PasscodeRow extends Row {
  user_id: string;
  passcode_hash: string;
  passcode_salt: string;
  algorithm: string;
  version: number;
  requires_rotation: boolean;
  last_rotated_at: string | null;
  updated_by: string | null;
}

/** One signed-in device of one user. `generation` counts the refresh tokens handed out. */
export interface SessionRow extends Row {
  id: string;
  user_id: string;
  /** The outlet its access tokens are issued for. */
  context_store_id: string | null;
  generation: number;
  created_at: string;
  revoked_at: string | null;
}

export interface MerchantRow extends Row {
  id: string;
  name: string;
  owner_user_id: string;
}

export interface StoreRow extends Row {
  id: string;
  name: string;
  merchant_id: string;
  owner_id: string;
  store_code: string;
  currency_code: string;
  is_active: boolean;
}

export interface MemberRow extends Row {
  id: string;
  store_id: string;
  user_id: string;
  role: string;
  status: MemberStatus;
  is_active: boolean;
  suspended_at?: string | null;
  revoked_at?: string | null;
}

export interface DeviceRow extends Row {
  id: string;
  store_id: string;
  device_id: string;
  status: string;
}

interface NamedTables {
  users: UserRow;
  user_secrets: UserSecretRow;
  user_passcodes: PasscodeRow;
  sessions: SessionRow;
  merchants: MerchantRow;
  stores: StoreRow;
  store_members: MemberRow;
  store_devices: DeviceRow;
}

export type RowOf<T extends string> = T extends keyof NamedTables ? NamedTables[T] : Row;
