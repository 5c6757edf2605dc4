import type { ReactNode } from 'react';
import { type TillReportGate, useLeaveWhenRefused, useTillReportGate } from '@/components/report/use-till-report-gate';

const ESCROW_SECTION_PERMISSION = 'payments:view_history';

/** Held and paid-out money is for whoever may see what was paid. */
export function EscrowViewGate({ children }: { children: (gate: TillReportGate) => ReactNode }) {
  const gate = useTillReportGate(ESCROW_SECTION_PERMISSION);
  useLeaveWhenRefused(gate, '/(tabs)/home');
  return gate.canView ? children(gate) : null;
}
