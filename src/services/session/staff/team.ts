/*
 * Reads and changes an outlet's team on the server and, for most changes, carries the result over
 * to the device's copy. A call first makes sure that somebody is signed in, then sends its
 * request, and touches local rows only afterwards, so a request that throws leaves them as they
 * were. Server entries are parsed first, then either stored and read back through getMember or
 * mapped straight to a StaffMember. updateJob builds on two of the others: it fetches the team to
 * learn the present job and hands the merged one to changeRole.
 */
import { clearPasscodeLocksFor } from '@/lib/access/passcode-lockout';
import { secureStorage } from '@/lib/access/secure-storage';
import { ApiError } from '@/lib/api/api-error';
import { type Changes, laidOver } from '@/lib/values/changes';
import { isRecord } from '@/lib/values/guards';
import { filledText, numberOr, type ServerRow } from '@/lib/values/server-row';
import { recordMembershipLoss } from '@/services/access/membership';
import { apiClient } from '@/services/api';
import { localStoreService } from '@/services/sync/local-store';
import type { FieldStockAssignment } from './invitations';
import {
  announceTeam,
  getMember,
  OFF_TEAM,
  ON_TEAM,
  revokeLocalMembersOmittedByServer,
  updateLocalMember,
} from './local-members';
import { requireSignIn, staffPath } from './session-call';
import { mapApiEntryToStaffRow, mapRowToStaff, parseStaffApiEntry, type StaffMember } from './staff-member';

/** Whoever changes the team reads a refusal where they pressed, and not in a second dialog as well. */
const TOLD_BY_CALLER = { suppressPermissionDenied: true } as const;

interface TeamQuery {
  /**
   * True unless given. With false nothing is stored, revoked or announced on the device.
   */
  refreshLocal?: boolean;
  /** Also those who were taken off the team. */
  includeRevoked?: boolean;
}

/** The team as the server has it. The device's copy follows, unless the caller only wants to look. */
export async function fetchMembersFromServer(
  storeId: string,
  { refreshLocal = true, includeRevoked = false }: TeamQuery = {},
): Promise<StaffMember[]> {
  // Throws before any request; the words passed in end up in the message the user reads.
  await requireSignIn('load staff');
  // Suspended members are asked for every time. Left out of the answer, they would look omitted
  // and be taken off the team on the device.
  const path = `${staffPath(storeId)}?include_suspended=true${includeRevoked ? '&include_revoked=true' : ''}`;
  const { members } = await apiClient.get<{ members?: unknown }>(path);
  // Entries that can't be read are dropped one by one, and an answer without a list counts as an
  // empty one: of [entry, null] one member remains.
  const entries = (Array.isArray(members) ? members : []).flatMap((entry) => parseStaffApiEntry(entry) ?? []);
  if (refreshLocal) {
    // Revoked members are kept out of the local copy even when the caller asked for them. They are
    // still in the returned list, which is made from all entries.
    const team = entries.filter(({ member }) => member.status !== 'revoked');
    // The rows are all written before the omitted ones are looked for. A failed write here rejects
    // the whole fetch, while a failure in the clean-up after it is only logged.
    await Promise.all(
      team.map(({ member, passcode }) => localStoreService.upsertMemberRecord(storeId, member, passcode)),
    );
    await revokeLocalMembersOmittedByServer(storeId, team).catch((error) => {
      console.warn('[StaffService] Failed to drop local members missing from server', error);
    });
    announceTeam();
  }
  return entries.map((entry) => mapRowToStaff(mapApiEntryToStaffRow(entry)));
}

export async function inviteMember(
  storeId: string,
  input: { displayName: string; phone?: string | null; role: string; passcode: string; username?: string | null },
): Promise<StaffMember> {
  await requireSignIn('manage staff');
  const { displayName, phone = null, role, passcode, username = null } = input;
  // A phone or username that was left out goes to the server as null.
  const answer = await apiClient.post(staffPath(storeId), { displayName, phone, role, passcode, username });
  const entry = parseStaffApiEntry(answer);
  if (entry) await localStoreService.upsertMemberRecord(storeId, entry.member, entry.passcode);
  announceTeam();
  // An answer that can't be read leaves no id, so this throws although the server may have added
  // the person already.
  return requireMember(storeId, filledText(entry?.member.id), 'Failed to load staff member after invitation.');
}

export interface NewMember {
  firstName: string;
  lastName: string;
  /** In international form. */
  phone: string;
  passcode: string;
  role: string;
}

/** `reusedExistingUser`: the person had an account already, which joined the outlet. */
export async function createMember(
  storeId: string,
  input: NewMember,
): Promise<{ reusedExistingUser?: boolean; [field: string]: unknown }> {
  await requireSignIn('create members');
  // Hands the server's answer on unchanged and writes nothing to the device's copy, unlike
  // inviteMember.
  return apiClient.post(staffPath(storeId, 'create-member'), input, undefined, TOLD_BY_CALLER);
}

export async function rotatePasscode(storeId: string, memberId: string, passcode: string): Promise<StaffMember> {
  await requireSignIn('manage staff');
  const answer = await apiClient.patch(staffPath(storeId, memberId, 'passcode'), { passcode, requireRotation: false });
  // The new passcode is stored before the member is read back, so that the returned member already
  // shows it.
  await keepPasscode(storeId, answer);
  const failure = 'Failed to refresh staff member after passcode rotation.';
  const member = await requireMember(storeId, memberId, failure);
  const { phone, username } = member;
  // Locks are cleared by member id, phone and username, which is why the member has to be loaded
  // first. A failure is swallowed because the passcode has been changed by then.
  await clearPasscodeLocksFor({ memberId, phone, username }).catch(() => {});
  return member;
}

export async function triggerPasscodeReminder(storeId: string, memberId: string): Promise<StaffMember> {
  await requireSignIn('manage staff');
  await keepPasscode(storeId, await apiClient.post(staffPath(storeId, memberId, 'passcode', 'reminder')));
  return requireMember(storeId, memberId, 'Failed to refresh staff member after reminder update.');
}

/**
 * Shared by rotation and reminder. An answer without a passcode stores and announces nothing, and
 * the caller goes on to read the member as they are.
 */
async function keepPasscode(storeId: string, answer: unknown): Promise<void> {
  const entry = parseStaffApiEntry(answer);
  if (!entry?.passcode) return;
  // The user id is taken from the membership and laid over the passcode's own fields, so it wins
  // if both have one.
  await localStoreService.upsertMemberPasscodeRecord(storeId, { ...entry.passcode, user_id: entry.member.user_id });
  announceTeam();
}

/** The server's change stands, also when the device can't show its result. */
async function requireMember(storeId: string, memberId: string | null, failure: string): Promise<StaffMember> {
  // A missing or empty id skips the lookup and ends in the same error as a member who isn't found.
  const member = memberId && (await getMember(storeId, memberId));
  if (!member) throw new ApiError(failure);
  return member;
}

export interface RoleChange {
  packIds?: string[];
  roleIds?: string[];
  field_stock?: FieldStockAssignment;
  /** Present without a value: the member sells from the outlet's own floor again. */
  sells_from_location_id?: string | null;
  can_sell?: boolean;
}

export async function changeRole(
  storeId: string,
  memberId: string,
  role: string,
  options: RoleChange = {},
): Promise<StaffMember> {
  await requireSignIn('change roles');
  // Packs left out are sent as an empty list, whereas role ids, field stock and can_sell are left
  // out of the request when not given.
  const { packIds = [], roleIds = [], field_stock, can_sell } = options;
  // Asks whether the key is there, not whether it has a value. With {} no place is sent; with the
  // key set to undefined null is sent, since undefined would vanish from the JSON.
  const place =
    'sells_from_location_id' in options ? { sells_from_location_id: options.sells_from_location_id ?? null } : {};
  // Spreading false or undefined adds no key. can_sell is tested by its type, so that an explicit
  // false still reaches the server.
  const job = {
    role,
    pack_ids: packIds,
    ...(roleIds.length > 0 && { role_ids: roleIds }),
    ...(field_stock && { field_stock }),
    ...place,
    ...(typeof can_sell === 'boolean' && { can_sell }),
  };
  const answer = await apiClient.patch(staffPath(storeId, memberId, 'role'), job, undefined, TOLD_BY_CALLER);
  // Without a member in the answer this is empty, and the role and place that were asked for are
  // stored instead.
  const member: ServerRow = isRecord(answer) && isRecord(answer.member) ? answer.member : {};
  await updateLocalMember(storeId, memberId, {
    role: filledText(member.role) ?? role,
    role_version: numberOr(member.roleVersion, 0) || null,
    role_updated_at: filledText(member.roleUpdatedAt),
    // The server leaves a place that the job can't choose.
    ...('sells_from_location_id' in member
      ? { sells_from_location_id: filledText(member.sells_from_location_id) }
      : place),
  });
  const known = await getMember(storeId, memberId);
  if (known) return known;
  // The change stands, also at an outlet whose team isn't on this device.
  const named = { id: memberId, store_id: storeId, role, ...member };
  // The server's fields lie over the ones known here. With no user and no passcode at hand, the
  // member is shown as 'Staff Member' with the username 'unknown' and hasPasscode false.
  return mapRowToStaff(mapApiEntryToStaffRow({ member: { ...named, user: null }, passcode: null }));
}

export interface Job {
  role: string;
  packIds: readonly string[];
  sells_from_location_id: string | null;
  can_sell: boolean;
}

/**
 * Turns a member into the shape that changes are laid over, with packs reduced to their ids as
 * changeRole takes them.
 */
export const jobOf = (member: StaffMember): Job => ({
  role: member.role,
  packIds: member.packs.map(({ id }) => id),
  sells_from_location_id: member.sellsFromLocationId,
  can_sell: member.canSell,
});

/** A job is taken whole: what nobody touched here goes back as the member has it now. Gives their packs as well. */
export async function updateJob(
  storeId: string,
  memberId: string,
  changes: Changes<Job>,
  fieldStock?: FieldStockAssignment | null,
): Promise<StaffMember & Pick<Job, 'packIds'>> {
  // Asked of the server because the device's copy lacks packs and can_sell. Revoked members aren't
  // in this list, so for them the error below is thrown.
  const team = await fetchMembersFromServer(storeId, { refreshLocal: false });
  const member = team.find((known) => known.memberId === memberId);
  if (!member) throw new Error('This person is no longer on the team.');
  // With changes of { role: 'manager' } alone, the present packs, place and can_sell are sent
  // along unchanged; otherwise changeRole would send an empty list of packs.
  const { role, packIds, ...place } = laidOver(jobOf(member), changes);
  const saved = await changeRole(storeId, memberId, role, {
    ...place,
    packIds: [...packIds],
    ...(role === 'agent' && fieldStock && { field_stock: fieldStock }),
  });
  // The member that changeRole returns is usually read from the device, where packs aren't known,
  // so the ids just saved are added here.
  return { ...saved, packIds };
}

export async function removeMember(storeId: string, memberId: string): Promise<unknown> {
  await requireSignIn('remove staff members');
  const answer = await apiClient.delete(staffPath(storeId, memberId), undefined, undefined, TOLD_BY_CALLER);
  // Only after the server has agreed; if the request throws, the member stays on the device's
  // team.
  await updateLocalMember(storeId, memberId, OFF_TEAM);
  return answer;
}

export async function suspendMember(storeId: string, memberId: string, reason?: string): Promise<unknown> {
  await requireSignIn('suspend staff members');
  const answer = await apiClient.post(staffPath(storeId, memberId, 'suspend'), { reason }, undefined, TOLD_BY_CALLER);
  // Changes the status alone: somebody suspended still belongs to the team.
  await updateLocalMember(storeId, memberId, { status: 'suspended' });
  return answer;
}

export async function unsuspendMember(storeId: string, memberId: string): Promise<unknown> {
  await requireSignIn('unsuspend staff members');
  const answer = await apiClient.post(staffPath(storeId, memberId, 'unsuspend'), undefined, undefined, TOLD_BY_CALLER);
  await updateLocalMember(storeId, memberId, ON_TEAM);
  return answer;
}

/** Without a role the member comes back in their old one. */
export async function restoreMember(storeId: string, memberId: string, role?: string): Promise<unknown> {
  await requireSignIn('restore staff members');
  const answer = await apiClient.post(
    staffPath(storeId, memberId, 'restore'),
    role ? { role } : undefined,
    undefined,
    TOLD_BY_CALLER,
  );
  // The role is written only if one was given, so the local row otherwise keeps its old one. An
  // empty text counts as none, here and in the request.
  await updateLocalMember(storeId, memberId, { ...ON_TEAM, ...(role && { role }) });
  return answer;
}

export interface MemberStatus {
  status: 'active' | 'suspended' | 'revoked';
  storeName: string | null;
  suspendedAt: string | null;
  revokedAt: string | null;
}

/** How the signed-in user stands at the outlet. Asked behind the screens, so a refusal is the caller's alone to judge. */
export async function checkMemberStatus(storeId: string): Promise<MemberStatus> {
  await requireSignIn('check member status');
  console.info('[StaffService] Checking member status for storeId:', storeId);
  const quiet = { skipSessionInvalidation: true, suppressPermissionDenied: true };
  // Read before the request, so that a loss is recorded for the user who was signed in when the
  // question was asked.
  const userId = await secureStorage.getUserId();
  const answer = await apiClient.get<MemberStatus>(staffPath(storeId, 'me', 'status'), undefined, quiet);
  const { status } = answer;
  // Other answers record nothing. The record is awaited, so it is complete before the caller sees
  // the status.
  if (userId && (status === 'suspended' || status === 'revoked')) await recordMembershipLoss(userId, storeId, status);
  return answer;
}

export async function leaveStore(storeId: string, passcode: string): Promise<unknown> {
  await requireSignIn('leave a store');
  const answer = await apiClient.delete(staffPath(storeId, 'me'), { passcode });
  // The path says only 'me', so the member's id has to come from the answer. Without it the local
  // row stays untouched.
  const memberId = isRecord(answer) ? filledText(answer.memberId) : null;
  if (memberId) await updateLocalMember(storeId, memberId, OFF_TEAM);
  return answer;
}

export interface KnownPerson {
  id: string;
  firstName: string | null;
  lastName?: string | null;
  username: string;
  phone?: string | null;
}

/** Looks for somebody who has an account already. */
export async function searchUserByPhone(phone: string): Promise<{ found: boolean; user: KnownPerson | null }> {
  await requireSignIn('search users');
  return apiClient.post('/users/search-by-phone', { phone });
}
