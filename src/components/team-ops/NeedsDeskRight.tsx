import type { ReactNode } from 'react';
import { usePermission } from '@/components/access/use-permission';
import { EmptyState } from '@/components/kit/EmptyState';
import type { GateRole } from '@/lib/permissions/roles';
import { useAuthStore } from '@/stores/auth-store';
import { TeamOpsScreenLayout } from './TeamOpsScreenLayout';

interface NeedsDeskRightProps {
  title: string;
  /** As `resource:action`; by default that of whoever leads the sales reps. */
  right?: string;
  /** A rule of its own for the person's job. */
  allowsRole?(role: GateRole): boolean;
  /** What to say to somebody without it. */
  refusal: string;
  /** The page itself, which is for an open outlet. */
  children(storeId: string): ReactNode;
}

/** Nothing of the page is read for somebody without the right. */
export function NeedsDeskRight({ title, right = 'agents:manage', allowsRole, refusal, children }: NeedsDeskRightProps) {
  const storeId = useAuthStore((state) => state.selectedStore?.id);
  const { can, gateRole, loading } = usePermission();
  const [resource = '', action = ''] = right.split(':');
  if (storeId && can(resource, action) && (allowsRole?.(gateRole) ?? true)) return children(storeId);
  return (
    <TeamOpsScreenLayout title={title} loading={Boolean(storeId) && loading}>
      {storeId ? (
        <EmptyState icon="lock-closed-outline" title={refusal} />
      ) : (
        <EmptyState icon="storefront-outline" title="Open an outlet first." />
      )}
    </TeamOpsScreenLayout>
  );
}
