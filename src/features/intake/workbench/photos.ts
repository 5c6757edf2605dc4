/*
 * Brings pictures into the draft, from the gallery, a file picker or the camera, and passes on the
 * wishes to have them read or linked. Gallery pictures are staged on rows directly, while picked
 * or taken ones go through the capture service, which saves them on the device first. Three flags
 * in the store (uploading, queueing, busy) keep picking and processing from overlapping each other
 * or an import. Failures end as text in the store's error instead of being thrown to the caller.
 */
import { newId } from '@/lib/ids';
import { capturePhotos, stageCapturePhotos } from '@/lib/intake/capture-photos';
import { mergeExtraction, stageRowImages } from '@/lib/intake/editing';
import { type BulkProductRow, type CapturePhoto, intakePhotoCount, type RowImage, rowImages } from '@/lib/intake/row';
import { countOf } from '@/lib/text/count';
import { messageOr } from '@/lib/values/error-message';
import { changeImageJob, enqueueImageGroups } from '@/services/catalog/intake/api';
import type { IntakeCapture } from '@/services/catalog/intake/capture';
import { newIntakeRow } from '@/services/catalog/intake/draft-document';
import { linkIntakePhotos } from '@/services/catalog/intake/publish';
import type { MediaAsset } from '@/services/catalog/media-library';
import { pickImageFromCamera, pickMultipleProductImages } from '@/services/documents/image-picking';
import type { Adding } from './adding';
import type { WorkbenchCore } from './core';

// Products from pictures, and pictures for products.

export interface Photos {
  /** A new product for each picture of the gallery. */
  readAssets(assets: readonly MediaAsset[]): void;
  /** Gallery pictures for one row. */
  stageAssets(assets: readonly MediaAsset[], rowId: string): Promise<void>;
  /** For the row, or each as a new product. */
  uploadPhotos(fromCamera: boolean, row?: BulkProductRow): Promise<void>;
  /**
   * Does nothing while other photo work or an import is under way, or without the right to read
   * media.
   */
  processPhotos(rowIds?: readonly string[]): Promise<void>;
  /** Asks the server to read a row's photos; or pauses that, resumes it, or has it tried again. */
  retryIntakeImage(row: BulkProductRow): Promise<void>;
  /** Links an imported row's photos to its product. */
  linkPhotos(row: BulkProductRow): Promise<void>;
}

export const UNSAVED_PHOTO = 'The last photo isn’t saved yet. Save it again, or discard it.';
/**
 * For one product, counting the photos it already has.
 */
const MOST_PHOTOS = 3;
/**
 * For one pick without a row.
 */
const MOST_PICTURES = 50;
const CAMERA = { quality: 0.95, allowsEditing: false };
/** As long as the second half of a double click may take: a browser would open another picker after the first. */
const PICKER_OPENS_MS = 1000;

/**
 * An empty thumbnail address falls back to the full image as well, since || skips empty text. A
 * missing link_count counts as 0, so the picture isn't marked as reused.
 */
const imageOf = ({ id, thumbnail_url, image_url, name, link_count = 0 }: MediaAsset): RowImage => ({
  id,
  thumbnailUrl: thumbnail_url || image_url,
  name,
  // The gallery asks before it hands out a picture that is in use.
  ...(link_count > 0 && { reuse: true }),
});

/**
 * A gallery picture in the shape of a captured photo that has already been uploaded, so it can
 * stand in one list with photos from this device.
 */
const onServer = (asset: RowImage): CapturePhoto => ({
  id: asset.id,
  local: false,
  secured: true,
  preview: false,
  status: 'uploaded',
  asset,
});

/**
 * A row with a capture keeps its photos in that capture, so the pictures join there and its sealed
 * mark is passed on as it was. Other rows hold plain images. Either way the new ones come last.
 */
function withAssets(row: BulkProductRow, images: readonly RowImage[]): BulkProductRow {
  return row.capture
    ? stageCapturePhotos(row, [...capturePhotos(row), ...images.map(onServer)], newId(), row.capture.sealed)
    : stageRowImages(row, [...rowImages(row), ...images], newId());
}

export function makePhotos(core: WorkbenchCore, capture: IntakeCapture, adding: Adding): Photos {
  const { draft, store, merchantId } = core;
  const fail = (error: unknown, otherwise: string) => store.setState({ error: messageOr(error, otherwise) });
  const isBusy = () => {
    const { uploading, queueing, busy } = store.getState();
    return uploading || queueing || busy;
  };
  const changeRow = (id: string, change: (row: BulkProductRow) => BulkProductRow) =>
    draft.setRows((rows) => rows.map((row) => (row.id === id ? change(row) : row)));

  // Gives a list in both cases. The camera yields one photo at most, and none when it was closed
  // without one.
  async function takePhotos(fromCamera: boolean, room: number): Promise<string[]> {
    if (!fromCamera) return pickMultipleProductImages(room);
    const taken = await pickImageFromCamera(CAMERA);
    return taken ? [taken] : [];
  }

  // When a picker was last opened. It is shared by all rows, so a second click elsewhere waits
  // too.
  let pickedAt = 0;

  async function uploadPhotos(fromCamera: boolean, row?: BulkProductRow): Promise<void> {
    // Math.abs matters when the device clock is set back: an hour back gives a distance of
    // 3,600,000 ms and passes, where the plain negative difference would block the picker until
    // the clock caught up.
    if (isBusy() || Math.abs(Date.now() - pickedAt) < PICKER_OPENS_MS) return;
    if (capture.hasPendingSave()) return store.setState({ error: UNSAVED_PHOTO });
    store.setState({ error: '' });
    try {
      // A row with 2 photos has room for 1; with 3 the room is 0 and the message below is shown
      // before a picker opens.
      const room = row ? MOST_PHOTOS - intakePhotoCount(row) : MOST_PICTURES;
      if (room < 1) throw new Error('Each product supports up to three photos. Remove a photo to replace it.');
      pickedAt = Date.now();
      // Not busy until then: some browsers never tell that the picker was closed without a photo.
      const photos = await takePhotos(fromCamera, room);
      if (!photos.length) return;
      store.setState({ uploading: true });
      if (!row) core.beginList();
      // One after the other. If one fails, the loop ends there: the photos saved before it stay
      // saved, and the notice isn't shown.
      for (const [index, uri] of photos.entries()) {
        store.setState({ progress: `Saving photo ${index + 1} of ${photos.length} on this device` });
        await capture.savePhoto(uri, row?.id);
      }
      store.setState({
        notice: `${countOf(photos.length, 'photo')} saved on this device. Uploads resume automatically; AI waits for Process photos.`,
      });
    } catch (error) {
      fail(error, 'Could not save photos.');
    } finally {
      // Also runs when nothing was picked, where it changes nothing that matters.
      store.setState({ uploading: false, progress: '' });
    }
  }

  return {
    uploadPhotos,

    readAssets(assets) {
      const rows = assets.map((asset) =>
        stageRowImages(newIntakeRow('photo', draft.currency), [imageOf(asset)], newId()),
      );
      // The gallery closes only if the rows were taken; otherwise it stays open with its selection
      // to try again.
      if (adding.addRows(rows, { dropBlanks: true }))
        store.setState({
          isGalleryOpen: false,
          notice: `${countOf(assets.length, 'product photo')} added. Add related views if needed, then click Process photos.`,
        });
    },

    async stageAssets(assets, rowId) {
      try {
        // The row is looked up when the change is made, so photos it got in the meantime are kept.
        await draft.commit((rows) =>
          rows.map((row) => (row.id === rowId ? withAssets(row, assets.map(imageOf)) : row)),
        );
      } catch (error) {
        fail(error, 'Could not save photos.');
      }
    },

    async processPhotos(rowIds) {
      if (isBusy() || !store.getState().rights.canReadMedia) return;
      store.setState({ queueing: true, error: '' });
      try {
        await capture.requestProcessing(rowIds);
      } catch (error) {
        fail(error, 'Could not save the processing request.');
      } finally {
        store.setState({ queueing: false });
      }
    },

    async retryIntakeImage(row) {
      const { storeId } = store.getState();
      const { extraction } = row;
      try {
        // With neither a reading job nor a picture on the server there is nothing to read again,
        // so the picker opens for this row.
        if (!extraction?.jobId && !row.mediaAssetId) return await uploadPhotos(false, row);
        // A paused job resumes and a failed one is retried; a job in another state is paused.
        // Without a job the action isn't used, and the row's images are queued as one group.
        const action = extraction?.state === 'paused' ? 'resume' : extraction?.state === 'failed' ? 'retry' : 'pause';
        const job = extraction?.jobId
          ? await changeImageJob(merchantId, extraction.jobId, action, storeId)
          : (await enqueueImageGroups(merchantId, [rowImages(row).map(({ id }) => id)], storeId)).jobs[0];
        // The first entry of an empty answer is undefined, which is told as an error instead of
        // being merged.
        if (!job) throw new Error('Image service did not return every product. Retry processing.');
        const { nameStyle } = draft.latest();
        // Applied to the row as it is after the wait, not as it was passed in. If its extraction
        // is gone by then, the row stays as it is.
        changeRow(row.id, (now) =>
          now.extraction
            ? mergeExtraction({ ...now, extraction: { ...now.extraction, jobId: job.id } }, job, nameStyle)
            : now,
        );
      } catch (error) {
        fail(error, 'Could not update image reading.');
      }
    },

    async linkPhotos(row) {
      if (!row.publishedProductId) return;
      try {
        // Asked for by hand, so a picture that another product shows is meant.
        await linkIntakePhotos(row.publishedProductId, row, true);
        // Drops the old warning and marks the photos as attached, in one change to the row.
        changeRow(row.id, ({ publishWarning: _, ...now }) => ({ ...now, mediaAttached: true }));
      } catch (error) {
        fail(error, 'Could not link the photo.');
      }
    },
  };
}
