/*
 * Looks up the person's present role, settles the workspace for it, and moves the person only if
 * the mode changed.
 */
import { jobLabel } from '@/lib/access/job-roles';
import { TILL_HOME_HREF } from '@/lib/landing/routes';
import { getStoreMembershipRole } from '@/services/access/permissions';
import { salesRefusal } from '@/services/access/selling';
import { useAuthStore } from '@/stores/auth-store';
import { replaceRoute } from '@/stores/navigation';
import { showNotice } from '@/stores/notices';
import { openStoreIdOf } from '@/stores/session-state';
import { useWorkspaceModeStore } from '@/stores/workspace-mode-store';
import { settleLanding } from './cold-entry';

/** Who becomes a sales rep, or no longer is one, while the application is open goes on in the workspace of the new job. */
export async function followJob(storeId: string, userId: string): Promise<void> {
  const role = await getStoreMembershipRole(storeId, userId);
  const { mode, hydrated } = useWorkspaceModeStore.getState();
  const session = useAuthStore.getState();
  // Checked after the lookup, as the person or the outlet may have changed while it ran.
  if (!role || !hydrated || session.user?.id !== userId || openStoreIdOf(session) !== storeId) return;
  const landing = await settleLanding({ storeId, userId, role, workspaceMode: mode });
  // settleLanding has updated the store by now, so the earlier mode is compared with the new one.
  // From cashier to supervisor both are the till: no move, no notice.
  if (useWorkspaceModeStore.getState().mode === mode) return;
  // Whoever may not sell goes home, even if the landing was the register.
  replaceRoute((await salesRefusal()) ? TILL_HOME_HREF : landing);
  showNotice({ title: 'You have a new job', message: `You work here as ${jobLabel(role)} now.` });
}
