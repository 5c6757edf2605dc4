import type { ReactNode } from 'react';
import { usePermission } from '@/components/access/use-permission';
import { Note } from '../Note';
import { StepSheet } from '../StepSheet';

/** A payment form can be opened by an address too, so it asks for the right itself. */
export function MayTakePayments({ onClose, children }: { onClose(): void; children: ReactNode }) {
  const { can, loading } = usePermission();
  if (can('payments', 'process')) return children;
  return loading ? null : (
    <StepSheet title="Record payment" onBack={onClose}>
      <Note>You do not have permission to record payments. Ask a manager.</Note>
    </StepSheet>
  );
}
