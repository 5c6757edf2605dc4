/*
 * Takes photos for draft rows from the camera to the job queue, in two halves that meet in the
 * draft. `savePhoto` stages a photo on a row as `saving`, flushes the draft, stores the file and
 * marks the photo `pending`. The loop that `run` starts passes the rows to `runCaptureStep`, which
 * can upload, register and enqueue through the functions in `context`. `run` has to come first,
 * since `savePhoto` refuses without the access it sets. One `pending` slot holds the photo being
 * saved and keeps it after a failure, so finishing a product and processing wait until it is saved
 * or discarded.
 */
import { newId } from '@/lib/ids';
import { capturePhotos, stageCapturePhotos, updateCapturePhoto } from '@/lib/intake/capture-photos';
import { INTAKE_DRAFT_LIMIT } from '@/lib/intake/landing';
import { type BulkProductRow, type CapturePhoto, intakePhotoCount, isBulkRowBlank } from '@/lib/intake/row';
import { getCachedNetworkStatus, subscribeToNetworkStatus } from '@/lib/network';
import { messageOr } from '@/lib/values/error-message';
import { omit } from '@/lib/values/omit';
import { currentAppState, subscribeToAppState } from '@/platform/app/app-state';
import { intakeCaptureStorage } from '@/platform/files/capture-storage';
import { optimiseImageAsset, uploadProductImage } from '@/services/documents/photos';
import { enqueueImageGroups, registerCapturedPhoto } from './api';
import { runCaptureStep } from './capture-queue';
import { newIntakeRow } from './draft-document';
import type { KeptDraft } from './kept-draft';

// Photos for the rows of an open draft: each is on the device before anything else happens to it.

export interface CaptureAccess {
  merchantId: string;
  storeId: string | null;
  canUploadMedia: boolean;
  canReadMedia: boolean;
}

interface CaptureStatus {
  online: boolean;
  queueError: string;
  /** A photo was taken that isn't saved yet. */
  isSaving: boolean;
}

export interface IntakeCapture {
  status(): CaptureStatus;
  subscribe(listener: () => void): () => void;
  /** Moves photos on until the returned function is called. */
  run(access: CaptureAccess): () => void;
  /** Gives the row that got the photo. With `warehouse` photos go to one product until `finishProduct`. */
  savePhoto(uri: string | null, rowId?: string, warehouse?: boolean): Promise<string>;
  finishProduct(): Promise<void>;
  /**
   * Without ids it asks for each row that qualifies; an empty list asks for none.
   */
  requestProcessing(rowIds?: readonly string[]): Promise<void>;
  cancelProcessing(rowId: string): Promise<void>;
  removePhoto(rowId: string, photoId: string): Promise<void>;
  removeRow(rowId: string): Promise<void>;
  removeRows(rowIds: readonly string[]): Promise<void>;
  retryUploads(rowId: string): Promise<void>;
  discardPending(): Promise<void>;
  hasPendingSave(): boolean;
}

/**
 * All that a retry needs: after a failure the same uri goes to the same row, in the same mode.
 */
interface PendingSave {
  uri: string;
  rowId: string;
  photo: CapturePhoto;
  warehouse: boolean;
}

/**
 * The error text in `stagePhoto` spells this number out, so the two have to change together.
 */
const MOST_PHOTOS = 3;
const BUSY_PAUSE_MS = 250;
const IDLE_PAUSE_MS = 3000;
const PREVIEW = { maxDimension: 320, targetSizeKB: 120, initialQuality: 0.75, source: 'intake-preview' };
/**
 * The target of 4000 KB stays 96 KB under `UPLOAD_CAP_KB`, the limit handed to the upload.
 */
const UPLOADED = { maxDimension: 1800, targetSizeKB: 4000, initialQuality: 0.9, source: 'intake' };
const UPLOAD_CAP_KB = 4096;
const STILL_SAVING = 'Wait for this photo to finish saving.';

const nothing = () => {};

/** A photo's own part of a capture, which the row of a gallery picture lacks. */
const isSealed = (row: BulkProductRow) => row.capture?.sealed ?? true;

export function createIntakeCapture(draft: KeptDraft): IntakeCapture {
  const listeners = new Set<() => void>();
  let status: CaptureStatus = { online: true, queueError: '', isSaving: false };
  let access: CaptureAccess | null = null;
  let pending: PendingSave | null = null;
  // True only while `savePhoto` runs. The `isSaving` of the status follows `pending` instead, so
  // it stays true after a failure.
  let isSaving = false;
  // Does nothing until `run` replaces it, so processing can be requested while no loop is running;
  // the request waits in the draft.
  let wake = nothing;

  // Replaces the status object only when one of its three values differs, so listeners aren't
  // called for a repeat and `status()` returns the same object in between.
  const say = (news: Partial<CaptureStatus>) => {
    const next = { ...status, ...news };
    if (next.online === status.online && next.queueError === status.queueError && next.isSaving === status.isSaving)
      return;
    status = next;
    for (const listener of listeners) listener();
  };
  const setPending = (next: PendingSave | null) => {
    pending = next;
    say({ isSaving: next !== null });
  };
  const changeRow = (rowId: string, change: (row: BulkProductRow) => BulkProductRow) =>
    draft.commit((rows) => rows.map((row) => (row.id === rowId ? change(row) : row)));
  const rowOf = (rowId: string | null | undefined) => draft.latest().rows.find(({ id }) => id === rowId);
  const setCaptureRow = (captureRowId: string | null) => draft.update(() => ({ captureRowId }));

  // Photos that aren't `local` are passed over. One failed removal rejects the whole call, which
  // is why callers catch it.
  const dropFiles = async (photos: readonly CapturePhoto[]) => {
    const storage = await intakeCaptureStorage();
    await Promise.all(photos.filter(({ local }) => local).map(({ id }) => storage.removePhoto(draft.scope, id)));
  };

  /** The row for a new photo, which may be one that the draft doesn't have yet. */
  function targetRow(rowId: string | undefined, warehouse: boolean): BulkProductRow {
    const { rows, captureRowId } = draft.latest();
    // A named row wins; without one, only warehouse mode looks for the row being filled. An
    // ordinary photo with no row named therefore starts a new product.
    const found = rowOf(rowId ?? (warehouse ? captureRowId : null));
    const { sealed, processRequested } = found?.capture ?? {};
    // One that was named gets the photo as long as it can change.
    const isFinished = found?.publishedProductId || (!rowId && ((warehouse && sealed) || processRequested));
    if (found && !isFinished) return found;
    // Only products not yet published count, and only when a new row is needed: a full draft still
    // takes photos for rows it has.
    if (rows.filter(({ publishedProductId }) => !publishedProductId).length >= INTAKE_DRAFT_LIMIT)
      throw new Error(`This draft already has ${INTAKE_DRAFT_LIMIT} products to import. Import or clear some first.`);
    return newIntakeRow('capture', draft.currency);
  }

  // Throws before `setRows` when there is no uri, no room for a product or no room for a photo, so
  // a refusal leaves the draft as it was.
  function stagePhoto(uri: string | null, rowId: string | undefined, warehouse: boolean): PendingSave {
    if (!uri) throw new Error('Take a photo first.');
    const target = targetRow(rowId, warehouse);
    if (intakePhotoCount(target) >= MOST_PHOTOS)
      throw new Error('Three photos saved. Tap Next product, or remove a photo first.');
    const photo: CapturePhoto = { id: newId(), local: true, secured: false, preview: false, status: 'saving' };
    // The last argument seals the row at once outside warehouse mode; in warehouse mode it stays
    // open for the next photo.
    const staged = stageCapturePhotos(target, [...capturePhotos(target), photo], newId(), !warehouse);
    draft.setRows((rows) => {
      // A known row is replaced in its place. Otherwise a lone blank row gives way, so [blank]
      // becomes [staged], while [Milo] becomes [Milo, staged].
      if (rows.some(({ id }) => id === staged.id)) return rows.map((row) => (row.id === staged.id ? staged : row));
      const [first] = rows;
      return first && rows.length === 1 && isBulkRowBlank(first) ? [staged] : [...rows, staged];
    });
    return { uri, rowId: staged.id, photo, warehouse };
  }

  async function secure({ uri, rowId, photo, warehouse }: PendingSave): Promise<void> {
    // Set before the flush, so that the row and the note that it is being filled are written
    // together.
    if (warehouse) setCaptureRow(rowId);
    // Comes before the file is stored: if the flush rejects, no file is left behind for a row that
    // wasn't written.
    await draft.flush();
    const storage = await intakeCaptureStorage();
    await storage.putPhoto(draft.scope, photo.id, uri);
    // A preview is optional. If shrinking or storing it fails, `preview` becomes false and the
    // photo still counts as saved.
    const preview = await optimiseImageAsset(uri, PREVIEW)
      .then((small) => storage.putPhoto(draft.scope, `${photo.id}-preview`, small.uri))
      .then(
        () => true,
        () => false,
      );
    await changeRow(rowId, (row) => {
      // Read inside the change, from the newest row: a photo that already has its asset stays
      // `uploaded` and isn't put back to `pending`.
      const saved = row.capture?.photos.find(({ id }) => id === photo.id);
      const state = saved?.asset ? 'uploaded' : 'pending';
      return updateCapturePhoto(row, photo.id, { status: state, secured: true, preview, error: undefined });
    });
    // Released last, because a retry after an earlier failure reads the same blob again.
    if (uri.startsWith('blob:')) URL.revokeObjectURL(uri);
  }

  // Keeps the row's own sealed state, so removing a photo from an open warehouse product doesn't
  // close it.
  const restaged = (row: BulkProductRow, photoId: string) =>
    stageCapturePhotos(
      row,
      capturePhotos(row).filter(({ id }) => id !== photoId),
      newId(),
      isSealed(row),
    );

  async function removePhoto(rowId: string, photoId: string): Promise<void> {
    // Looked up before the commit, after which the row no longer lists it.
    const photo = rowOf(rowId)?.capture?.photos.find(({ id }) => id === photoId);
    await changeRow(rowId, (row) => restaged(row, photoId));
    // A save in progress keeps its slot and clears it itself.
    if (pending?.photo.id === photoId && !isSaving) setPending(null);
    // The file goes only after the commit, so a failed commit doesn't leave the row pointing at a
    // deleted file. The deletion isn't waited for, and its failure is ignored.
    if (photo) dropFiles([photo]).catch(nothing);
  }

  async function removeRows(rowIds: readonly string[]): Promise<void> {
    const ids = new Set(rowIds);
    const gone = draft.latest().rows.filter(({ id }) => ids.has(id));
    if (!gone.length) return;
    // Checked before anything is changed: a row whose photo is being written can't go, while one
    // whose save has failed takes its pending photo along.
    if (pending && ids.has(pending.rowId)) {
      if (isSaving) throw new Error(STILL_SAVING);
      setPending(null);
    }
    draft.rememberImported(gone);
    if (ids.has(draft.latest().captureRowId ?? '')) setCaptureRow(null);
    await draft.commit((rows) => {
      const kept = rows.filter(({ id }) => !ids.has(id));
      // A draft keeps at least one row, so removing the last leaves a blank one for manual entry.
      return kept.length ? kept : [newIntakeRow('manual', draft.currency)];
    });
    dropFiles(gone.flatMap(({ capture }) => capture?.photos ?? [])).catch(nothing);
  }

  function run(next: CaptureAccess): () => void {
    access = next;
    // Fixed for the length of this run; other rights or another store need a new call.
    const { merchantId, storeId, canUploadMedia, canReadMedia } = next;
    let isOver = false;
    let isStepping = false;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const context = {
      // A function, so that a step sees rows changed since the run began.
      rows: () => draft.latest().rows,
      commit: draft.commit,
      // Asked anew at each call, so a step can notice that the run ended, the connection dropped
      // or the app left the foreground.
      active: () => !isOver && status.online && currentAppState() === 'active',
      canUpload: canUploadMedia,
      canRead: canReadMedia,
      nameStyle: () => draft.latest().nameStyle,
      photoUri: async (id: string) => (await intakeCaptureStorage()).photoUri(draft.scope, id),
      removePhoto: async (id: string) => (await intakeCaptureStorage()).removePhoto(draft.scope, id),
      async upload(uri: string, id: string) {
        const smaller = await optimiseImageAsset(uri, UPLOADED);
        const { path, fileId } = await uploadProductImage(smaller.uri, {
          fileName: `intake-${id}.jpg`,
          maxSizeKB: UPLOAD_CAP_KB,
          storeId,
        });
        return { path, fileId };
      },
      async register(photo: CapturePhoto) {
        if (!photo.uploaded) throw new Error('Upload interrupted. The saved photo will retry.');
        const asset = await registerCapturedPhoto(merchantId, photo.id, photo.uploaded, storeId);
        // An empty thumbnail address falls back to the full image too, because of `||`.
        return { id: asset.id, thumbnailUrl: asset.thumbnail_url || asset.image_url, name: asset.name };
      },
      enqueue: async (groups: string[][]) => (await enqueueImageGroups(merchantId, groups, storeId)).jobs,
    };

    async function tick(): Promise<void> {
      // The network, the foreground and `wake` can each call during a step. Such a call is
      // dropped, as the running step schedules the next one.
      if (isStepping || isOver) return;
      // An early call replaces the waiting timer, so two chains of ticks never run side by side.
      clearTimeout(timer);
      isStepping = true;
      let didWork = false;
      try {
        // No step runs before the draft has loaded or while it has a save error, as progress is
        // kept by committing to it.
        const { loaded, saveError } = draft.view();
        didWork = loaded && !saveError && (await runCaptureStep(context));
        if (!isOver) say({ queueError: '' });
      } catch {
        // The loop survives the failure: `didWork` is still false, so it tries again after 3000
        // ms.
        const queueError = 'Could not checkpoint the photo queue. Keep the app open and check device storage.';
        if (!isOver) say({ queueError });
      }
      isStepping = false;
      // After work the next step follows in 250 ms, so a queue drains quickly; with nothing done
      // it waits 3000 ms.
      if (!isOver) timer = setTimeout(tick, didWork ? BUSY_PAUSE_MS : IDLE_PAUSE_MS);
    }

    // The status starts out as online, so the cached value has to correct it before the first
    // tick.
    say({ online: getCachedNetworkStatus().isOnline });
    const stopNetwork = subscribeToNetworkStatus(({ isOnline }) => {
      say({ online: isOnline });
      if (isOnline) void tick();
    });
    const stopForeground = subscribeToAppState((state) => {
      if (state === 'active') void tick();
    });
    wake = () => void tick();
    void tick();
    return () => {
      // A step under way isn't interrupted, but `active()` turns false for it, and it neither
      // reports nor schedules another.
      isOver = true;
      wake = nothing;
      clearTimeout(timer);
      stopNetwork();
      stopForeground();
    };
  }

  return {
    status: () => status,
    subscribe(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    run,
    hasPendingSave: () => pending !== null,

    // While an earlier photo is pending, the arguments are ignored: that photo is saved again and
    // the id returned is its row's. `hasPendingSave` tells a caller beforehand.
    async savePhoto(uri, rowId, warehouse = false) {
      if (!access?.canUploadMedia || !access.canReadMedia)
        throw new Error('Photo capture requires gallery read and upload access.');
      if (isSaving) throw new Error(STILL_SAVING);
      isSaving = true;
      try {
        // One that an earlier failure left unsaved comes first.
        const save = pending ?? stagePhoto(uri, rowId, warehouse);
        // Set before the first wait, so a failure in `secure` leaves the photo here for the next
        // attempt.
        setPending(save);
        await secure(save);
        setPending(null);
        return save.rowId;
      } catch (error) {
        const failed = { status: 'failed' as const, error: messageOr(error, 'This photo could not be saved.') };
        // If staging itself threw, nothing is pending, no row matches and the draft stays as it
        // is.
        draft.setRows((rows) =>
          rows.map((row) => (row.id === pending?.rowId ? updateCapturePhoto(row, pending.photo.id, failed) : row)),
        );
        throw error;
      } finally {
        isSaving = false;
      }
    },

    async finishProduct() {
      if (pending || isSaving) throw new Error('Save the current photo before continuing.');
      const row = rowOf(draft.latest().captureRowId);
      // A capture row that is still blank is removed instead of sealed, so an abandoned product
      // leaves no empty row.
      if (row?.capture && isBulkRowBlank(row)) await removeRows([row.id]);
      else if (row?.capture) draft.setRows((rows) => rows.map((each) => (each === row ? sealed(each) : each)));
      setCaptureRow(null);
      await draft.flush();
    },

    async requestProcessing(rowIds) {
      if (pending || isSaving) throw new Error('Save the current photo before processing.');
      const ids = rowIds && new Set(rowIds);
      // Needs at least one photo, none of them `saving` or `failed`. Photos still waiting for
      // upload qualify: a row with one `pending` and one `uploaded` can be asked for now.
      const asked = (row: BulkProductRow): boolean => {
        const photos = capturePhotos(row);
        return Boolean(
          photos.length &&
            !photos.some(({ status: state }) => state === 'saving' || state === 'failed') &&
            !row.publishedProductId &&
            row.extraction?.state === 'staged' &&
            (!ids || ids.has(row.id)),
        );
      };
      await draft.commit((rows) =>
        rows.map((row) =>
          asked(row)
            ? {
                ...row,
                capture: {
                  ...(row.capture && omit(row.capture, 'queueError', 'retryAt')),
                  photos: capturePhotos(row),
                  sealed: true,
                  processRequested: true,
                },
              }
            : row,
        ),
      );
      const { captureRowId } = draft.latest();
      // The commit may have sealed the row being filled, and the next warehouse photo then needs a
      // new one. A row that didn't qualify stays open.
      if (captureRowId && rowOf(captureRowId)?.capture?.sealed) setCaptureRow(null);
      wake();
    },

    // Works only while the extraction is still `staged`; later the row comes back unchanged. The
    // row stays sealed either way.
    cancelProcessing: (rowId) =>
      changeRow(rowId, (row) =>
        row.capture && row.extraction?.state === 'staged'
          ? { ...row, capture: { ...omit(row.capture, 'queueError', 'retryAt'), processRequested: false } }
          : row,
      ),

    removePhoto,
    removeRows,
    removeRow: (rowId) => removeRows([rowId]),

    async retryUploads(rowId) {
      await changeRow(rowId, (row) => {
        if (!row.capture) return row;
        // Only local photos that failed or wait are reset, without their delay: `failed`,
        // `uploaded` becomes `pending`, `uploaded`.
        const photos = row.capture.photos.map((photo) =>
          photo.local && (photo.status === 'failed' || photo.status === 'pending')
            ? { ...omit(photo, 'retryAt', 'error'), status: 'pending' as const }
            : photo,
        );
        return { ...row, capture: { ...omit(row.capture, 'queueError', 'retryAt'), photos } };
      });
      wake();
    },

    // Does nothing during a save. If the removal can't be committed, the photo stays pending and
    // can be discarded again.
    async discardPending() {
      if (isSaving || !pending) return;
      const { rowId, photo } = pending;
      await removePhoto(rowId, photo.id);
      setPending(null);
    },
  };
}

const sealed = (row: BulkProductRow): BulkProductRow =>
  row.capture ? { ...row, capture: { ...row.capture, sealed: true } } : row;
