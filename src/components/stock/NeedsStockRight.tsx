import type { ReactNode } from 'react';
import { usePermission } from '@/components/access/use-permission';
import { EmptyState } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { ReportScreenLayout } from '@/components/report';

interface NeedsStockRightProps {
  title: string;
  /** Such as "inventory:count"; one of them will do. */
  anyOf?: readonly string[];
  refusal?: string;
  children: ReactNode;
}

/** Stands in front of a screen that can also be opened by its address. */
export function NeedsStockRight({
  title,
  anyOf = ['inventory:read'],
  refusal = 'You do not have permission to see stock.',
  children,
}: NeedsStockRightProps) {
  const { can, loading } = usePermission();
  const onBack = useSafeBackHandler();
  const may = (right: string) => {
    const [resource = '', action = ''] = right.split(':');
    return can(resource, action);
  };
  if (anyOf.some(may)) return children;
  return (
    <ReportScreenLayout title={title} onBack={onBack} loading={loading}>
      <EmptyState icon="lock-closed-outline" title={refusal} />
    </ReportScreenLayout>
  );
}
