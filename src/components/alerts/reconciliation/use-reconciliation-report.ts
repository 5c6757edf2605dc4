import { useEffect, useEffectEvent, useState } from 'react';
import { usePermission } from '@/components/access/use-permission';
import { useIsInFront, useServerData } from '@/components/data';
import { type Edits, useEdits } from '@/components/data/use-edits';
import type { ReconciliationReport, ReviewStatus } from '@/lib/reports/reconciliation';
import {
  fetchReconciliation,
  type ReconciliationPeriod,
  type ReconciliationQuery,
} from '@/services/reports/reconciliation';
import { useAuthStore } from '@/stores/auth-store';
import { syncEvents } from '@/stores/sync-events';

export interface ReconciliationScope {
  storeId?: string | null;
  /** About one sales rep. */
  repId?: string | null;
  /** A fixed range, in place of a period that is chosen. */
  from?: string | null;
  to?: string | null;
}

export interface ReconciliationHolder {
  permitted: boolean;
  /** Only ever of the scope that is asked for. */
  data: ReconciliationReport | null;
  error: string | null;
  loading: boolean;
  reload(): void;
  period: ReconciliationPeriod;
  setPeriod(period: ReconciliationPeriod): void;
  query: ReconciliationQuery;
  scopeKey: string;
  /** What is being written about an issue, by its key. It outlasts a line that drops. */
  drafts: Edits<ReviewDraft>;
}

export interface ReviewDraft {
  status: ReviewStatus;
  reason: string;
  receipts: string;
}

const UNAVAILABLE = 'Evidence unavailable. Connect and retry; missing information is not a clean report.';

/** What the server finds when it holds the outlet's records against each other: read on focus, and after each sync. */
export function useReconciliationReport({ storeId, repId, from, to }: ReconciliationScope): ReconciliationHolder {
  const userId = useAuthStore((auth) => auth.user?.id);
  const { can, role, loading: isFindingRights } = usePermission(storeId);
  const [period, setPeriod] = useState<ReconciliationPeriod>('policy');
  const isInFront = useIsInFront();
  const seesAll = can('reports', 'view_staff') || can('agents', 'manage');
  const permitted = !isFindingRights && (seesAll || (role === 'agent' && can('agents', 'read')));
  const query: ReconciliationQuery = { repId, from, to, period: from || period === 'policy' ? null : period };
  const rights = [
    can('reconciliation', 'review'),
    can('inventory', 'read'),
    can('customers', 'read'),
    can('reports', 'view_staff'),
  ];
  const scopeKey = JSON.stringify([storeId, userId, query, permitted, role, ...rights]);
  const reading = useServerData(permitted && storeId ? `reconciliation:${scopeKey}` : null, () =>
    fetchReconciliation(storeId ?? '', query),
  );

  const reload = useEffectEvent(reading.retry);
  // Marked as stale while another screen is in front, it is read again on the way back.
  useEffect(() => {
    if (!isInFront) reload();
  }, [isInFront]);
  useEffect(() => syncEvents.subscribe((isSyncing) => isSyncing || reload()), []);

  const hasFailed = reading.status === 'failed' || reading.status === 'offline';
  return {
    permitted,
    data: reading.status === 'ready' ? reading.data : null,
    error: hasFailed ? UNAVAILABLE : null,
    loading: permitted && Boolean(storeId) && (reading.status === 'loading' || reading.isRefreshing),
    reload: reading.retry,
    drafts: useEdits<ReviewDraft>(),
    ...{ period, setPeriod, query, scopeKey },
  };
}
