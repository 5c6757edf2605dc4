import * as invitations from './invitations';
import { getMember, listMembers } from './local-members';
import * as team from './team';

export type { FieldStockAssignment, MyInvitation, StoreInvitation } from './invitations';
export { type RolePackRecord, type RoleRecord, rolePackService } from './role-packs';
export type { StaffMember } from './staff-member';
export { jobOf, type KnownPerson } from './team';

/**
 * An outlet's team. The server decides; what it accepted is written to the device, where `listMembers` and `getMember`
 * read it without a network.
 */
export const staffService = {
  listMembers,
  getMember,
  fetchMembersFromServer: team.fetchMembersFromServer,

  inviteMember: team.inviteMember,
  createMember: team.createMember,
  searchUserByPhone: team.searchUserByPhone,
  changeRole: team.changeRole,
  updateJob: team.updateJob,
  rotatePasscode: team.rotatePasscode,
  triggerPasscodeReminder: team.triggerPasscodeReminder,
  suspendMember: team.suspendMember,
  unsuspendMember: team.unsuspendMember,
  removeMember: team.removeMember,
  restoreMember: team.restoreMember,
  checkMemberStatus: team.checkMemberStatus,
  leaveStore: team.leaveStore,

  sendInvitation: invitations.sendInvitation,
  listStoreInvitations: invitations.listStoreInvitations,
  cancelInvitation: invitations.cancelInvitation,
  listMyInvitations: invitations.listMyInvitations,
  fetchMyInvitationsFromApi: invitations.fetchMyInvitationsFromApi,
  acceptInvitation: invitations.acceptInvitation,
  declineInvitation: invitations.declineInvitation,
};
