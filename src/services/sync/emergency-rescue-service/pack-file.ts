/*
 * Moves the unsent rows out of the app as a JSON file and back in again. An export builds a fresh
 * pack from the open rows and hands it over, while the silent backup is refreshed alongside. An
 * import reads the chosen file as text, parses it and queues what is lacking for the open outlet.
 * Errors come back as results with a message, except from importRescuePackText, which lets them
 * through to its caller.
 */
import { messageOr } from '@/lib/values/error-message';
import { exportTextFile } from '@/platform/files/export-file';
import { requireStoreId } from '@/services/access/store-context-guard';
import { listOpenQueueItems } from '@/services/local-write/open-rows';
import { backupPendingUploadsBeforeUpdate } from './back-up';
import { type ImportResult, importRefused, importRescuePack } from './import-pack';
import { parseRescuePackJson } from './parse-pack';
import { buildRescuePack, type RescuePack } from './rescue-pack';

export type ExportResult = { ok: true; pack: RescuePack; empty: boolean } | { ok: false; error: string };

/**
 * Closing the picker gives ok: false like a real error; this text is what tells the two apart.
 */
export const NO_FILE_SELECTED = 'No file selected';

/** Hands the person a file with all that this device hasn't sent. */
export async function exportAndShareRescuePack(): Promise<ExportResult> {
  try {
    const [storeId, items] = [await requireStoreId(), await listOpenQueueItems()];
    const pack = await buildRescuePack({ storeId, items, proofs: 'store', scope: 'device' });
    // Returns before any file is offered, so the caller has to look at empty as well as ok.
    if (items.length === 0) return { ok: true, pack, empty: true };
    // Not awaited: it asks the server, and a file is wanted most when that doesn't answer.
    void backupPendingUploadsBeforeUpdate().then(({ ok, error }) => {
      if (!ok) console.warn('[PendingUploadsBackup] Could not refresh silent backup during export', error);
    });
    await exportTextFile({
      fileName: `qivo-pos-backup-${storeId.slice(0, 8)}-${pack.exportedAt.replace(/[:.]/g, '-')}.json`,
      content: JSON.stringify(pack),
      mimeType: 'application/json',
      title: 'Backup pending uploads',
    });
    return { ok: true, pack, empty: false };
  } catch (error) {
    return { ok: false, error: messageOr(error, 'Could not export backup') };
  }
}

export async function pickAndImportRescuePack(): Promise<ImportResult> {
  try {
    // Loaded on demand and inside the try, so a picker that fails to load also ends as a refused
    // import.
    const { pickFile } = await import('@/platform/files/pick-file');
    const file = await pickFile();
    return file ? await importRescuePackText(new TextDecoder().decode(file.bytes)) : importRefused(NO_FILE_SELECTED);
  } catch (error) {
    return importRefused(messageOr(error, 'Could not restore rescue pack'));
  }
}

/** Without the checksum: support may have taken a row out of the file. */
export async function importRescuePackText(text: string): Promise<ImportResult> {
  // The pack must still belong to the open outlet: importRescuePack checks that whether or not the
  // checksum is skipped.
  return importRescuePack(parseRescuePackJson(text), { storeId: await requireStoreId(), skipChecksum: true });
}
