import { confirm, showAlert } from '@/components/overlays/alerts';
import { isSalesRepJob } from '@/lib/access/job-roles';
import { ApiError } from '@/lib/api/api-error';
import { isRecord } from '@/lib/values/guards';
import { filledText } from '@/lib/values/server-row';
import { staffService } from '@/services/session/staff';

/** The membership that a person had at the outlet before, when the server refuses them because of it. */
export const earlierMembership = (error: unknown): string | null =>
  error instanceof ApiError && error.statusCode === 409 && error.payload?.code === 'MEMBERSHIP_RESTORE_REQUIRED'
    ? filledText(error.payload.memberId)
    : null;

/** They come back in their old job, but a sales rep's van went back when they were removed. */
export async function restoreMember(storeId: string, memberId: string): Promise<void> {
  const answer = await staffService.restoreMember(storeId, memberId);
  const member = isRecord(answer) && isRecord(answer.member) ? answer.member : {};
  const needsVan = isSalesRepJob(filledText(member.role));
  const advice = needsVan ? ' They have no van yet. Give them one where you change their job.' : '';
  showAlert('Member restored', `Access has been restored for this team member.${advice}`);
}

/** Whoever worked there before can't be invited, only restored. False when that isn't why the server refused. */
export async function offerRestore(error: unknown, storeId: string, onRestored: () => void): Promise<boolean> {
  const memberId = earlierMembership(error);
  if (!memberId) return false;
  const question = 'This person worked at this outlet before. They come back at once, in their old job.';
  if (!(await confirm('Restore existing member?', question, { confirmText: 'Restore Member' }))) return true;
  await restoreMember(storeId, memberId);
  onRestored();
  return true;
}
