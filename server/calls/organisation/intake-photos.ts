/*
 * Records photos of new products as media assets, then has their labels read by a queue that lives
 * in the `intake_photo_jobs` rows. One call stores a photo, the next groups photos into jobs, and
 * clients ask for results by job id, or pause, resume and retry a job. These job calls start
 * `readNext`, which takes one waiting job, lets `read` write the outcome to its row, and goes on
 * to the next. Only `isReading` is kept in memory, so the jobs themselves outlast a restart.
 */
import { randomUUID } from 'node:crypto';
import { slugifyMediaName } from '../../../src/lib/catalog/media-names';
import { atNamedOutlet } from '../../auth/access';
import type { Row } from '../../data/rows';
import { badRequest, notFound } from '../../http/errors';
import { oneOf, requiredName, textList } from '../../http/input';
import type { Call, Router } from '../../http/router';
import { readLabel } from '../../photo-reading';
import type { Services } from '../../services';
import { addressOf } from '../catalog/pictures';

const MOST_PHOTOS = 3;
const MOST_PRODUCTS = 50;
/**
 * A job in one of these states still stands for its photos, so asking again returns it. After
 * `completed` or `failed`, the same photos get a new job.
 */
const OPEN = ['queued', 'processing', 'paused'];

/** Photos taken for new products, and what can be read on them. */
export function intakePhotoCalls(routes: Router, services: Services): void {
  const { store, media } = services;

  // The outlet comes from the call and the organisation from the path, so the two have to agree.
  // The checks below can then compare with `outlet.merchant_id` alone.
  function atIntake(call: Call, right: string) {
    const at = atNamedOutlet(services, call, right);
    if (at.outlet.merchant_id !== call.params.merchantId) throw notFound('There is no such outlet.');
    return at;
  }

  // The photo's own id is the request's: sent again it is the same picture.
  routes.post('/merchants/:merchantId/product-intake/photo-assets', (call) => {
    const { outlet, user } = atIntake(call, 'product_media:create');
    const requestId = requiredName(call.body, 'request_id');
    const fileId = requiredName(call.body, 'imagekit_file_id');
    const upload = store.get('uploads', fileId);
    // An upload that doesn't exist and one of another organisation get the same answer.
    if (upload?.merchant_id !== outlet.merchant_id) throw notFound('There is no such upload.');
    // The file id marks a repeat: an asset that has it is answered as it stands, and nothing is
    // written. `request_id` only supplies the name, so `3f2a91c0-77aa` gives `Photo 3f2a91c0`.
    const known = store.having('merchant_media_assets', 'imagekit_file_id', fileId)[0];
    const path = String(upload.path);
    const name = `Photo ${requestId.slice(0, 8)}`;
    const asset =
      known ??
      store.change({ userId: user.id }, (write) =>
        write.put('merchant_media_assets', {
          id: randomUUID(),
          merchant_id: outlet.merchant_id,
          name,
          slug: slugifyMediaName(name),
          image_url: addressOf(call, path),
          image_path: path,
          thumbnail_url: null,
          imagekit_file_id: fileId,
        }),
      );
    return { id: asset.id, thumbnail_url: asset.thumbnail_url, image_url: asset.image_url, name: asset.name };
  });

  // Leaves out `merchant_id` and `photos`, and turns what isn't set yet into null, so a client
  // finds the same keys in every state.
  const jobOf = ({ id, media_asset_id, status, error, next_attempt_at, result }: Row) => ({
    id,
    media_asset_id,
    status,
    error: error ?? null,
    next_attempt_at: next_attempt_at ?? null,
    result: result ?? null,
  });

  const ownJob = (merchantId: string, id: string) => {
    const job = store.get('intake_photo_jobs', id);
    return job?.merchant_id === merchantId ? job : undefined;
  };

  routes.post('/merchants/:merchantId/product-intake/extractions', (call) => {
    const { outlet, user } = atIntake(call, 'product_media:read');
    // Both forms end as one list of photo ids per product. `image_groups` of `[[a, b], [c]]` makes
    // two jobs, while `media_asset_ids` of `[a, b]` becomes `[[a], [b]]`, one job for each photo.
    const groups = Array.isArray(call.body.image_groups)
      ? call.body.image_groups.map((group) => textList({ group }, 'group'))
      : textList(call.body, 'media_asset_ids').map((id) => [id]);
    // A group without photos is refused, but an empty list of groups passes and is answered with
    // no jobs.
    const isSound = groups.every((group) => group.length > 0 && group.length <= MOST_PHOTOS);
    if (!isSound || groups.length > MOST_PRODUCTS)
      throw badRequest(`Send up to ${MOST_PRODUCTS} products with up to ${MOST_PHOTOS} photos each.`);
    const own = (id: string) => store.get('merchant_media_assets', id)?.merchant_id === outlet.merchant_id;
    if (!groups.flat().every(own)) throw notFound('There is no such picture.');
    const waiting = store.having('intake_photo_jobs', 'merchant_id', outlet.merchant_id);
    const jobs = store.change({ userId: user.id }, (write) =>
      groups.map((group) => {
        // The joined ids are both the key for finding the same job and what `read` splits again.
        // Their order counts: `a,b` and `b,a` are two jobs.
        const photos = group.join(',');
        const same = waiting.find((job) => job.photos === photos && OPEN.includes(String(job.status)));
        return (
          same ??
          write.put('intake_photo_jobs', {
            id: randomUUID(),
            merchant_id: outlet.merchant_id,
            media_asset_id: group[0] ?? '',
            photos,
            status: 'queued',
          })
        );
      }),
    );
    // Runs after the change, so that the new jobs can be found. The reading isn't awaited: its
    // result comes through the call below.
    readNext();
    return { jobs: jobs.map(jobOf) };
  });

  routes.get('/merchants/:merchantId/product-intake/extractions', (call) => {
    const { outlet } = atIntake(call, 'product_media:read');
    const ids = (call.query.get('ids') ?? '').split(',').slice(0, 100);
    // Registering the calls starts no reading, so asking for results is also what picks up jobs
    // left from before a restart.
    readNext();
    const jobs = ids.map((id) => ownJob(outlet.merchant_id, id)).filter((job) => job !== undefined);
    return { jobs: jobs.map(jobOf) };
  });

  routes.patch('/merchants/:merchantId/product-intake/extractions/:jobId', (call) => {
    const { outlet } = atIntake(call, 'product_media:read');
    const job = ownJob(outlet.merchant_id, String(call.params.jobId));
    if (!job) throw notFound('There is no such reading.');
    const action = oneOf(call.body, 'action', ['pause', 'resume', 'retry']);
    // An action works from one status only, and otherwise the job is answered unchanged. A second
    // `pause` finds `paused` and writes nothing, and a job in `processing` can't be paused.
    const from = { pause: 'queued', resume: 'paused', retry: 'failed' }[action];
    if (job.status !== from) return jobOf(job);
    const status = action === 'pause' ? 'paused' : 'queued';
    const changed = store.change({}, (write) => write.put('intake_photo_jobs', { id: job.id, status, error: null }));
    readNext();
    return jobOf(changed);
  });

  let isReading = false;

  /** One product at a time. What a restart broke off is read again. */
  function readNext(): void {
    if (isReading) return;
    // While `isReading` is false this queue has no job in hand, so a row in `processing` is one
    // that was never finished.
    const waiting = store.all('intake_photo_jobs').find(({ status }) => status === 'queued' || status === 'processing');
    if (!waiting) return;
    isReading = true;
    // Only the first handler goes on to the next job. After a failed write the same row would
    // still be waiting and be picked again at once, without end.
    read(waiting).then(
      () => {
        isReading = false;
        readNext();
      },
      // Its result can't be written, as after a stop. The next question about it tries again.
      () => {
        isReading = false;
      },
    );
  }

  // A label that can't be read ends as `failed` in the row and the promise still resolves, so one
  // bad photo doesn't hold up the queue.
  async function read(job: Row): Promise<void> {
    const report = (changes: Row) =>
      store.change({}, (write) => void write.put('intake_photo_jobs', { id: job.id, ...changes }));
    report({ status: 'processing' });
    const pictures = String(job.photos)
      .split(',')
      .map((id) => media.contentOf(String(store.get('merchant_media_assets', id)?.image_path)));
    const present = pictures.filter((picture) => picture !== undefined);
    // One missing picture fails the whole product: with three ids and two pictures found, 2 < 3,
    // and the label isn't read from the rest.
    if (present.length < pictures.length)
      return report({ status: 'failed', error: 'A picture is missing. Add it again.' });
    try {
      // The round trip through JSON leaves plain data for the row and drops undefined fields. The
      // `await` has to stay inside the `try`, or a failed reading would skip the `catch`.
      report({ status: 'completed', error: null, result: JSON.parse(JSON.stringify(await readLabel(present))) });
    } catch (error) {
      console.warn('A label could not be read:', error instanceof Error ? error.message : error);
      report({ status: 'failed', error: 'This picture could not be read. Take it again.' });
    }
  }
}
