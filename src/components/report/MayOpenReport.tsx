import type { ReactNode } from 'react';
import { ReportScreenLayout } from './ReportScreenLayout';
import { type TillReportGate, useLeaveWhenRefused, useTillReportGate } from './use-till-report-gate';

interface MayOpenReportProps {
  title: string;
  permission: string;
  children: (gate: TillReportGate) => ReactNode;
}

/** Nothing of the report is read or drawn for somebody without the right. */
export function MayOpenReport({ title, permission, children }: MayOpenReportProps) {
  const gate = useTillReportGate(permission);
  useLeaveWhenRefused(gate);
  return gate.canView ? children(gate) : <ReportScreenLayout title={title} loading />;
}
