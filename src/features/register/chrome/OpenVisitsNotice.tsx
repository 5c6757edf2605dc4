/*
 * Shows how many visits are open and by which reps, with a button that leads to the list. Access
 * comes first: the store id is handed to the visits query only outside the field workspace, once
 * the permissions have loaded, and for somebody who may end visits by force. An empty result
 * leaves no strip.
 */
import { router } from 'expo-router';
import { usePermission } from '@/components/access/use-permission';
import { OPEN_VISITS_ROUTE, useOpenVisits } from '@/components/field/OpenVisitsPanel';
import { Button } from '@/components/kit';
import { canForceEndVisits } from '@/lib/field/visit-end';
import { useAuthStore } from '@/stores/auth-store';
import { useWorkspaceModeStore } from '@/stores/workspace-mode-store';
import { NoticeStrip } from './NoticeStrip';

/** For whoever looks after the sales reps. Nothing while nobody is with a customer. */
export function OpenVisitsNotice() {
  const storeId = useAuthStore((auth) => auth.selectedStore?.id ?? null);
  const isFieldWorkspace = useWorkspaceModeStore((workspace) => workspace.mode === 'field');
  const { can, loading } = usePermission(storeId);
  const isShown = !isFieldWorkspace && !loading && canForceEndVisits(can);
  // A hook has to run on every render, so the condition goes into its argument and not around the
  // call. Data that is not there yet counts as no visits.
  const visits = useOpenVisits(isShown ? storeId : null).data ?? [];
  if (visits.length === 0) return null;
  // The title counts visits, the subtitle names people: two visits by Ann and one without a name
  // give "3 open visits" and "Ann, Sales rep".
  const names = [...new Set(visits.map((visit) => visit.agent_name?.trim() || 'Sales rep'))];
  return (
    <NoticeStrip
      tone="info"
      icon="walk-outline"
      title={visits.length === 1 ? '1 open visit' : `${visits.length} open visits`}
      subtitle={names.join(', ')}
    >
      <Button size="sm" variant="outline" title="See visits" onPress={() => router.push(OPEN_VISITS_ROUTE)} />
    </NoticeStrip>
  );
}
