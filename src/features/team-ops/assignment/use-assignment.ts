import { useEffect, useRef, useState } from 'react';
import { useLocalData } from '@/components/data';
import { useBusinessToday } from '@/components/dates/use-business-today';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { useLeaveQuestion } from '@/components/navigation/use-leave-question';
import { confirm } from '@/components/overlays/alerts';
import { showErrorToast, showSuccessToast, showWarningToast } from '@/components/overlays/toast';
import { useNetworkStatus } from '@/components/status/use-network-status';
import {
  ASSIGNMENT_DURATION_KEYS,
  type AssignmentMode,
  type AssignmentSource,
  assignmentSourceKey,
  assignmentSummaryLine,
  composeCoverReason,
  destDisplayName,
  executeButtonLabel,
  routesLeftLine,
  shouldAutoSelectSource,
  sourceDisplayName,
  sourceFromOwnerId,
} from '@/lib/rep-books/assignment';
import { CUSTOMER_BOOK_TABLES } from '@/services/customers/book';
import {
  type AssignmentApplyResult,
  applyAssignmentCovers,
  applyAssignmentTransfers,
  countAssignmentCustomers,
  countAssignmentPool,
  countOpenAssignmentCovers,
  getAssignmentCustomer,
  listAssignmentCustomers,
  listAssignmentReps,
  listRoutesLeft,
  NO_LIMIT,
} from '@/services/session/rep-books';

const DESK_TABLES = [...CUSTOMER_BOOK_TABLES, 'store_members', 'users'];

async function readDesk(storeId: string) {
  const [reps, poolCount, coverCount, customerCount] = await Promise.all([
    listAssignmentReps(storeId),
    countAssignmentPool(storeId),
    countOpenAssignmentCovers(storeId),
    countAssignmentCustomers(storeId),
  ]);
  return { reps, poolCount, coverCount, customerCount };
}

export type Desk = Awaited<ReturnType<typeof readDesk>>;

const NO_DESK: Desk = { reps: [], poolCount: 0, coverCount: 0, customerCount: 0 };

const plural = (count: number) => (count === 1 ? '' : 's');

interface Start {
  storeId: string;
  mode: AssignmentMode;
  customerId?: string;
}

/** Who is moved, from whom to whom, and the move itself. */
export function useAssignment({ storeId, mode: startMode, customerId }: Start) {
  const { isOnline } = useNetworkStatus();
  const [mode, setMode] = useState(startMode);
  const [source, setSource] = useState<AssignmentSource>({ kind: 'all' });
  const [selection, setSelection] = useState<readonly string[]>([]);
  const [destination, setDestination] = useState<string | null>(null);
  const [durationKey, setDurationKey] = useState<string>(ASSIGNMENT_DURATION_KEYS[0]);
  const [reason, setReason] = useState('');
  const [progress, setProgress] = useState<{ done: number; total: number } | null>(null);
  const running = useRef<AbortController | null>(null);
  // One is ticked again at once, and may have come with the page.
  useLeaveQuestion({
    isAsked: selection.length > 1 && !progress,
    message: `The ${selection.length} customers you picked haven’t been moved.`,
  });

  const desk = useLocalData(storeId, DESK_TABLES, () => readDesk(storeId)).data ?? NO_DESK;
  const customers = useLocalData(`${storeId} ${assignmentSourceKey(source)}`, DESK_TABLES, () =>
    listAssignmentCustomers({ storeId, source, limit: NO_LIMIT }),
  );

  function takeFrom(next: AssignmentSource) {
    setSource(next);
    setSelection([]);
    // Nobody takes over from themselves.
    if (next.kind === 'owner' && next.ownerUserId === destination) setDestination(null);
  }

  // Opened from a customer's page: their book, with them picked.
  useEffect(() => {
    if (!customerId) return;
    let isGone = false;
    getAssignmentCustomer(storeId, customerId).then(
      (customer) => {
        if (!customer || isGone) return;
        const book = sourceFromOwnerId(customer.ownerUserId);
        setSource(book);
        if (shouldAutoSelectSource(book)) setSelection([customer.id]);
      },
      (error) => console.warn('[Assignment] Could not read the customer', error),
    );
    return () => {
      isGone = true;
    };
  }, [storeId, customerId]);

  const today = useBusinessToday(useStoreTimezone(storeId));
  const routesKey = mode === 'perm' && selection.length > 0 && JSON.stringify([storeId, destination, today, selection]);
  const routesLeft = useLocalData(routesKey || null, ['agent_routes', 'agent_route_stops', 'store_members'], () =>
    listRoutesLeft({ storeId, customerIds: selection, toOwnerId: destination, today }),
  );

  const leftLine = routesLeftLine(routesLeft.data ?? []);

  const targetName = destDisplayName(destination, desk.reps);
  const move = {
    mode,
    durationKey,
    selectedCount: selection.length,
    sourceName: sourceDisplayName(source, desk.reps),
    targetName: mode === 'temp' && !destination ? 'Pick a Sales Rep' : targetName,
  };

  function report({ ok, failed, lastError }: AssignmentApplyResult) {
    const [started, refused] =
      mode === 'temp'
        ? [`Temporary cover started for ${ok} customer${plural(ok)} with ${targetName}`, 'cover']
        : [`Permanently transferred ${ok} customer${plural(ok)} to ${targetName}`, 'transfer'];
    const trouble = lastError ?? `Could not ${refused} ${failed} customer${plural(failed)}.`;
    // There is room for one toast, and the second would hide what did work.
    if (ok > 0 && failed > 0) showWarningToast(`${started}. ${failed} failed: ${trouble}`, { duration: 'long' });
    else if (ok > 0) showSuccessToast(started);
    else if (failed > 0) showErrorToast(trouble);
  }

  /** Gives false when nothing was moved. */
  async function execute(): Promise<boolean> {
    if (selection.length === 0 || running.current) return false;
    if (!isOnline) {
      showErrorToast(mode === 'temp' ? 'Connect to start a cover.' : 'Connect to transfer ownership.');
      return false;
    }
    if (mode === 'temp' && !destination) {
      showErrorToast('Pick a Sales Rep to cover.');
      return false;
    }
    const stopping = new AbortController();
    running.current = stopping;
    try {
      const question = `${executeButtonLabel(mode, selection.length)}?`;
      const isSure =
        mode === 'temp' ||
        (await confirm(question, [assignmentSummaryLine(move), leftLine].filter(Boolean).join('\n\n'), {
          confirmText: 'Transfer',
        }));
      if (!isSure) return false;
      setProgress({ done: 0, total: selection.length });
      const batch = {
        storeId,
        customerIds: selection,
        signal: stopping.signal,
        onProgress: (done: number) => setProgress({ done, total: selection.length }),
      };
      const result =
        mode === 'temp'
          ? await applyAssignmentCovers({
              ...batch,
              repUserId: destination ?? '',
              reason: composeCoverReason(reason, durationKey) || null,
            })
          : await applyAssignmentTransfers({ ...batch, toOwnerId: destination, reason: reason.trim() || null });
      report(result);
      // Whoever wasn't reached before it was stopped is still picked.
      setSelection(selection.slice(result.ok + result.failed));
      return true;
    } finally {
      running.current = null;
      setProgress(null);
    }
  }

  return {
    desk,
    customers,
    isOnline,
    mode,
    setMode,
    source,
    takeFrom,
    selection,
    setSelection,
    destination,
    setDestination,
    durationKey,
    setDurationKey,
    reason,
    setReason,
    summary: assignmentSummaryLine(move),
    routesLeft: leftLine,
    progress,
    execute,
    stop: () => running.current?.abort(),
  };
}

export type Assignment = ReturnType<typeof useAssignment>;
