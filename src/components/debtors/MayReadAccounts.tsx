/*
 * Shows its children to viewers with the permission to read customers, and a titled page with a
 * notice to others.
 */
import type { ReactNode } from 'react';
import { usePermission } from '@/components/access/use-permission';
import { EmptyState } from '@/components/kit';
import { ReportScreenLayout } from '@/components/report';

/** Customers' money is for those who may see customers. */
export function MayReadAccounts({ title, children }: { title: string; children: ReactNode }) {
  const { can, loading } = usePermission();
  // Comes before any look at `loading`, which therefore only affects the page for those without
  // the permission.
  if (can('customers', 'read')) return children;
  return (
    <ReportScreenLayout title={title} loading={loading}>
      <EmptyState icon="lock-closed-outline" title="Ask a manager for access to customers' accounts." />
    </ReportScreenLayout>
  );
}
