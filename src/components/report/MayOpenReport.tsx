import type { ReactNode } from 'react';
import { EmptyState } from '@/components/kit';
import { ReportScreenLayout } from './ReportScreenLayout';
import { type TillReportGate, useTillReportGate } from './use-till-report-gate';

interface MayOpenReportProps {
  title: string;
  permission: string;
  children: (gate: TillReportGate) => ReactNode;
}

/** Nothing of the report is read or drawn for somebody without the right. */
export function MayOpenReport({ title, permission, children }: MayOpenReportProps) {
  const gate = useTillReportGate(permission);
  if (gate.canView) return children(gate);
  return (
    <ReportScreenLayout title={title} loading={gate.loading}>
      <EmptyState icon="lock-closed-outline" title="You need a manager permission to open this report." />
    </ReportScreenLayout>
  );
}
