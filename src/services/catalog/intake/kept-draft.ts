import { createSingleTimer } from '@/lib/async/single-timer';
import { importedTombstone, tombstoneRow } from '@/lib/intake/merge';
import type { BulkProductRow } from '@/lib/intake/row';
import { messageOr } from '@/lib/values/error-message';
import { openIntakeDraft } from './draft';
import { prepareSnapshot } from './draft-document';
import type { IntakeDraftState } from './draft-state';

// An open draft that stores itself, for the screens that work on it.

const SAVE_PAUSE_MS = 800;

export interface DraftView {
  state: IntakeDraftState;
  loaded: boolean;
  /** Why the draft can't be opened or stored; empty when all is well. */
  saveError: string;
  /** All changes are on the device. */
  saved: boolean;
  /** Another tab has the draft: it opens here once that one lets go of it. */
  isElsewhere: boolean;
}

export type RowsChange = (rows: BulkProductRow[]) => BulkProductRow[];

export interface KeptDraft {
  readonly scope: string;
  /** In which its amounts are. */
  readonly currency?: string;
  /** The same object until something changes. */
  view(): DraftView;
  subscribe(listener: () => void): () => void;
  latest(): IntakeDraftState;
  /** Stored after a pause. */
  update(change: (state: IntakeDraftState) => Partial<IntakeDraftState>): void;
  setRows(change: RowsChange): void;
  /** Settles once the change is on the device. */
  commit(change: RowsChange): Promise<void>;
  flush(): Promise<void>;
  /** Notes rows that leave the draft, so that they are known again when their list comes back. */
  rememberImported(rows: readonly BulkProductRow[]): void;
  /** Takes the draft back after another screen opened it. */
  reclaim(): void;
  close(): void;
}

export function keepIntakeDraft(scope: string, currency?: string): KeptDraft {
  const draft = openIntakeDraft(scope, currency);
  const listeners = new Set<() => void>();
  const pause = createSingleTimer();
  let stored: IntakeDraftState | null = null;
  let wasLoaded = false;
  let failure = '';
  let isClosed = false;
  let view = look();

  function look(): DraftView {
    const { state, loaded, saveError, isElsewhere } = draft;
    return { state, loaded, saveError: saveError || failure, saved: loaded && state === stored, isElsewhere };
  }

  function tell(): void {
    if (draft.loaded && !wasLoaded) stored = draft.state;
    wasLoaded = draft.loaded;
    view = look();
    for (const listener of listeners) listener();
  }

  async function flush(): Promise<void> {
    pause.disarm();
    const { state } = draft;
    try {
      await draft.save();
      stored = state;
      failure = '';
    } catch (error) {
      failure = messageOr(error, 'The draft could not be saved on this device.');
      throw error;
    } finally {
      tell();
    }
  }

  function update(change: (state: IntakeDraftState) => Partial<IntakeDraftState>): void {
    draft.update(change);
    pause.arm(SAVE_PAUSE_MS, () => void saveInTurn().catch(() => {}));
  }

  async function saveInTurn(): Promise<void> {
    await prepareSnapshot(draft.state.rows);
    if (!isClosed) await flush();
  }

  const setRows = (change: RowsChange) =>
    update(({ rows }) => {
      const next = change(rows);
      return next === rows ? {} : { rows: next };
    });

  draft.subscribe(tell);
  return {
    scope,
    currency,
    view: () => view,
    latest: () => draft.state,
    update,
    setRows,
    flush,
    async commit(change) {
      setRows(change);
      await flush();
    },
    rememberImported(rows) {
      const gone = rows.filter(({ publishedProductId, publishAttemptAt }) => publishedProductId || publishAttemptAt);
      if (!gone.length) return;
      const ids = new Set(gone.map(({ id }) => id));
      const notes = gone.map((row) => tombstoneRow(importedTombstone(row)));
      update(({ imported }) => ({ imported: [...notes, ...imported.filter(({ id }) => !ids.has(id))] }));
    },
    reclaim() {
      failure = '';
      draft.reclaim();
    },
    close() {
      isClosed = true;
      pause.disarm();
      draft.close();
    },
    subscribe(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}
