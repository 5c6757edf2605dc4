/*
 * Gathers what a till report needs to know about its outlet, its user and their rights into one
 * gate object, and sends away whoever is refused. The gate only answers questions and offers the
 * denial messages; the leaving is done by a separate hook that watches it.
 */
import { router } from 'expo-router';
import { useEffect, useEffectEvent } from 'react';
import { usePermission } from '@/components/access/use-permission';
import { useIsInFront } from '@/components/data';
import { formatAverage, formatCurrency } from '@/lib/money';
import { NEEDS_MANAGER } from '@/lib/reports/catalog';
import { REPORT_HUB_HREF } from '@/lib/reports/hub';
import { useAuthStore } from '@/stores/auth-store';
import { showPermissionDenied } from '@/stores/permission-denied-store';

/** Whether the person may see and export a report of the open outlet, and what the report prints of both. */
export function useTillReportGate(permission: string) {
  const outlet = useAuthStore((state) => state.selectedStore);
  const user = useAuthStore((state) => state.user);
  const isAuthenticated = useAuthStore((state) => state.isAuthenticated);
  const { can, loading, role, gateRole } = usePermission(outlet?.id);
  // "reports:export" becomes "reports" and "export"; a permission without a colon leaves the
  // action empty.
  const [resource = '', action = ''] = permission.split(':');
  const canView = can(resource, action);
  // `||` rather than `??`, so an empty currency code also falls back to GHS. Both money formatters
  // below use the result.
  const currencyCode = outlet?.currency_code || 'GHS';
  return {
    storeId: outlet?.id,
    storeName: outlet?.name || 'Outlet',
    generatedBy: user?.username || user?.first_name || 'cashier',
    userId: user?.id,
    role,
    gateRole,
    isAuthenticated,
    loading,
    can,
    canView,
    canExport: canView && can('reports', 'export'),
    currencyCode,
    money: (cents: number) => formatCurrency(cents, currencyCode),
    average: (cents: number, count: number) => formatAverage(cents, count, currencyCode),
    denyView: () => showPermissionDenied({ permission, message: NEEDS_MANAGER }),
    denyExport: () =>
      showPermissionDenied({
        permission: 'reports:export',
        message: 'Export needs a manager report-export permission.',
      }),
  };
}

export type TillReportGate = ReturnType<typeof useTillReportGate>;

/**
 * While rights are still loading, a missing `canView` is no refusal yet, and a signed-out person
 * isn't refused here either.
 */
export const shouldFireTillReportDenial = (gate: Pick<TillReportGate, 'isAuthenticated' | 'loading' | 'canView'>) =>
  gate.isAuthenticated && !gate.loading && !gate.canView;

/** Tells whoever may not see the report so, once, and takes them to where it is opened from. */
export function useLeaveWhenRefused(gate: TillReportGate, landing: string = REPORT_HUB_HREF): void {
  // The hook has to stay on the left of `&&`: on the right it would be skipped in some renders,
  // which React doesn't allow.
  const isRefused = useIsInFront() && shouldFireTillReportDenial(gate);
  // The gate is a new object on each render. As an effect event this reads the latest one without
  // being a dependency, so the message isn't repeated while the refusal lasts.
  const leave = useEffectEvent(() => {
    gate.denyView();
    // Replaces the entry, so that going back doesn't lead to the refused report again.
    router.replace(landing);
  });
  useEffect(() => {
    if (isRefused) leave();
  }, [isRefused]);
}
