import { createStore } from 'zustand/vanilla';
import { isSqliteBusyError } from '@/db/db-turn';
import { unbrickLocalSqlite } from '@/db/faults/unbrick-local-sqlite';
import { isAbortError, unlessAborted } from '@/lib/async/abort';
import { type OutletOpening, openOutlet } from '@/services/session/outlet-entry';
import { BOOTSTRAP_STAGE_MESSAGES } from '@/services/sync/store';

/** What the person sees while an outlet opens. */
export interface OpeningOutlet {
  storeId: string;
  name: string;
  message: string;
  /** From 0 to 1. */
  progress: number;
  isCancelling: boolean;
}

const STAGES = Object.keys(BOOTSTRAP_STAGE_MESSAGES);

/** Opens one outlet at a time, says how far that is, and lets the person call it off. */
export function createOutletOpener() {
  const store = createStore<{ opening: OpeningOutlet | null }>(() => ({ opening: null }));
  /** Until the outlet is open: what catches up afterwards is nobody's to call off. */
  let run: AbortController | null = null;

  const show = (change: Partial<OpeningOutlet>) =>
    store.setState(({ opening }) => ({ opening: opening && { ...opening, ...change } }));

  return {
    store,
    isBusy: () => store.getState().opening !== null,

    /**
     * The whole way into an outlet, of which the second of two quick taps begins none. What is shown stays if `work` says
     * that the person is on their way to the workspace.
     */
    async enter({ id, name }: { id: string; name: string }, work: () => Promise<boolean>): Promise<void> {
      if (store.getState().opening) return;
      run = new AbortController();
      const message = 'Checking local snapshot…';
      store.setState({ opening: { storeId: id, name, message, progress: 0, isCancelling: false } });
      let isOnTheWay = false;
      try {
        isOnTheWay = await work();
      } finally {
        if (!isOnTheWay) store.setState({ opening: null });
      }
    },

    /** Whether the outlet from before may be left. Nobody waits for the answer once they have called it off. */
    async mayLeave(ask: (signal: AbortSignal, say: (message: string) => void) => Promise<boolean>): Promise<boolean> {
      if (!run) return false;
      const { signal } = run;
      const answer = await unlessAborted(
        ask(signal, (message) => show({ message })),
        signal,
      );
      return answer === true && !signal.aborted;
    },

    /** Null when the person called it off. */
    async open(storeId: string, { force }: { force?: boolean } = {}): Promise<OutletOpening | null> {
      const signal = run?.signal;
      try {
        return await openOutlet(storeId, {
          force,
          signal,
          onProgress: ({ stage, message }) => {
            show({ message, progress: (STAGES.indexOf(stage) + 1) / STAGES.length });
          },
        });
      } catch (error) {
        if (signal?.aborted && isAbortError(error)) return null;
        throw error;
      } finally {
        run = null;
        show({ progress: 1 });
      }
    },

    /** The step under way may have to end first, such as writing what was fetched. */
    cancel(): void {
      if (!run) return;
      run.abort();
      show({ isCancelling: true, message: 'Stopping…' });
    },
  };
}

/** A database that an unfinished save has left locked is set free, and the person only has to tap again. */
export async function recoverFromBusyDatabase(error: unknown, source: string): Promise<boolean> {
  if (!isSqliteBusyError(error)) return false;
  await unbrickLocalSqlite(source).catch(() => {});
  return true;
}

export const STILL_SAVING = {
  title: 'Device still saving',
  message:
    'This device is still finishing a save. We reset the local connection — tap the store again. Your outlets are on the server.',
} as const;
