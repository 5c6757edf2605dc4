/*
 * Brings products into the draft from a file, pasted text, the library or a new blank row, and
 * exports the template and the failed rows. A file or pasted text first becomes a pending
 * selection in the store; importCsv later parses it, prepares the rows and hands them to addRows.
 * List and library rows share addRows, which merges, checks the limit and only then writes to the
 * draft. Errors mostly end up as text in the store, where the screen can show them, and the notice
 * after an import is put together from the merge plan.
 */
import { bytesToHex } from '@noble/hashes/utils.js';
import { breathe } from '@/lib/async/breathe';
import { decodeBulkImportBytes } from '@/lib/documents/decode-text';
import { newId } from '@/lib/ids';
import { needsAiPackaging } from '@/lib/intake/ai-packaging';
import { catalogCheckNote } from '@/lib/intake/catalog-check';
import { isPhotoReading } from '@/lib/intake/editing';
import {
  countLanding,
  DRAFT_FULL_MESSAGE,
  type DraftMerge,
  INTAKE_DRAFT_LIMIT,
  type LandingCounts,
  landingLine,
  leftOutTexts,
  mergeIntoDraft,
  parseIntakeUploadAsync,
  prepareForDraft,
  roomInDraft,
} from '@/lib/intake/landing';
import { type LibraryProduct, libraryProductToRow } from '@/lib/intake/library';
import { applyNameStyleToRows } from '@/lib/intake/name-styles';
import {
  type BulkParseResult,
  bulkMappingIssues,
  failedImportRowsCsv,
  getBulkImportTemplate,
  sniffBulkProductsCsv,
} from '@/lib/intake/product-list';
import type { BulkProductRow } from '@/lib/intake/row';
import { isStockOff } from '@/lib/intake/row-problems';
import { withoutStock } from '@/lib/intake/said';
import { weighedIn } from '@/lib/intake/unit-fixes';
import { messageOr } from '@/lib/values/error-message';
import { sha256 } from '@/platform/digest';
import { pickFile } from '@/platform/files/pick-file';
import { newIntakeRow } from '@/services/catalog/intake/draft-document';
import { reportExportService } from '@/services/documents';
import type { WorkbenchCore } from './core';
import type { IntakeCsvSelection } from './state';

// The ways into the draft: a list, pasted text, the product library, typing.

interface AddOptions {
  /** Lines that the draft has already bring its rows up to date. */
  merge?: boolean;
  /** Leaves blank rows out, and lands on what needs a look. */
  dropBlanks?: boolean;
  /** What the list says nothing of. */
  lacks?: BulkParseResult['lacks'];
}

/**
 * Landing counts are there only when the rows were added with dropBlanks.
 */
export type Added = DraftMerge & { landing?: LandingCounts };

export interface Adding {
  /** Null when the draft has no room; nothing changes then. */
  addRows(rows: readonly BulkProductRow[], options?: AddOptions): Added | null;
  /**
   * Null when the draft is full; the store then holds the message.
   */
  addBlankRow(): BulkProductRow | null;
  /**
   * 'none' stands for a closed picker as well as for a file that failed. Only the failure sets an
   * error.
   */
  pickCsv(): Promise<'picked' | 'none'>;
  /** Pasted text, as a list whose columns are to be matched. */
  readPaste(text: string): boolean;
  setPending(pending: IntakeCsvSelection | null): void;
  /** Adds the list that waits. A long one takes a moment, in which the screen lives on. */
  importCsv(parsed?: BulkParseResult): Promise<void>;
  downloadTemplate(): Promise<void>;
  downloadFailedRows(): Promise<void>;
  /** Why the products weren't added; else nothing. */
  addFromLibrary(products: readonly LibraryProduct[]): string | undefined;
}

/**
 * A catalog check up to this old, in milliseconds, counts as recent, and adding rows doesn't start
 * another.
 */
const RECENT_CHECK_MS = 30_000;
const UNREADABLE = 'Could not read the file.';

/** Throws what is wrong with the list. */
export function intakeCsvSelectionFromFile(
  text: string,
  file: IntakeCsvSelection['file'],
  wizardMode: boolean,
  currency?: string,
): IntakeCsvSelection {
  // The columns are only sniffed here; the rows are read at import, once the columns have been
  // matched.
  const sniff = sniffBulkProductsCsv(text);
  if (sniff.error) throw new Error(sniff.error);
  const fields = sniff.columns.map(({ field }) => field);
  const headerMode = sniff.headerless ? ('absent' as const) : ('present' as const);
  const options = { ...(currency && { currency }) };
  // Optional keys are left off altogether instead of being set to undefined. The header mode is
  // given only in the wizard.
  return { text, sniff, fields, options, ...(file && { file }), ...(wizardMode && { headerMode }) };
}

/**
 * A list of one or none, made for spreading: a count of 0 leaves no trace in the sentence.
 */
const because = (count: number, what: string) => (count ? [`${count} ${what}`] : []);

/** "12 new · 3 updated. 10 ready to import · 5 missing price." */
function addedNotice(
  { plan, landing, changed }: Added,
  collisions: number,
  note: string,
  { errors, leftOut }: Omit<BulkParseResult, 'rows'>,
) {
  const { restored, skippedSame, skippedOwned, skippedUncertain } = plan;
  const details = [
    ...because(skippedOwned, 'kept your edits'),
    ...because(skippedUncertain, 'already sent for import'),
  ].join(', ');
  // Restored rows are among the added ones, so they are taken off the new: 12 added with 2
  // restored reads "10 new · 2 back with their earlier import request". The zero of "0 new" is
  // still said, so the sentence is never without a start.
  const counts = [
    `${plan.add.length - restored} new`,
    ...because(restored, 'back with their earlier import request'),
    ...because(plan.update.length, 'updated'),
    ...because(skippedSame + skippedOwned + skippedUncertain, `already in draft${details ? ` (${details})` : ''}`),
    ...because(plan.alreadyImported, 'already imported'),
    ...because(plan.collapsedInFile, 'repeated in the file'),
  ].join(' · ');
  // Nothing is said about where rows landed when the merge changed none.
  const line = landing && changed.length ? landingLine(landing) : '';
  // Absent parts are empty, undefined or 0, and the filter drops them before joining. At most
  // three errors are quoted, to keep the notice readable.
  return [
    `${counts}.`,
    line && `${line}.`,
    note,
    collisions && `${collisions} names kept their pack size to stay distinct.`,
    ...errors.slice(0, 3),
    ...leftOutTexts(plan.dropped, leftOut),
  ]
    .filter(Boolean)
    .join(' ');
}

export function makeAdding(
  core: WorkbenchCore,
  host: { wizardMode: boolean; suggestWithAi(ids: readonly string[], auto: boolean): void },
): Adding {
  const { draft, store } = core;

  function addRows(rows: readonly BulkProductRow[], { merge, dropBlanks, lacks }: AddOptions = {}): Added | null {
    core.beginList();
    const { rows: before, nameStyle, imported } = draft.latest();
    const { catalogCheck, pageSize } = store.getState();
    // Gives a plan and the next rows; the draft itself is written further down, after the limit
    // has been checked.
    const merged = mergeIntoDraft(before, rows, {
      merge,
      dropBlanks,
      lacks,
      nameStyle,
      imported,
      catalog: catalogCheck,
      profile: core.profile(),
      weighedBaseUnit: draft.latest().wizard.decisions.weighedBaseUnit,
      newPublicationId: newId,
    });
    // Exactly the limit still fits. Beyond it the whole addition is refused, and the rows stay as
    // they were.
    if (merged.pending > INTAKE_DRAFT_LIMIT) {
      store.setState({ error: DRAFT_FULL_MESSAGE });
      return null;
    }
    // When the merge restored rows, the changed ids are taken out of the imported ones, so that a
    // restored row isn't in both lists. Without a restored row the set is empty and imported isn't
    // touched.
    const back = new Set(merged.plan.restored ? merged.changed : []);
    // Rows and imported change in one update, so nobody sees a restored row in both or in neither.
    draft.update(() => ({
      rows: merged.next,
      ...(back.size && { imported: imported.filter(({ id }) => !back.has(id)) }),
    }));
    store.setState({ query: '', error: '' });
    if (!dropBlanks) {
      // Opens the page of the first added row, counted from 0. With 53 rows after adding 3 and 25
      // to a page, 50 / 25 gives page 2, the third.
      const page = Math.floor((merged.next.length - merged.plan.add.length) / pageSize);
      store.setState({ held: new Set(), filter: 'all', page });
      return merged;
    }
    // A recent check has been applied with the merge.
    const isChecked = catalogCheck !== null && Date.now() - catalogCheck.at <= RECENT_CHECK_MS;
    // Runs in the background for the changed rows only. Its failure is swallowed here, because the
    // rows have been added either way.
    if (merged.changed.length && !isChecked) core.checkCatalog(merged.changed).catch(() => {});
    // Taken after the draft was written, so the filter and the landing counts include the new
    // rows.
    const review = core.review();
    // Rows read from a photo don't open the review filter by themselves; at least one other row
    // must have a reason.
    core.chooseFilter(review.reasons.some(({ row }) => !isPhotoReading(row)) ? 'review' : 'all');
    return { ...merged, landing: countLanding(review, merged.changed) };
  }

  // The selection is made before setState runs. If it throws, the former pending list and error
  // stay, and the caller turns the exception into a message.
  function select(text: string, file?: IntakeCsvSelection['file']): void {
    store.setState({
      pending: intakeCsvSelectionFromFile(text, file, host.wizardMode, draft.currency),
      error: '',
    });
    // Started early and not awaited, so that a check may be at hand by the time the list is
    // imported.
    core.checkCatalog().catch(() => {});
  }

  async function readCsvFile(): Promise<{ text: string; name: string } | null> {
    const file = await pickFile();
    return file && { text: decodeBulkImportBytes(file.bytes), name: file.name || 'Product file' };
  }

  async function exportList(fileName: string, content: string, failure: string): Promise<void> {
    // Without content there is nothing to export, and no error is shown.
    if (!content) return;
    try {
      await reportExportService.exportCsv({ fileName, content });
    } catch (error) {
      store.setState({ error: messageOr(error, failure) });
    }
  }

  return {
    addRows,

    addBlankRow() {
      core.beginList();
      const blank = newIntakeRow('manual', draft.currency);
      const { weighedBaseUnit } = draft.latest().wizard.decisions;
      // The chosen base unit goes onto a blank row only under the weighed profile; a unit left
      // over from an earlier answer has no effect under another one.
      const row = weighedBaseUnit && core.profile() === 'weighed' ? weighedIn(blank, weighedBaseUnit) : blank;
      const { rows } = draft.latest();
      // Products already published don't count towards the limit. The test runs before the row is
      // appended, so it refuses at the limit itself, which gives the same ceiling as addRows.
      if (rows.filter(({ publishedProductId }) => !publishedProductId).length >= INTAKE_DRAFT_LIMIT) {
        store.setState({ error: DRAFT_FULL_MESSAGE });
        return null;
      }
      const { pageSize } = store.getState();
      draft.setRows((now) => [...now, row]);
      // Rows is the list before the append, so its length is the index of the new row: with 50
      // rows and 25 to a page it opens page 2, counted from 0. Query and filter are reset because
      // they could hide a blank row.
      store.setState({ query: '', filter: 'all', held: new Set(), page: Math.floor(rows.length / pageSize) });
      return row;
    },

    async pickCsv() {
      try {
        const file = await readCsvFile();
        if (!file) return 'none';
        await breathe();
        // Hashes the decoded text encoded as UTF-8, and not the bytes of the file. The same list
        // saved in another encoding gets the same hash as long as it decodes to the same text. The
        // hash is kept with the import's record.
        const hash = bytesToHex(await sha256(new TextEncoder().encode(file.text)));
        await breathe();
        select(file.text, { name: file.name, hash });
        return 'picked';
      } catch (error) {
        store.setState({ error: messageOr(error, UNREADABLE) });
        return 'none';
      }
    },

    readPaste(text) {
      try {
        select(text);
        // Reached only when the text could be read. After a failure the pasted text stays, so it
        // can be corrected.
        store.setState({ pasteText: null });
        return true;
      } catch (error) {
        store.setState({ error: messageOr(error, UNREADABLE) });
        return false;
      }
    },

    setPending: (pending) => store.setState({ pending }),

    async importCsv(parsed) {
      const { pending, isAdding } = store.getState();
      // A second press while a list is being added does nothing, so the same list isn't added
      // twice.
      if (!pending || isAdding) return;
      // Only the first issue is told; the next one shows up on the next try. The list stays
      // pending meanwhile.
      const [issue] = bulkMappingIssues(pending.fields, pending.sniff.columns, pending.settled);
      if (issue) return store.setState({ error: issue });
      store.setState({ isAdding: true });
      let told: Omit<BulkParseResult, 'rows'> = { errors: [] };
      let incoming: BulkProductRow[] = [];
      try {
        const options = { ...pending.options, profile: core.profile() };
        // A result that the caller already has spares a second parse. The profile is read now and
        // not when the file was picked, as it may have changed since.
        const read = parsed ?? (await parseIntakeUploadAsync({ ...pending, options }));
        told = read;
        incoming = await prepareForDraft(read.rows, {
          newPublicationId: newId,
          profile: core.profile(),
          review: core.reviewOptions(),
        });
      } catch (error) {
        return store.setState({ error: messageOr(error, UNREADABLE) });
      } finally {
        // Runs after a failure too, even though the catch returns. Otherwise isAdding would stay
        // true and block every later import.
        store.setState({ isAdding: false });
      }
      // Discarded or changed meanwhile, it isn't wanted any more.
      const added =
        store.getState().pending === pending && addRows(incoming, { merge: true, dropBlanks: true, lacks: told.lacks });
      // False when another list took the place of this one during the awaits, null when the draft
      // is full. In both cases the pending list isn't cleared.
      if (!added) return;
      const { nameStyle = 'original', file } = pending;
      let collisions = 0;
      // Styles every row of the draft and not just the new ones, and notes the style so that later
      // additions follow it. With 'original' nothing is renamed.
      if (nameStyle !== 'original') {
        const styled = applyNameStyleToRows(draft.latest().rows, nameStyle);
        collisions = styled.collisions;
        draft.update(() => ({ rows: styled.rows, nameStyle }));
      }
      const { plan, landing, changed } = added;
      const note = catalogCheckNote(store.getState().catalogCheck?.localOnly ?? false);
      // The pending list goes away only now, together with the notice, so no failure above can
      // lose it.
      store.setState({
        pending: null,
        notice: addedNotice(added, collisions, note, told),
        ...(landing && { landingSummary: landingLine(landing) }),
      });
      // Pasted text has no file and leaves no record.
      if (file) {
        const record = {
          ...file,
          at: Date.now(),
          added: plan.add.length,
          updated: plan.update.length,
          skipped:
            plan.skippedSame + plan.skippedOwned + plan.skippedUncertain + plan.alreadyImported + plan.collapsedInFile,
        };
        // The newest import comes first.
        draft.update(({ imports }) => ({ imports: [record, ...imports] }));
      }
      // Only rows that this import changed are looked at. One that needs packaging suggestions is
      // enough, and then all changed ids are handed on.
      const ids = new Set(changed);
      if (draft.latest().rows.some((row) => ids.has(row.id) && needsAiPackaging(row)))
        host.suggestWithAi(changed, true);
    },

    downloadTemplate: () =>
      exportList('product-intake-template.csv', getBulkImportTemplate(), 'Could not download the template.'),

    downloadFailedRows: () =>
      exportList(
        'products-not-imported.csv',
        failedImportRowsCsv(
          draft
            .latest()
            .rows.map((row) => (isStockOff(row, core.reviewOptions()?.openingStockOff) ? withoutStock(row) : row)),
        ),
        'Could not download the failed rows.',
      ),

    addFromLibrary(products) {
      // Each product gets a fresh row to build on, in the draft's currency.
      const rows = products.map((product) => libraryProductToRow(product, newIntakeRow('library', draft.currency)));
      // Added without merge, unlike a list. When the draft has no room, none of the products go
      // in, and the message says how many would still fit.
      if (!addRows(rows, { dropBlanks: true })) {
        const left = roomInDraft(draft.latest().rows);
        return `Your draft can take ${left} more ${left === 1 ? 'product' : 'products'}. Import or clear some first, then add the rest.`;
      }
      const notice = `${products.length} ${products.length === 1 ? 'product' : 'products'} added from the library. Set selling prices, then click Import.`;
      // The library closes only on success; after a refusal it stays open with the selection at
      // hand.
      store.setState({ isLibraryOpen: false, notice, landingSummary: notice });
      return undefined;
    },
  };
}
