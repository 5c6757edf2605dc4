/*
 * Combines the workspace mode, the outlet's state and the person's rights into the notice for the
 * field workspace, or null outside field mode.
 */
import { usePermission } from '@/components/access/use-permission';
import { canEnterFieldWorkspace } from '@/lib/access/field-ops-grants';
import { resolveFieldWorkspaceNotice } from '@/lib/permissions/sales-rep-outlet';
import { useAuthStore } from '@/stores/auth-store';
import { useSalesRepsOutletStore } from '@/stores/sales-reps-outlet-store';
import { useWorkspaceModeStore } from '@/stores/workspace-mode-store';

/** Why the field workspace, where it is the chosen one, can't open. Rights that aren't known yet refuse nobody. */
export function useFieldWorkspaceNotice() {
  const isField = useWorkspaceModeStore((state) => state.mode === 'field');
  const salesRepsUnavailable = useSalesRepsOutletStore((state) => state.isUnavailable);
  const outletName = useAuthStore((state) => state.selectedStore?.name);
  const { can, loading, unresolved, grantCache } = usePermission();
  // Stands after the hooks, because React needs the same hooks in the same order at each render.
  if (!isField) return null;
  // The right itself is checked only once rights are loaded, resolved and cached; until then the
  // person counts as admitted.
  const mayEnter = loading || unresolved || !grantCache || canEnterFieldWorkspace(can);
  return resolveFieldWorkspaceNotice({ salesRepsUnavailable, outletName, canEnterFieldWorkspace: mayEnter });
}
