/*
 * Takes the ready rows of the draft, or failed ones chosen again, through a catalog check and the
 * publish run, then writes the outcome to the wizard and the store. A call to publish passes from
 * importRows through run to finish, and errors on that way end as text in the store's error. Rows
 * are read afresh from the draft at each step, because people may edit while the import is under
 * way. Two flags in the closure, one for an import under way and one for a wish to stop, are
 * shared by the methods that makeImporting returns.
 */
import { clearRetried } from '@/lib/intake/buckets';
import { heldByCatalog } from '@/lib/intake/catalog-check';
import {
  applyPublishOutcome,
  countCatalogHoldsAmongConfirmed,
  intakeImportMessage,
  markPublishAttempt,
  type RunProgress,
  type RunSummary,
  throttleProgress,
} from '@/lib/intake/import-results';
import type { StockPlaces } from '@/lib/intake/opening-stock';
import { rowReviewProblem } from '@/lib/intake/review';
import { type BulkProductRow, isBulkRowBlank, stockChoiceOf } from '@/lib/intake/row';
import { CAPABILITY_UNREADABLE_MESSAGE, needsReviewedUnitFlags, unitFlagsDecision } from '@/lib/intake/unit-review';
import { isOnline } from '@/lib/network';
import { countOf } from '@/lib/text/count';
import { messageOr } from '@/lib/values/error-message';
import { readIntakeProfile } from '@/services/catalog/intake/api';
import { runIntakePublish } from '@/services/catalog/intake/import-run';
import { announceImportedProducts, knownUnits, publishIntakeRow } from '@/services/catalog/intake/publish';
import { triggerForegroundSync } from '@/services/local-write';
import { loadImportPlaces } from '@/services/stock/opening-places';
import { settleTyping } from '../kit/late-work';
import type { WorkbenchCore } from './core';

// An import from the press of its button to its last line. The run itself doesn't know the screen.

interface ImportFinished {
  summary: RunSummary;
  confirmedIds: ReadonlySet<string>;
  /**
   * Rows that were handed to the run. It can be smaller than confirmedIds, since the catalog check
   * before the run may hold some back.
   */
  batchTotal: number;
  heldBackAfterRun: number;
}

export interface Importing {
  /** All ready rows, or the failed ones named, again. */
  publish(retryIds?: readonly string[] | null): Promise<void>;
  /** The rows under way still go. */
  requestStop(): void;
  /** Opens the question before an import. */
  askImport(): void;
  /**
   * Opens the same question for these rows only. Nothing is sent until publish gets the ids.
   */
  askRetry(ids: readonly string[]): void;
  isPublishing(): boolean;
  /** Learns how the business sells, and what the server can keep. */
  readProfile(): Promise<void>;
}

const OFFLINE = 'This device is offline. Connect to the internet, then import. Your draft stays on this device.';
/**
 * The catalog check before an import may take this long; after that the import goes on with what
 * is known by then.
 */
const LONGEST_CHECK_MS = 3000;

/**
 * Settles when the work does or when the time is up, whichever is first, and doesn't reject when
 * the work fails. The work isn't cancelled: a slow one goes on and may still change state later.
 */
const within = (work: Promise<unknown>, ms: number): Promise<unknown> =>
  Promise.race([work.catch(() => {}), new Promise((resolve) => setTimeout(resolve, ms))]);

export function makeImporting(core: WorkbenchCore): Importing {
  const { draft, store, merchantId, catalogId } = core;
  let isPublishing = false;
  let isStopped = false;

  // Rows outside the set keep their identity; only the named ones go through the change.
  const changeRows = (ids: ReadonlySet<string>, change: (row: BulkProductRow) => BulkProductRow) =>
    draft.setRows((rows) => rows.map((row) => (ids.has(row.id) ? change(row) : row)));

  async function readProfile(): Promise<void> {
    const { profile, reviewed_unit_flags } = await readIntakeProfile(merchantId);
    // Anything but a plain true counts as false, so after a successful read the state no longer
    // says 'unknown'.
    store.setState({ businessProfile: profile, reviewedUnitFlags: reviewed_unit_flags === true });
  }

  /** Whether the server keeps which units are sold. It is asked only where somebody chose. */
  async function canKeepUnitFlags(): Promise<boolean> {
    const { rows, wizard } = draft.latest();
    const isNeeded = needsReviewedUnitFlags(rows, wizard.unitReview);
    // The profile is read again only if the decision asks for it. If that fails, the import ends
    // here with a message, before a row was changed or sent.
    if (unitFlagsDecision(store.getState().reviewedUnitFlags, isNeeded) === 'recheck') {
      await readProfile().catch(() => {
        throw new Error(CAPABILITY_UNREADABLE_MESSAGE);
      });
    }
    return store.getState().reviewedUnitFlags === true;
  }

  // For a retry, the marks of the last failure are cleared first and the review is asked
  // afterwards, so the rows are judged as they stand now. A named row that isn't ready after that
  // is left out.
  function confirmedRows(retryIds?: readonly string[] | null): BulkProductRow[] {
    if (!retryIds) return core.review().ready;
    const ids = new Set(retryIds);
    draft.setRows((rows) => clearRetried(rows, ids));
    return core.review().ready.filter(({ id }) => ids.has(id));
  }

  async function run(batch: readonly string[], reviewedUnitFlags: boolean): Promise<RunSummary> {
    // Outlet, rights and decisions are taken once, so a change on the screen during the run
    // doesn't split a batch between two answers.
    const { storeId, rights, keepsStock } = store.getState();
    const { wizard } = draft.latest();
    const decisions = keepsStock ? wizard.decisions : { stockMode: 'none' as const };
    const units = knownUnits();
    // What was sent before goes where it went then; what an earlier import left behind, where it was asked about.
    const outletOf = ({ publishStoreId, stockChoice }: BulkProductRow) =>
      publishStoreId ?? stockChoice?.stockOutlet ?? storeId;
    // The chosen place belongs to one outlet. If the row goes to another, say it was first sent to
    // A and the choice now names B, the place noted at the earlier attempt is used instead.
    const placeOf = (row: BulkProductRow) => {
      const { stockPlace, stockOutlet } = stockChoiceOf(row, decisions);
      return stockOutlet === outletOf(row) ? stockPlace : row.publishPlace;
    };
    // Holds promises, not results, so rows that are published side by side share one request per
    // outlet. A failed load becomes null and stays so for this run.
    const places = new Map<string, Promise<StockPlaces['places']>>();
    const placesOf = (outlet: string) => {
      const known = places.get(outlet) ?? loadImportPlaces(outlet).catch(() => null);
      places.set(outlet, known);
      return known;
    };
    const options = core.reviewOptions();
    const throttle = throttleProgress((progress: RunProgress) => store.setState({ run: progress }));
    // A draft has thousands of rows, and each is looked up several times.
    let byId = new Map<string, BulkProductRow>();
    let indexed: readonly BulkProductRow[] = [];
    const getLatestRow = (id: string) => {
      const { rows } = draft.latest();
      // The index is rebuilt only when the draft hands out another array, which relies on changes
      // to rows making a new one.
      if (rows !== indexed) byId = new Map(rows.map((row) => [row.id, row]));
      indexed = rows;
      return byId.get(id);
    };
    try {
      return await runIntakePublish({
        ids: batch,
        getLatestRow,
        isOnline,
        shouldStop: () => isStopped,
        onProgress: throttle.push,
        // Judged again for the row as it is when its turn comes: one that was emptied, held or
        // spoiled since the confirmation isn't ready any more.
        isReady: (row) => !isBulkRowBlank(row) && !heldByCatalog(row) && !rowReviewProblem(row, options),
        async publishOne(row, beforeSend) {
          const outlet = outletOf(row);
          const { stockMode } = stockChoiceOf(row, decisions);
          return publishIntakeRow(row, merchantId, catalogId, outlet, {
            beforeSend,
            canAdjustStock: rights.canAdjustStock,
            stockMode,
            stockPlaces: {
              places: outlet ? await placesOf(outlet) : null,
              chosenId: placeOf(row),
            },
            units,
            intakeFractional: options?.intakeFractional,
            unitReview: wizard.unitReview,
            reviewedUnitFlags,
          });
        },
        // Notes outlet and place on the row with the attempt. outletOf and placeOf read them in a
        // later run, so a repeated request goes where the first one went.
        onAttempt: (ids, at) =>
          changeRows(new Set(ids), (row) => markPublishAttempt(row, at, outletOf(row), placeOf(row))),
        onResult(outcomes) {
          const results = new Map(outcomes.map((outcome) => [outcome.id, outcome]));
          changeRows(new Set(results.keys()), (row) => {
            const outcome = results.get(row.id);
            return outcome ? applyPublishOutcome(row, outcome) : row;
          });
          // A batch of nothing but failures announces nothing.
          if (outcomes.some(({ kind }) => kind === 'published')) announceImportedProducts();
        },
        flush: draft.flush,
      });
    } finally {
      // Also after an error, and before publish sets run to null: progress arriving later would
      // bring the progress display back.
      throttle.flush();
      throttle.cancel();
    }
  }

  function finish({ summary, confirmedIds, batchTotal, heldBackAfterRun }: ImportFinished): void {
    core.setWizard((wizard) => ({
      ...wizard,
      ...(summary.imported > 0 && { isListDone: true }),
      importSession: {
        phase: 'done',
        confirmedCount: confirmedIds.size,
        confirmedIds: [...confirmedIds],
        heldAtConfirm: heldBackAfterRun,
        batchTotal,
        summary,
      },
    }));
    const { choosingOutlets } = store.getState();
    const elsewhere =
      summary.imported > 0 && choosingOutlets > 0
        ? ` Not yet on sale at ${countOf(choosingOutlets, 'other outlet')}: turn them on in Catalog listings, or all at once in Outlets, under Catalog.`
        : '';
    store.setState({ notice: intakeImportMessage(summary, heldBackAfterRun) + elsewhere });
    const { ready, reasons } = core.review();
    // Shows what the catalog held back, unless something failed. With 1 held, 0 matched and 0
    // failed the filter becomes 'catalog'; with 1 failed it doesn't, and only an emptied 'ready'
    // view is left for another.
    if (heldBackAfterRun + summary.matched > 0 && !summary.failed) core.chooseFilter('catalog');
    else if (store.getState().filter === 'ready' && !ready.length)
      core.chooseFilter(reasons.length ? 'review' : 'imported');
    // Without a new product the last catalog check still holds and there is nothing to fetch.
    if (!summary.imported) return;
    store.setState({ catalogCheck: null });
    triggerForegroundSync().catch(() => {});
  }

  // The order matters: being offline or unable to read what the server keeps stops the import
  // before confirmedRows clears a failure mark.
  async function importRows(retryIds?: readonly string[] | null): Promise<void> {
    if (!(await isOnline())) throw new Error(OFFLINE);
    const reviewedUnitFlags = await canKeepUnitFlags();
    const confirmedIds = new Set(confirmedRows(retryIds).map(({ id }) => id));
    // Rows already held are checked along with the confirmed ones, so their holds are looked at
    // afresh too.
    const held = draft.latest().rows.filter((row) => heldByCatalog(row) && !confirmedIds.has(row.id));
    await within(core.checkCatalog([...confirmedIds, ...held.map(({ id }) => id)]), LONGEST_CHECK_MS);
    // Confirmed rows that are still ready after the check. Of 12 confirmed with 1 newly held, 11
    // go, and the progress counts to 11.
    const batch = core.review().ready.flatMap(({ id }) => (confirmedIds.has(id) ? [id] : []));
    store.setState({ notice: '', run: { done: 0, total: batch.length, failed: 0 } });
    core.setWizard((wizard) => ({
      ...wizard,
      importSession: {
        phase: 'running',
        confirmedCount: confirmedIds.size,
        confirmedIds: [...confirmedIds],
        heldAtConfirm: 0,
      },
    }));
    const summary = await run(batch, reviewedUnitFlags);
    // Counted after the run, so it covers holds from the check before it as well as those that
    // came up on the way.
    const heldBackAfterRun = countCatalogHoldsAmongConfirmed(draft.latest().rows, confirmedIds);
    finish({ summary, confirmedIds, batchTotal: batch.length, heldBackAfterRun });
  }

  return {
    readProfile,
    isPublishing: () => isPublishing,

    // The flag is set before the first await, so a second press returns at once. The promise
    // doesn't reject for a failed import; callers read the store's error.
    async publish(retryIds) {
      if (isPublishing) return;
      isPublishing = true;
      isStopped = false;
      store.setState({ busy: true, stopping: false, confirming: null, error: '' });
      try {
        await importRows(retryIds);
      } catch (error) {
        store.setState({ error: messageOr(error, 'Could not finish the import.') });
      } finally {
        isPublishing = false;
        store.setState({ busy: false, run: null, stopping: false });
      }
    },

    // Only raises a flag that the run asks for through shouldStop. The next publish lowers it
    // again.
    requestStop() {
      isStopped = true;
      store.setState({ stopping: true });
    },

    // Typing that is still on its way is settled before the question opens, so the question is
    // about the rows as typed.
    askImport() {
      settleTyping();
      store.setState({ confirming: { retryIds: null } });
    },
    askRetry(ids) {
      settleTyping();
      store.setState({ confirming: { retryIds: ids } });
    },
  };
}
