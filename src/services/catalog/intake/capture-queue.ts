/*
 * Each call of runCaptureStep does at most one piece of work and tells whether there was any, so a
 * caller repeats it until it returns false. Asking for finished rows to be read comes first; then
 * the rows are gone through for a device copy to remove or a photo to upload and register.
 * Progress is kept in the draft through commit, whose updates work on the rows as they are by
 * then. Failed work carries a retryAt and is passed over until that time.
 */
import { updateCapturePhoto } from '@/lib/intake/capture-photos';
import { type ExtractionJob, mergeExtraction } from '@/lib/intake/editing';
import type { NameStyle } from '@/lib/intake/name-styles';
import type { BulkProductRow, CapturePhoto, RowCapture, RowImage } from '@/lib/intake/row';
import { messageOr } from '@/lib/values/error-message';
import { isRecord } from '@/lib/values/guards';
import { omit } from '@/lib/values/omit';
import type { StoredPhoto } from '@/platform/files/capture-storage';

// Moves photos from the device to the server, one step at a time, and asks for them to be read. Each step is on the
// draft before the next begins, so it goes on wherever the application or the network left off.

type RowsUpdate = (rows: BulkProductRow[]) => BulkProductRow[];

/**
 * What the queue needs from outside. rows is read anew for each step and commit takes a function,
 * because rows can change while a request is out.
 */
export interface CaptureContext {
  rows: () => readonly BulkProductRow[];
  /** Settles once the draft is stored. */
  commit: (update: RowsUpdate) => Promise<void>;
  /** Online, in front, and the queue still runs. */
  active: () => boolean;
  canUpload: boolean;
  canRead: boolean;
  nameStyle: () => NameStyle;
  photoUri: (photoId: string) => Promise<StoredPhoto>;
  removePhoto: (photoId: string) => Promise<void>;
  upload: (uri: string, photoId: string) => Promise<NonNullable<CapturePhoto['uploaded']>>;
  register: (photo: CapturePhoto) => Promise<RowImage>;
  enqueue: (groups: string[][]) => Promise<ExtractionJob[]>;
}

const MOST_IN_REQUEST = 50;
const FIRST_WAIT_MS = 5000;
const LONGEST_WAIT_MS = 900_000;
/**
 * After these the same request isn't repeated by itself. Other errors count as temporary, also
 * those without a status, such as a lost connection.
 */
const PERMANENT = [400, 401, 403, 404, 409, 413, 422];

const statusOf = (error: unknown): unknown => (isRecord(error) ? (error.statusCode ?? error.status) : undefined);

/** Whether trying again can help, and when. */
export function captureRetry(error: unknown, attempts = 0): { permanent: boolean; at: number } {
  const asked = isRecord(error) && typeof error.retryAfterMs === 'number' ? error.retryAfterMs : 0;
  // The wait doubles with the attempts: 5 s at 0, 10 s at 1, 640 s at 7. At 8 it would be 1280 s
  // and is cut to 900 s. A longer wait asked for by the server wins, even above that limit.
  const wait = Math.min(LONGEST_WAIT_MS, FIRST_WAIT_MS * 2 ** Math.min(attempts, 8));
  return { permanent: PERMANENT.some((status) => status === statusOf(error)), at: Date.now() + Math.max(asked, wait) };
}

const isDue = ({ retryAt }: { retryAt?: number }) => !retryAt || retryAt <= Date.now();

/**
 * The check for length matters, since every is true for an empty list. A row leaves this state
 * once its extraction is no longer 'staged'.
 */
const isReady = (row: BulkProductRow): boolean => {
  const { capture, extraction, publishedProductId } = row;
  return Boolean(
    !publishedProductId &&
      capture?.processRequested &&
      capture.sealed &&
      capture.photos.length &&
      capture.photos.every(({ asset }) => asset) &&
      extraction?.state === 'staged' &&
      isDue(capture),
  );
};

function nextBatch(rows: readonly BulkProductRow[]): BulkProductRow[] {
  const ready = rows.filter(isReady);
  const [first] = ready;
  // A row marked for asking alone goes by itself when it is first; otherwise such rows stand back.
  // Ready rows A, B (alone) and C give the batch A and C, and B follows once those are no longer
  // ready.
  if (first?.capture?.individualQueue) return [first];
  return ready.filter(({ capture }) => !capture?.individualQueue).slice(0, MOST_IN_REQUEST);
}

const assetIds = ({ capture }: BulkProductRow) => capture?.photos.flatMap(({ asset }) => asset?.id ?? []) ?? [];

/** Changes the rows of the batch whose photos are still the ones that were sent. */
const onSameRequest =
  (
    batch: readonly BulkProductRow[],
    change: (row: BulkProductRow, capture: RowCapture) => BulkProductRow,
  ): RowsUpdate =>
  (rows) => {
    const requests = new Map(batch.map(({ id, extraction }) => [id, extraction?.requestId]));
    return rows.map((row) =>
      row.capture && requests.has(row.id) && requests.get(row.id) === row.extraction?.requestId
        ? change(row, row.capture)
        : row,
    );
  };

async function requestReading(context: CaptureContext, batch: readonly BulkProductRow[]): Promise<void> {
  try {
    const jobs = await context.enqueue(batch.map(assetIds));
    const byPhoto = new Map(jobs.map((job) => [job.media_asset_id, job]));
    await context.commit(
      onSameRequest(batch, (row, capture) => {
        // Withdrawn while the request was out, the row stays as it is and the job isn't attached
        // to it.
        if (!capture.processRequested || !row.extraction) return row;
        // A job is found by the first picture of its group: for pictures p1 and p2 it is the one
        // whose media_asset_id is p1.
        const job = byPhoto.get(assetIds(row)[0] ?? '');
        if (!job) throw new Error('Image service did not return every product. Retry processing.');
        const queued = {
          ...row,
          capture: omit(capture, 'queueError', 'retryAt'),
          extraction: { ...row.extraction, jobId: job.id },
        };
        return mergeExtraction(queued, job, context.nameStyle());
      }),
    );
  } catch (error) {
    // No count of attempts is passed, so the wait for a reading stays at 5 seconds unless the
    // server asks for more.
    const { permanent, at } = captureRetry(error);
    // One product that the server refuses must not hold up the others.
    const isSplit = permanent && batch.length > 1 && ![401, 403].some((status) => status === statusOf(error));
    const queueError = messageOr(error, 'Could not request processing. Retry when connected.');
    // A refused batch of several is kept on request and marked for asking one by one, without a
    // wait. A lone refused row, or a 401 or 403 for any batch, ends the request until it is made
    // again. Temporary failures keep it and set retryAt.
    await context.commit(
      onSameRequest(batch, (row, capture) =>
        // Withdrawn meanwhile, it isn't asked for again.
        capture.processRequested
          ? {
              ...row,
              capture: {
                ...omit(capture, 'retryAt'),
                ...(isSplit ? { individualQueue: true } : { retryAt: at }),
                processRequested: isSplit || !permanent,
                queueError,
              },
            }
          : row,
      ),
    );
  }
}

const changePhoto =
  (rowId: string, photoId: string, changes: Partial<CapturePhoto>): RowsUpdate =>
  (rows) =>
    rows.map((row) => (row.id === rowId ? updateCapturePhoto(row, photoId, changes) : row));

/**
 * Tells a device copy that can't be read from a failed request. Such an error may have no status
 * and would otherwise be retried as temporary, though the photo is what's missing.
 */
class MissingPhotoError extends Error {}

async function uploadPhoto(context: CaptureContext, rowId: string, photo: CapturePhoto): Promise<void> {
  const change = (changes: Partial<CapturePhoto>) => context.commit(changePhoto(rowId, photo.id, changes));
  await change({ status: 'uploading', error: undefined });
  try {
    let { uploaded } = photo;
    if (!uploaded) {
      const copy = await context.photoUri(photo.id).catch((error) => {
        throw new MissingPhotoError(messageOr(error, 'The saved photo could not be read.'));
      });
      try {
        uploaded = await context.upload(copy.uri, photo.id);
      } finally {
        // Released after a failed upload too, so that repeated attempts don't pile up copies.
        copy.release();
      }
      // Kept before the registration: trying that again doesn't upload the picture again.
      await change({ uploaded });
    }
    // Work may have to stop between upload and registration. The photo goes back to pending
    // without a counted attempt, and the next step starts from the registration.
    if (!context.active()) return await change({ status: 'pending' });
    const asset = await context.register({ ...photo, uploaded });
    await change({ asset, secured: true, status: 'uploaded', error: undefined, retryAt: undefined });
  } catch (error) {
    // Counts the failures before this one, so the first failure waits 5 seconds and is stored as
    // attempt 1, and the second waits 10.
    const attempts = photo.attempts ?? 0;
    const { permanent, at } = captureRetry(error, attempts);
    await change({
      status: permanent || error instanceof MissingPhotoError ? 'failed' : 'pending',
      attempts: attempts + 1,
      retryAt: at,
      error: messageOr(error, 'Upload interrupted. The saved photo will retry.'),
    });
  }
}

/** True when there was something to do. */
export async function runCaptureStep(context: CaptureContext): Promise<boolean> {
  if (!context.active()) return false;
  const rows = context.rows();
  // Reading goes before further uploads, so a product is asked for as soon as its last photo is
  // registered and not after those of all other rows.
  const batch = context.canRead ? nextBatch(rows) : [];
  if (batch.length) {
    await requestReading(context, batch);
    return true;
  }
  for (const row of rows) {
    const photos = row.capture?.photos ?? [];
    if (row.publishedProductId) {
      // A copy is spare only when the published product has its picture attached and the photo has
      // an asset on the server.
      const spare = row.mediaAttached && photos.find(({ local, asset }) => local && asset);
      if (!spare) continue;
      // Removed first, marked afterwards. If the work stops in between, the photo still counts as
      // local and the next step removes it again, so removePhoto has to bear a second call for the
      // same photo.
      await context.removePhoto(spare.id);
      await context.commit(changePhoto(row.id, spare.id, { local: false }));
      return true;
    }
    const waiting = photos.find((photo) => photo.local && !photo.asset && photo.status === 'pending' && isDue(photo));
    // A row whose photos all wait for their retry time doesn't hold up the rows after it.
    if (!waiting || !context.canUpload) continue;
    await uploadPhoto(context, row.id, waiting);
    return true;
  }
  // Also false when work is left that isn't due yet, so the caller has to come back later by
  // itself.
  return false;
}
