import type { RolePack } from '@/lib/access/job-roles';
import { isRecord } from '@/lib/values/guards';
import { filledText, jsonText, type ServerRow } from '@/lib/values/server-row';

/** Somebody on an outlet's team, as screens show them. */
export interface StaffMember {
  memberId: string;
  storeId: string;
  userId: string;
  username: string;
  displayName: string;
  email: string | null;
  phone: string | null;
  role: string;
  status: string;
  /** As typed when they were suspended. Known to the server only. */
  suspensionReason: string | null;
  hasPasscode: boolean;
  requiresRotation: boolean;
  lastRotatedAt: string | null;
  /** When and by whom the passcode was last changed. */
  updatedAt: string | null;
  updatedBy: string | null;
  passcodeVersion: number | null;
  packs: RolePack[];
  orgRole: 'admin' | null;
  /** Where their sales take the goods; null for the place that goes with the job. */
  sellsFromLocationId: string | null;
  /** Of a storekeeper: whether they may sell from their warehouse. Known to the server only. */
  canSell: boolean;
}

/** A membership with its user and passcode, flat: as the device reads it, and as the server's entries are brought to. */
export interface StaffRow {
  member_id: string;
  store_id: string;
  user_id: string;
  role: string;
  status: string | null;
  permissions: string | null;
  invited_at: string | null;
  accepted_at: string | null;
  created_at: string | null;
  updated_at: string | null;
  username: string | null;
  email: string | null;
  phone: string | null;
  first_name: string | null;
  last_name: string | null;
  passcode_hash: string | null;
  passcode_salt: string | null;
  passcode_algorithm: string | null;
  passcode_version: number | null;
  requires_rotation: number | null;
  last_rotated_at: string | null;
  passcode_updated_at: string | null;
  passcode_updated_by: string | null;
  sells_from_location_id: string | null;
  /** Known to the server only. */
  packs?: RolePack[];
  org_role?: 'admin' | null;
  can_sell?: boolean;
  suspension_reason?: string | null;
}

/** One entry of the server's staff list. */
export interface StaffApiEntry {
  member: ServerRow & { readonly user?: ServerRow | null };
  passcode: ServerRow | null;
}

export function parseStaffApiEntry(value: unknown): StaffApiEntry | null {
  if (!isRecord(value) || !isRecord(value.member)) return null;
  const { member, passcode } = value;
  return {
    member: { ...member, user: isRecord(member.user) ? member.user : null },
    passcode: isRecord(passcode) ? passcode : null,
  };
}

export function mapApiEntryToStaffRow({ member, passcode }: StaffApiEntry): StaffRow {
  const text = (row: ServerRow | null | undefined, column: string) => filledText(row?.[column]);
  const { user } = member;
  return {
    member_id: text(member, 'id') ?? '',
    store_id: text(member, 'store_id') ?? '',
    user_id: text(member, 'user_id') ?? '',
    role: text(member, 'role') ?? '',
    status: text(member, 'status') ?? (member.is_active === true ? 'active' : 'revoked'),
    permissions: jsonText(member.permissions),
    invited_at: text(member, 'invited_at'),
    accepted_at: text(member, 'accepted_at'),
    created_at: text(member, 'created_at'),
    updated_at: text(member, 'updated_at'),
    username: text(user, 'username'),
    email: text(user, 'email'),
    phone: text(user, 'phone'),
    first_name: text(user, 'first_name'),
    last_name: text(user, 'last_name'),
    passcode_hash: text(passcode, 'passcode_hash'),
    passcode_salt: text(passcode, 'passcode_salt'),
    passcode_algorithm: text(passcode, 'algorithm'),
    passcode_version: typeof passcode?.version === 'number' ? passcode.version : null,
    requires_rotation: passcode && Number(isSet(passcode.requires_rotation)),
    last_rotated_at: text(passcode, 'last_rotated_at'),
    passcode_updated_at: text(passcode, 'updated_at'),
    passcode_updated_by: text(passcode, 'updated_by'),
    sells_from_location_id: text(member, 'sells_from_location_id'),
    packs: Array.isArray(member.packs) ? member.packs : [],
    org_role: member.org_role === 'admin' ? 'admin' : null,
    can_sell: isSet(member.can_sell),
    suspension_reason: text(member, 'suspension_reason'),
  };
}

/** Servers and older rows write a flag as a boolean, a number or a text. */
function isSet(flag: unknown): boolean {
  if (typeof flag === 'string') return flag === 'true' || flag === '1';
  return flag === true || (typeof flag === 'number' && flag !== 0);
}

export function mapRowToStaff(row: StaffRow): StaffMember {
  const name = [row.first_name, row.last_name].map((part) => part?.trim() ?? '').join(' ');
  return {
    memberId: row.member_id,
    storeId: row.store_id,
    userId: row.user_id,
    username: row.username || 'unknown',
    displayName: name.trim() || row.username || 'Staff Member',
    email: row.email,
    phone: row.phone,
    role: row.role,
    status: row.status || 'active',
    suspensionReason: row.suspension_reason ?? null,
    hasPasscode: Boolean(row.passcode_hash),
    requiresRotation: isSet(row.requires_rotation),
    lastRotatedAt: row.last_rotated_at,
    updatedAt: row.passcode_updated_at,
    updatedBy: row.passcode_updated_by,
    passcodeVersion: row.passcode_version,
    packs: row.packs ?? [],
    orgRole: row.org_role ?? null,
    sellsFromLocationId: row.sells_from_location_id,
    canSell: row.can_sell ?? false,
  };
}
