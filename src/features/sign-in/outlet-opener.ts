import { createStore } from 'zustand/vanilla';
import { unbrickLocalSqlite } from '@/db/unbrick-local-sqlite';
import { isAbortError } from '@/lib/abort';
import { type OutletOpening, openOutlet } from '@/services/outlet-entry';
import { BOOTSTRAP_STAGE_MESSAGES } from '@/services/store';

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
  let run = new AbortController();

  const show = (change: Partial<OpeningOutlet>) =>
    store.setState(({ opening }) => ({ opening: opening && { ...opening, ...change } }));

  return {
    store,
    isBusy: () => store.getState().opening !== null,

    /** Null when the person called it off. What is shown stays until `finish`: the landing still has to be found. */
    async open(
      outlet: { id: string; name: string },
      { force }: { force?: boolean } = {},
    ): Promise<OutletOpening | null> {
      run = new AbortController();
      const { signal } = run;
      const opening = { storeId: outlet.id, name: outlet.name, progress: 0, isCancelling: false };
      store.setState({ opening: { ...opening, message: 'Checking local snapshot…' } });
      try {
        return await openOutlet(outlet.id, {
          force,
          signal,
          onProgress: ({ stage, message }) => {
            show({ message, progress: (STAGES.indexOf(stage) + 1) / STAGES.length });
          },
        });
      } catch (error) {
        if (signal.aborted && isAbortError(error)) return null;
        throw error;
      }
    },

    /** The step under way may have to end first, such as writing what was fetched. */
    cancel(): void {
      run.abort();
      show({ isCancelling: true, message: 'Stopping…' });
    },

    finish: () => store.setState({ opening: null }),
  };
}

export type OutletOpener = ReturnType<typeof createOutletOpener>;

const BUSY_DATABASE = /invalid vfs state|database is locked/i;

/** A database that an unfinished save has left locked is set free, and the person only has to tap again. */
export async function recoverFromBusyDatabase(error: unknown, source: string): Promise<boolean> {
  if (!BUSY_DATABASE.test(error instanceof Error ? error.message : String(error))) return false;
  await unbrickLocalSqlite(source).catch(() => {});
  return true;
}

export const STILL_SAVING = {
  title: 'Device still saving',
  message:
    'This device is still finishing a save. We reset the local connection — tap the store again. Your outlets are on the server.',
} as const;
