/*
 * Loads an organisation's team as groups, either whole from one server answer or pieced together
 * outlet by outlet. Offline it goes straight to the lists on the device; online the whole answer
 * is tried, with the outlet lists to fall back on. Both ways end in the same group shape, and
 * isPartial tells the screen which one it got. Parts that can't be read are marked as missing or
 * given an error, so that one outlet's failure doesn't hide the others.
 */
import { ApiError } from '@/lib/api/api-error';
import { serverOrDevice } from '@/lib/async/server-or-device';
import { isOnline } from '@/lib/network';
import { messageOr } from '@/lib/values/error-message';
import {
  getMerchantTeam,
  listMyMerchants,
  type MerchantTeam,
  type MerchantTeamMember,
  type UnassignedPerson,
} from '@/services/catalog/business-api-service';
import { loadMembershipStores } from '@/services/session/outlet-entry';
import { type StaffMember, type StoreInvitation, staffService } from '@/services/session/staff';

/**
 * Stands in for an outlet id as list key and selection, so it must differ from every real one.
 */
const UNASSIGNED_GROUP_ID = '__unassigned__';

type PendingInvitation = Pick<StoreInvitation, 'id' | 'invitee_user_id' | 'invitee'>;

/** The people of one outlet; or those whom the organisation has hired, and who wait for one. */
export interface TeamGroup {
  /**
   * Tells which list counts: an outlet fills members and leaves unassigned empty, and the waiting
   * group does the reverse.
   */
  kind: 'outlet' | 'unassigned';
  outlet: { id: string; name: string; role: string; storeCode: string | null };
  members: StaffMember[];
  /** They come from this device, which may know only some. */
  isFromDevice?: boolean;
  unassigned: UnassignedPerson[];
  /** Missing where they couldn't be read. */
  pendingInvitations?: PendingInvitation[];
  /**
   * Set for one outlet whose staff couldn't be read; its members are then empty because they are
   * unknown.
   */
  error?: string;
}

export interface TeamList {
  groups: TeamGroup[];
  canAppointAdmin: boolean;
  /** Without whoever waits for an outlet, and outlets that this device doesn't know. */
  isPartial: boolean;
}

export async function loadTeam(merchantId: string, later?: (team: TeamList) => void): Promise<TeamList> {
  const online = await isOnline();
  // Ownership isn't asked on this path, so appointing admins stays off.
  const fromOutlets = async (asksServer: boolean): Promise<TeamList> => ({
    groups: await groupsFromOutlets(merchantId, asksServer),
    canAppointAdmin: false,
    isPartial: true,
  });
  const whole = async (): Promise<TeamList> => {
    // Both run side by side. isOwnerOf turns a failed request into false, so it costs the admin
    // buttons but not the team.
    const [team, canAppointAdmin] = await Promise.all([getMerchantTeam(merchantId), isOwnerOf(merchantId)]);
    return { groups: await groupsOf(team), canAppointAdmin, isPartial: false };
  };
  // Must come before whole is called, because calling it already sends the requests.
  if (!online) return fromOutlets(false);
  // A status code means that the server did answer: after a 500 the outlets are still asked one by
  // one, but after an error without a code only the device is read.
  const readKnown = (failure: unknown) => {
    console.warn('[MerchantTeam] GET /team failed, falling back to outlet staff', failure);
    // A server that is silent is asked for nothing more.
    return fromOutlets(failure instanceof ApiError && failure.statusCode !== undefined);
  };
  return serverOrDevice(whole(), readKnown, later);
}

const isOwnerOf = (merchantId: string): Promise<boolean> =>
  listMyMerchants({ suppressPermissionDenied: true }).then(
    (merchants) => merchants.some(({ id, is_owner }) => id === merchantId && is_owner === true),
    () => false,
  );

/**
 * The waiting group comes first and exists even when nobody waits, which lets the screen tell 0
 * from unknown. The outlets keep the server's order, whichever finishes first.
 */
async function groupsOf({ outlets, unassigned }: MerchantTeam): Promise<TeamGroup[]> {
  const waiting: TeamGroup = {
    kind: 'unassigned',
    outlet: { id: UNASSIGNED_GROUP_ID, name: 'Unassigned', role: 'unassigned', storeCode: null },
    members: [],
    unassigned,
  };
  const groups = outlets.map(async ({ id, name, storeCode, members, pendingInvitations }) =>
    withInvitations(
      {
        kind: 'outlet',
        outlet: { id, name, role: 'member', storeCode: storeCode || null },
        members: members.map(asStaffMember),
        unassigned: [],
      },
      // One answer brings them all; an older server is asked for each outlet.
      pendingInvitations ?? (await pendingAt(id)),
    ),
  );
  return [waiting, ...(await Promise.all(groups))];
}

/**
 * A failure becomes undefined, not an empty list, so that unread isn't mistaken for nobody
 * invited.
 */
const pendingAt = (outletId: string) => staffService.listStoreInvitations(outletId, 'pending').catch(() => undefined);

/**
 * Leaves out invitations to people who are already members: with members 1 and 2 and invitations
 * for 2 and 3, only 3 remains. A missing list leaves the group as it was.
 */
function withInvitations(group: TeamGroup, pending: readonly PendingInvitation[] | undefined): TeamGroup {
  if (!pending) return group;
  const members = new Set(group.members.map(({ userId }) => userId));
  return { ...group, pendingInvitations: pending.filter((row) => !members.has(row.invitee_user_id)) };
}

/**
 * The team answer has fewer fields than StaffMember. The passcode, rotation, update and selling
 * fields are fixed fillers here and say nothing about the person, so don't base a decision on
 * them.
 */
const asStaffMember = (member: MerchantTeamMember): StaffMember => ({
  memberId: member.memberId,
  storeId: member.storeId,
  userId: member.userId,
  username: member.username ?? '',
  displayName: member.displayName,
  phone: member.phone,
  email: member.email ?? null,
  role: member.role,
  status: member.status || 'active',
  suspensionReason: null,
  packs: member.packs ?? [],
  orgRole: member.orgRoleKey === 'admin' ? 'admin' : null,
  hasPasscode: false,
  requiresRotation: false,
  lastRotatedAt: null,
  updatedAt: null,
  updatedBy: null,
  passcodeVersion: null,
  sellsFromLocationId: null,
  canSell: false,
});

/** Each outlet's own list: the server's, else the one on this device. */
async function groupsFromOutlets(merchantId: string, online: boolean): Promise<TeamGroup[]> {
  // This is outside the try below: if the outlets themselves can't be listed, the whole load fails
  // rather than one group.
  const outlets = (await loadMembershipStores()).filter((outlet) => outlet.merchantId === merchantId);
  return Promise.all(
    outlets.map(async ({ id, name, role, storeCode }) => {
      const outlet = { id, name, role: role ?? '', storeCode: storeCode ?? null };
      const group: TeamGroup = { kind: 'outlet', outlet, members: [], unassigned: [] };
      try {
        // Merged only once the reading has succeeded, so after a failure the group keeps its empty
        // members.
        Object.assign(group, await readStaff(id, online));
      } catch (error) {
        group.error = messageOr(error, 'Could not load staff');
      }
      // Offline the invitations aren't asked for and stay missing, which the screen shows as
      // unknown.
      return online ? withInvitations(group, await pendingAt(id)) : group;
    }),
  );
}

/**
 * Falls back to the device after any server failure, and flags the result. Only a failed device
 * reading reaches the caller, where it becomes the group's error.
 */
async function readStaff(outletId: string, online: boolean): Promise<Pick<TeamGroup, 'members' | 'isFromDevice'>> {
  const readDevice = async () => ({ members: await staffService.listMembers(outletId), isFromDevice: true });
  if (!online) return readDevice();
  try {
    return { members: await staffService.fetchMembersFromServer(outletId, { refreshLocal: false }) };
  } catch {
    return readDevice();
  }
}
