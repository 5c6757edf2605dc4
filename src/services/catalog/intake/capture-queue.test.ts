/*
 * Runs runCaptureStep against a small draft in memory until a step finds nothing to do, then looks
 * at the rows, the uploads made and the photos still on the device. queueOf supplies server calls
 * that succeed, and a test replaces the one that should fail. The context reads the draft afresh
 * each time, so a test can change rows between two runs or in the middle of a request.
 */
import { expect, test } from 'vitest';
import { ApiError } from '@/lib/api/api-error';
import { stageCapturePhotos } from '@/lib/intake/capture-photos';
import type { ExtractionJob } from '@/lib/intake/editing';
import type { BulkProductRow, CapturePhoto } from '@/lib/intake/row';
import { type CaptureContext, runCaptureStep } from './capture-queue';
import { newIntakeRow } from './draft-document';

/**
 * Local, pending and without an asset: the state in which a step picks a photo for upload.
 */
const taken = (id: string): CapturePhoto => ({ id, local: true, secured: true, preview: false, status: 'pending' });

function queueOf(rows: BulkProductRow[], changes: Partial<CaptureContext> = {}) {
  // Two photos are on the device from the start, so a test can see that only the right one is
  // removed.
  const draft = { rows, uploads: [] as string[], kept: new Set(['a', 'b']) };
  const context: CaptureContext = {
    rows: () => draft.rows,
    commit: async (update) => {
      draft.rows = update(draft.rows);
    },
    active: () => true,
    canUpload: true,
    canRead: true,
    nameStyle: () => 'size',
    photoUri: async (id) => ({ uri: id, release: () => {} }),
    removePhoto: async (id) => void draft.kept.delete(id),
    async upload(_, id) {
      draft.uploads.push(id);
      return { path: id, fileId: id };
    },
    register: async ({ id }) => ({ id: `asset-${id}`, thumbnailUrl: null, name: null }),
    // Each job carries the first picture of its group, which is what requestReading matches jobs
    // to rows by.
    enqueue: async (groups) =>
      groups.map(([photo = '']) => ({ id: `job-${photo}`, media_asset_id: photo, status: 'queued' }) as ExtractionJob),
    ...changes,
  };
  // A photo or product that waits for its retry time counts as nothing to do, so a temporary
  // failure ends the loop instead of spinning.
  const run = async () => {
    while (await runCaptureStep(context));
  };
  return { draft, run };
}

const asked = (id: string): BulkProductRow => {
  const row = stageCapturePhotos(newIntakeRow('capture'), [taken(id)], `request-${id}`);
  return { ...row, capture: row.capture && { ...row.capture, processRequested: true } };
};

test('photos are uploaded, registered and read, and leave the device once their product has them', async () => {
  const { draft, run } = queueOf([asked('a')]);
  await run();
  expect(draft.rows[0]).toMatchObject({
    mediaAssetId: 'asset-a',
    extraction: { jobId: 'job-asset-a', state: 'queued' },
  });
  // The device copy may go only once the product is published and has its picture attached. The
  // second run then removes 'a' and leaves 'b', which belongs to no row.
  draft.rows = draft.rows.map((row) => ({ ...row, publishedProductId: 'p', mediaAttached: true }));
  await run();
  expect([[...draft.kept], draft.rows[0]?.capture?.photos[0]?.local]).toEqual([['b'], false]);
});

test('a picture that is on the host already isn’t uploaded again', async () => {
  let isRegistering = false;
  const { draft, run } = queueOf([asked('a')], {
    async register({ id }) {
      if (!isRegistering) throw new ApiError('Busy', 503, undefined, null, undefined, 1);
      return { id: `asset-${id}`, thumbnailUrl: null, name: null };
    },
  });
  await run();
  const [photo] = draft.rows[0]?.capture?.photos ?? [];
  // The upload was stored before the registration failed, so the photo is pending again but keeps
  // its uploaded path.
  expect(photo).toMatchObject({ status: 'pending', attempts: 1, error: 'Busy', uploaded: { path: 'a' } });
  isRegistering = true;
  // The photo is built anew with nothing but the upload kept. Without its retryAt it is due at
  // once, and the second run needn't wait.
  draft.rows = draft.rows.map((row) => ({
    ...row,
    capture: row.capture && { ...row.capture, photos: [{ ...taken('a'), uploaded: photo?.uploaded }] },
  }));
  await run();
  expect([draft.uploads, draft.rows[0]?.mediaAssetId]).toEqual([['a'], 'asset-a']);
});

test('one refused product doesn’t hold up the others', async () => {
  const { draft, run } = queueOf([asked('a'), asked('b')], {
    async enqueue(groups) {
      // The products are asked for separately here, because a row is read as soon as its photo is
      // registered: 'a' is refused alone and its request ends, then 'b' is uploaded and accepted.
      if (groups.some(([photo]) => photo === 'asset-a')) throw new ApiError('Unreadable', 422);
      return groups.map(([photo = '']) => ({ id: 'job', media_asset_id: photo, status: 'queued' }) as ExtractionJob);
    },
  });
  await run();
  expect(draft.rows.map(({ capture, extraction }) => [capture?.processRequested, extraction?.jobId])).toEqual([
    [false, undefined],
    [true, 'job'],
  ]);
  expect(draft.rows[0]?.capture?.queueError).toBe('Unreadable');
});

test('reading that was withdrawn during a request stays withdrawn when the request fails', async () => {
  const withdrawn = (row: BulkProductRow) => ({
    ...row,
    capture: row.capture && { ...row.capture, processRequested: false },
  });
  const { draft, run } = queueOf([asked('a')], {
    async enqueue() {
      // Changes the draft while the request is still out. A 503 is temporary and would otherwise
      // leave processRequested true for another try.
      draft.rows = draft.rows.map(withdrawn);
      throw new ApiError('Busy', 503);
    },
  });
  await run();
  expect(draft.rows[0]?.capture?.processRequested).toBe(false);
});
