/*
 * Shows its children to whoever may read the inventory, and to others a page under the same title
 * that sends them to a manager.
 */
import type { ReactNode } from 'react';
import { usePermission } from '@/components/access/use-permission';
import { EmptyState } from '@/components/kit';
import { ReportScreenLayout } from '@/components/report';

export function MayReadStock({ title, children }: { title: string; children: ReactNode }) {
  const { can, loading } = usePermission();
  // Comes before `loading` is looked at, so a right already known needs no wait.
  if (can('inventory', 'read')) return children;
  return (
    <ReportScreenLayout title={title} loading={loading}>
      <EmptyState icon="lock-closed-outline" title="Ask a manager for access to the stock." />
    </ReportScreenLayout>
  );
}
