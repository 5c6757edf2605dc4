import { showAlert } from '@/components/overlays/alerts';
import { isMerchantOwned } from '@/lib/intake/merge';
import type { BulkProductRow } from '@/lib/intake/row';
import { sentUnconfirmed } from '@/lib/intake/sheet';
import { messageOr } from '@/lib/values/error-message';
import type { IntakeCapture } from '@/services/catalog/intake/capture';
import type { WorkbenchCore } from './core';

// Takes rows out of the draft. What was imported, or may have been, stays on record.

export interface DraftCleanup {
  clearImported(rows: readonly BulkProductRow[]): Promise<void>;
  clearDraft(): void;
  /** All copies, or those of the rows. */
  removeCopies(rowIds?: readonly string[]): void;
  removeMatched(rowIds: readonly string[]): void;
  /** Any row, at once. */
  removeRow(row: BulkProductRow): void;
}

/** Its photo isn't on the imported product yet. */
export const isLinking = ({ publishedProductId, mediaAssetId, mediaAttached }: BulkProductRow): boolean =>
  Boolean(publishedProductId && mediaAssetId && !mediaAttached);

const isSent = ({ publishAttemptAt, publishedProductId }: BulkProductRow) =>
  Boolean(publishAttemptAt && !publishedProductId);

const idsOf = (rows: readonly BulkProductRow[]) => rows.map(({ id }) => id);

export function makeDraftCleanup(core: WorkbenchCore, capture: Pick<IntakeCapture, 'removeRows'>): DraftCleanup {
  const { draft, store } = core;

  async function remove(ids: readonly string[], notice: string): Promise<void> {
    try {
      await capture.removeRows(ids);
      const { selectedId } = store.getState();
      store.setState({
        page: 0,
        notice,
        aiStatus: '',
        ...(selectedId && ids.includes(selectedId) && { selectedId: null, isEditorOpen: false }),
      });
    } catch (error) {
      store.setState({ error: messageOr(error, 'Could not update the draft.') });
    }
  }

  const ask = (title: string, message: string, button: string, ids: readonly string[], notice: string) =>
    showAlert(title, message, [
      { text: 'Cancel', style: 'cancel' },
      { text: button, style: 'destructive', onPress: () => void remove(ids, notice) },
    ]);

  return {
    clearImported: (rows) =>
      remove(idsOf(rows), `Cleared ${rows.length} imported rows. The products stay in your catalog.`),

    clearDraft() {
      const { rows } = draft.latest();
      const gone = rows.filter((row) => !isLinking(row));
      const kept = rows.length - gone.length;
      const sent = rows.filter(isSent).length;
      const message = [
        `This removes ${gone.length} rows and their local photos from this device’s draft. Imported products stay in your catalog.`,
        sent && sentUnconfirmed(sent),
        kept && `${kept} imported rows still need their photo linked and stay.`,
      ];
      ask('Clear draft', message.filter(Boolean).join(' '), 'Clear draft', idsOf(gone), 'Draft cleared.');
    },

    removeCopies(rowIds) {
      const wanted = rowIds && new Set(rowIds);
      const copies = core
        .review()
        .reasons.filter(({ code, row }) => code === 'duplicate' && (!wanted || wanted.has(row.id)))
        .map(({ row }) => row);
      const edited = copies.filter(isMerchantOwned).length;
      const sent = copies.filter(({ publishAttemptAt }) => publishAttemptAt).length;
      const message = [
        `Remove ${copies.length} rows that repeat an earlier row’s barcode, SKU or name and pack, or a product already imported? The first row of each stays.`,
        edited && `${edited} of these copies have your edits.`,
        sent && sentUnconfirmed(sent),
      ];
      const button = `Remove ${copies.length} copies`;
      ask(
        'Remove copies',
        message.filter(Boolean).join(' '),
        button,
        idsOf(copies),
        `Removed ${copies.length} copies.`,
      );
    },

    removeMatched: (rowIds) =>
      ask(
        'Remove catalog matches',
        `Remove ${rowIds.length} rows whose product is already in your catalog? The catalog products stay as they are.`,
        `Remove ${rowIds.length} rows`,
        rowIds,
        `Removed ${rowIds.length} rows already in your catalog.`,
      ),

    removeRow(row) {
      const name = row.name.trim() || 'The row';
      if (!isSent(row)) return void remove([row.id], `${name} was removed from the draft.`);
      ask('Remove row', sentUnconfirmed(1), 'Remove row', [row.id], `${name} was removed from the draft.`);
    },
  };
}
