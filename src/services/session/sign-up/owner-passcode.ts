/*
 * Resolves a user's own membership in a store from two sources in turn; a rejected lookup is
 * logged and counts as no answer, so the next source gets its chance.
 */
import { authService } from '@/services/access/auth';
import { staffService } from '../staff';

/** As the server lists it, else as this device knows it. */
export async function findOwnMembershipId(storeId: string, userId: string): Promise<string | undefined> {
  const outlets = await authService
    .getUserStores()
    .catch((error) => console.warn('[PasscodeSetup] Failed to load store memberships from API', error));
  const listed = outlets?.find(({ id }) => id === storeId)?.membershipId;
  if (listed) return listed;
  const team = await staffService
    .listMembers(storeId)
    .catch((error) => console.warn('[PasscodeSetup] Failed to resolve owner membership locally', error));
  // Only an owner's row counts, so a member with another job gets undefined.
  return team?.find((member) => member.userId === userId && member.role === 'owner')?.memberId;
}
