import { createContext, type ReactNode, use, useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { usePermission } from '@/components/access/use-permission';
import { useIsInFront } from '@/components/data';
import { useNetworkStatus } from '@/components/status/use-network-status';
import type { StockloomSnapshot, StockRecords } from '@/lib/stock/workspace';
import { displayNameOf } from '@/lib/text/person-name';
import {
  type BulkOpeningInput,
  createLiveSnapshot,
  type LiveCommandDeps,
  type OpeningInput,
  type ReceiveInput,
  saveBulkOpening,
  saveOpening,
  saveReceive,
  saveTransfer,
  type TransferInput,
} from '@/services/stock/workspace';
import { useAuthStore } from '@/stores/auth-store';

function createWorkspace(first: LiveCommandDeps) {
  let context = first;
  const live = createLiveSnapshot(() => context);

  /** Runs a command as the signed-in user. When it resolves, the snapshot shows what the command wrote. */
  async function run<Result>(command: (context: LiveCommandDeps, snapshot: StockloomSnapshot) => Promise<Result>) {
    await live.catchUp();
    const result = await command(context, live.state.getState().snapshot);
    await live.catchUp();
    return result;
  }

  return {
    live,
    actAs(next: LiveCommandDeps) {
      context = next;
    },
    actions: {
      reload: live.reload,
      run,
      saveOpening: (input: OpeningInput) => run((...at) => saveOpening(...at, input)),
      saveReceive: (input: ReceiveInput) => run((...at) => saveReceive(...at, input)),
      saveTransfer: (input: TransferInput, key?: string) => run((...at) => saveTransfer(...at, input, key)),
      saveBulkOpening: (input: BulkOpeningInput) => run((...at) => saveBulkOpening(...at, input)),
    },
  };
}

const WorkspaceContext = createContext<ReturnType<typeof createWorkspace> | null>(null);

/** One snapshot for all stock screens. Another outlet or another person starts with a new one. */
export function StockloomProvider({ children }: { children: ReactNode }) {
  const storeId = useAuthStore((auth) => auth.selectedStore?.id);
  const userId = useAuthStore((auth) => auth.user?.id ?? null);
  return (
    <OutletWorkspace key={`${storeId}:${userId}`} storeId={storeId ?? ''} actorUserId={userId}>
      {children}
    </OutletWorkspace>
  );
}

function OutletWorkspace(props: { storeId: string; actorUserId: string | null; children: ReactNode }) {
  const { storeId, actorUserId, children } = props;
  const actorName = useAuthStore((auth) => displayNameOf(auth.user));
  const { can, loading } = usePermission(storeId);
  const isInFront = useIsInFront();
  const { isOnline } = useNetworkStatus();
  const [workspace] = useState(() => createWorkspace({ storeId, actorUserId, actorName, can }));
  const isWanted = isInFront && !loading && storeId !== '';
  const seesWarehouses = can('warehouse', 'read') || can('warehouse', 'update');

  useEffect(() => workspace.actAs({ storeId, actorUserId, actorName, can }));
  useEffect(() => workspace.live.follow(), [workspace]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the server's warehouses and suppliers come and go with the network and the rights
  useEffect(() => {
    workspace.live.setInFront(isWanted);
    if (isWanted) void workspace.live.reload();
  }, [workspace, isWanted, isOnline, seesWarehouses]);

  return <WorkspaceContext value={workspace}>{children}</WorkspaceContext>;
}

function useWorkspace() {
  const workspace = use(WorkspaceContext);
  if (!workspace) throw new Error('useStockloom needs a StockloomProvider above it.');
  return workspace;
}

/** The snapshot's fields, empty while it loads, and the commands. It follows the device's data by itself. */
export function useStockloom() {
  const { live, actions } = useWorkspace();
  const { hydrate, snapshot } = useStore(live.state);
  return { ...snapshot, snapshot, hydrate, ...actions };
}

const NONE: StockRecords = new Set();

/** For what depends on a product's past. There are no products until the ledger's records are read too. */
export function useStockWithRecords() {
  const { live } = useWorkspace();
  useEffect(() => live.readRecords(), [live]);
  const stock = useStockloom();
  const { records, hydrate } = stock;
  if (records) return { ...stock, records };
  return { ...stock, records: NONE, products: [], hydrate: hydrate === 'ready' ? ('loading' as const) : hydrate };
}

/** For a list: its first products while the others are read. */
export function useFirstRows() {
  const { live } = useWorkspace();
  // A screen's effects run before those of the provider around it, which begins to read.
  useEffect(() => live.beginWithFirstRows(), [live]);
  return useStore(live.state, ({ firstRows }) => firstRows);
}
