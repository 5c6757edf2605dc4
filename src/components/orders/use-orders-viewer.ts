import { useBusinessToday } from '@/components/dates/use-business-today';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { useLeaveWhenRefused, useTillReportGate } from '@/components/report/use-till-report-gate';
import { useShiftStart } from '@/components/undo/shift';
import { canAssignOrdersToOtherStaff } from '@/lib/orders/list-scope';
import { useFulfilmentMode } from './use-fulfilment-mode';

/** Who looks at the outlet's orders, and what they may do with them. Whoever may not is sent home. */
export function useOrdersViewer() {
  const gate = useTillReportGate('orders:read');
  useLeaveWhenRefused(gate, '/(tabs)/home');
  const { can, role } = gate;
  const canFulfil = can('orders', 'fulfill');
  const timezone = useStoreTimezone(gate.storeId);
  return {
    ...gate,
    ...useFulfilmentMode(),
    storeId: gate.storeId ?? '',
    userId: gate.userId ?? '',
    jobRole: role,
    timezone,
    today: useBusinessToday(timezone),
    shiftStartedAt: useShiftStart(gate.storeId, gate.userId),
    canFulfil,
    canTakePayment: can('payments', 'process'),
    canViewAll: can('orders', 'read_all') || can('sales', 'read_all'),
    canAssignOthers: canFulfil && canAssignOrdersToOtherStaff(gate.gateRole),
  };
}

export type OrdersViewer = ReturnType<typeof useOrdersViewer>;
