import { confirm, showAlert } from '@/components/overlays/alerts';
import { ApiError } from '@/lib/api/api-error';
import { filledText } from '@/lib/values/server-row';
import { staffService } from '@/services/session/staff';

/** The membership that a person had at the outlet before, when the server refuses them because of it. */
export const earlierMembership = (error: unknown): string | null =>
  error instanceof ApiError && error.statusCode === 409 && error.payload?.code === 'MEMBERSHIP_RESTORE_REQUIRED'
    ? filledText(error.payload.memberId)
    : null;

/** Whoever worked there before can't be invited, only restored. False when that isn't why the server refused. */
export async function offerRestore(error: unknown, storeId: string, onRestored: () => void): Promise<boolean> {
  const memberId = earlierMembership(error);
  if (!memberId) return false;
  const question = 'This person worked at this outlet before. They come back at once, in their old job.';
  if (!(await confirm('Restore existing member?', question, { confirmText: 'Restore Member' }))) return true;
  await staffService.restoreMember(storeId, memberId);
  showAlert('Member restored', 'Access has been restored for this team member.');
  onRestored();
  return true;
}
