import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { usePermission } from '@/components/access/use-permission';
import { Loaded, useIsInFront, useServerData } from '@/components/data';
import { EmptyState } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { ReportScreenLayout } from '@/components/report';
import { STOCK_ROUTE } from '@/lib/stock/inventory-paths';
import { getIsolationBalances, type IsolationBalanceRow } from '@/services/stock/isolation';
import { useAuthStore } from '@/stores/auth-store';
import { localDataEvents } from '@/stores/local-data-events';
import { type IsolationActionKind, IsolationActionSheet } from './IsolationActionSheet';
import { IsolationDepotList } from './IsolationDepotList';

export function InventoryIsolationScreen() {
  const storeId = useAuthStore((auth) => auth.selectedStore?.id);
  const { can, loading } = usePermission(storeId);
  const mayRead = can('inventory', 'read');
  const depot = useDepot(mayRead ? storeId : undefined);
  const [selectedId, setSelectedId] = useState<string | null>(null);
  const [action, setAction] = useState<{ row: IsolationBalanceRow; kind: IsolationActionKind } | null>(null);

  const act = (row: IsolationBalanceRow, kind: IsolationActionKind) => {
    setSelectedId(row.product_id);
    setAction({ row, kind });
  };
  const list = (rows: IsolationBalanceRow[]) =>
    rows.length > 0 ? (
      <IsolationDepotList
        rows={rows}
        selectedId={selectedId}
        onSelect={setSelectedId}
        onAct={can('inventory', 'adjust') ? act : undefined}
      />
    ) : (
      <EmptyState
        icon="shield-checkmark-outline"
        title="Nothing is in isolation."
        description="Stock that is removed as damaged or expired waits here."
      />
    );

  return (
    <ReportScreenLayout
      title="Isolation Depot"
      subtitle="Damaged and expired goods, kept off the Floor"
      onBack={useSafeBackHandler(STOCK_ROUTE)}
      actions={[{ key: 'refresh', label: 'Refresh', icon: 'refresh-outline', onPress: depot.retry }]}
      loading={loading}
      scrollable={false}
    >
      {mayRead ? (
        <Loaded from={depot} what="the isolation depot">
          {list}
        </Loaded>
      ) : (
        <EmptyState icon="lock-closed-outline" title="You do not have permission to see stock." />
      )}
      {action && storeId ? (
        <IsolationActionSheet
          storeId={storeId}
          kind={action.kind}
          row={depot.data?.find((row) => row.product_id === action.row.product_id) ?? action.row}
          onAsked={depot.retry}
          onClose={() => setAction(null)}
        />
      ) : null}
    </ReportScreenLayout>
  );
}

/** What was isolated on a device reaches the server with a sync, so the list is asked for again after one that moved stock, and on coming back. */
function useDepot(storeId: string | undefined) {
  const depot = useServerData(storeId ? `isolation:${storeId}` : null, () => getIsolationBalances(storeId ?? ''));
  const reload = useEffectEvent(depot.retry);
  const isInFront = useIsInFront();
  const wasBehind = useRef(false);
  useEffect(() => {
    if (isInFront && wasBehind.current) reload();
    wasBehind.current = !isInFront;
    if (!isInFront) return;
    return localDataEvents.subscribe(({ source, tables }) => {
      if (source !== 'local-write' && tables.includes('inventory_balances')) reload();
    });
  }, [isInFront]);
  return depot;
}
