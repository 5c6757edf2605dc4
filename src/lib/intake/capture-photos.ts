import { mediaFields, stageRowImages } from './editing';
import { type BulkProductRow, type CapturePhoto, type RowImage, rowImages } from './row';

// Photos taken for a draft row, from the shutter to the server.

export const capturePhotos = (row: BulkProductRow): CapturePhoto[] =>
  row.capture?.photos ??
  rowImages(row).map((asset) => ({
    id: asset.id,
    local: false,
    secured: true,
    preview: false,
    status: 'uploaded',
    asset,
  }));

const assetsOf = (photos: readonly CapturePhoto[]): RowImage[] => photos.flatMap(({ asset }) => asset ?? []);

/** Gives a row another set of photos, to be read anew. */
export function stageCapturePhotos(
  row: BulkProductRow,
  photos: CapturePhoto[],
  requestId: string,
  sealed = true,
): BulkProductRow {
  if (photos.length > 3 || new Set(photos.map(({ id }) => id)).size < photos.length)
    throw new Error('Each product supports up to three different photos.');
  const staged = stageRowImages(row, assetsOf(photos), requestId);
  const editedFields = staged.extraction?.editedFields ?? row.extraction?.editedFields ?? [];
  const { extraction: _, ...next } = { ...staged, capture: { sealed, photos, processRequested: false } };
  return photos.length ? { ...next, extraction: { requestId, state: 'staged', editedFields } } : next;
}

export function updateCapturePhoto(
  row: BulkProductRow,
  photoId: string,
  changes: Partial<CapturePhoto>,
): BulkProductRow {
  if (!row.capture) return row;
  const photos = row.capture.photos.map((photo) => (photo.id === photoId ? { ...photo, ...changes } : photo));
  return { ...row, ...mediaFields(assetsOf(photos)), capture: { ...row.capture, photos } };
}

interface PhotoShelf {
  hasPhoto(scope: string, id: string): Promise<boolean>;
}

const INTERRUPTED = 'Saving was interrupted before this photo was secured. Remove it and retake it.';

async function recovered(photo: CapturePhoto, scope: string, store: PhotoShelf): Promise<CapturePhoto> {
  if (photo.status === 'uploading') return { ...photo, status: photo.asset ? 'uploaded' : 'pending' };
  if (photo.status !== 'saving') return photo;
  if (!(await store.hasPhoto(scope, photo.id)))
    return { ...photo, status: 'failed', secured: false, preview: false, error: INTERRUPTED };
  const preview = await store.hasPhoto(scope, `${photo.id}-preview`);
  return { ...photo, status: 'pending', secured: true, preview, error: undefined };
}

/** The photos of a draft that was closed while some of them were on their way. */
export async function recoverCapturePhotos(
  rows: readonly BulkProductRow[],
  scope: string,
  store: PhotoShelf,
): Promise<BulkProductRow[]> {
  const next: BulkProductRow[] = [];
  for (const row of rows) {
    let repaired = row;
    for (const photo of row.capture?.photos ?? []) {
      const after = await recovered(photo, scope, store);
      if (after !== photo) repaired = updateCapturePhoto(repaired, photo.id, after);
    }
    next.push(repaired);
  }
  return next;
}

/** Where a row's photos stand, in a line. */
export function captureSummary({ capture, extraction }: BulkProductRow): string | null {
  if (!capture) return null;
  const { photos, processRequested } = capture;
  if (photos.some(({ status }) => status === 'saving')) return 'Saving photo…';
  if (photos.some(({ status }) => status === 'failed'))
    return photos.some(({ secured }) => !secured)
      ? 'Photo needs attention'
      : 'Saved on device · Backup needs attention';
  const backedUp = assetsOf(photos).length;
  if (backedUp < photos.length)
    return `Saved on device · ${backedUp}/${photos.length} backed up${processRequested ? ' · Process requested' : ''}`;
  const waits = processRequested && extraction?.state === 'staged' ? ' · Waiting to process' : '';
  return `Backed up · ${photos.length} photo${photos.length === 1 ? '' : 's'}${waits}`;
}
