/*
 * Runs the photo functions and the upload queue against a test server, with a signed-in cashier
 * whose role the tests change. Adding a photo starts its upload in the background, so the tests
 * wait on the queue's list before they compare. What they compare is the local image rows, the
 * product's copied address and the server's own images, which must agree after a sync.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { photoFiles } from '@/platform/files/photo-files';
import { keyValueStore } from '@/platform/storage/key-value';
import { sync } from '@/services/receivables/testing';
import '@/services/session';
import { withSignedInCashier } from '@/services/session/testing';
import { insertRow, readRow } from '@/services/sync/background-sync/pull/testing';
import { queueRow } from '@/services/sync/outbox/testing';
import { imagesOf } from '../../../../server/books/catalog/images';
import { TINY } from '../../../../server/testing';
import { goOffline, goOnline } from '../../../../test/offline';
import {
  addProductImage,
  deleteAllProductImages,
  deleteProductImage,
  getProductImages,
  reorderProductImages,
} from './images';
import { UPLOAD_QUEUE_KEY } from './saved-uploads';
import { ImageUploadQueueService, imageUploadQueue } from './upload-queue';

const { storeId } = TINY;
const productId = TINY.products[0].id;
const server = withSignedInCashier();
const workAs = (role: string) =>
  server().store.change({}, (write) => write.put('store_members', { id: TINY.cashier.memberId, role }));
// Uploading needs more than the cashier's role, as the test of a refusal shows. The local product
// row is there for `shown` to read.
beforeEach(async () => {
  workAs('manager');
  await insertRow('products', { id: productId, store_id: storeId, name: 'Cocoa' });
});
// The queue is one object for all tests here, so uploads left in it or in storage would run on
// into the next test.
afterEach(async () => {
  imageUploadQueue.destroy();
  await keyValueStore.removeItem(UPLOAD_QUEUE_KEY);
});

const JPEG = [0xff, 0xd8, 0xff, 1, 2, 3];
const add = (makePrimary?: boolean) =>
  addProductImage({ localUri: URL.createObjectURL(new Blob([new Uint8Array(JPEG)])), productId, storeId, makePrimary });
const waiting = () => imageUploadQueue.getUploadsForProduct(productId);
const uploaded = () => vi.waitUntil(() => waiting().length === 0);
/**
 * Gives the item itself as soon as it carries an error, whether it will be tried again or has
 * failed for good.
 */
const failedOnce = () => vi.waitUntil(() => waiting().find((item) => item.error));
const shown = async () => (await readRow('products', `id = '${productId}'`))?.image_url;
const urlsOf = (images: readonly { image_url?: unknown }[]) => images.map((image) => image.image_url);

it('brings a photo to the server once, over a lost answer and a restart, and keeps one row of it', async () => {
  server().faults.next(`/products/${productId}/images`, { kind: 'answer-lost' });
  const { image_path: kept } = await add();
  await failedOnce();
  // After a failed attempt the kept file must still be readable, or the restarted queue would have
  // nothing to send.
  expect(await photoFiles.drawable(kept ?? '')).toMatch(/^data:/);

  // A second queue object plays the restarted app: it has to find the upload in storage, not in
  // memory.
  const restarted = new ImageUploadQueueService();
  await new Promise<void>((resolve) => restarted.addListener(({ status }) => status === 'completed' && resolve()));
  restarted.destroy();
  await sync();
  const url = String(await shown());
  expect(urlsOf(await getProductImages(productId))).toEqual([url]);
  expect(urlsOf(imagesOf(server().store, productId))).toEqual([url]);
  expect([...new Uint8Array(await (await fetch(url)).arrayBuffer())]).toEqual(JPEG);
  // Once the picture is on the server, the local copy is gone.
  expect(await photoFiles.size(kept ?? '')).toBeNull();
});

it('agrees with the server on the first picture, after adding, reordering and deleting', async () => {
  // The first photo is primary by default and the second follows it. The third asks to be primary
  // and pushes them to 1 and 2, so `a` is the photo added last. Waiting after each one keeps the
  // uploads in that order.
  for (const makePrimary of [undefined, undefined, true]) await add(makePrimary).then(uploaded);
  const agreed = async () => {
    await sync();
    const images = await getProductImages(productId);
    expect(urlsOf(imagesOf(server().store, productId))).toEqual(urlsOf(images));
    expect(server().store.get('products', productId)?.image_url).toBe(images[0]?.image_url ?? null);
    expect(await shown()).toBe(images[0]?.image_url ?? null);
    return images.map(({ id }) => id);
  };
  const [a = '', b = '', c = ''] = await agreed();
  await reorderProductImages(
    productId,
    [c, a, b].map((id, displayOrder) => ({ id, displayOrder })),
  );
  expect(await agreed()).toEqual([c, a, b]);
  // Removes the picture at 0, so `a` has to move up from 1 and lend its address to the product.
  await deleteProductImage(c);
  expect(await agreed()).toEqual([a, b]);
  // `deleteAllProductImages` leaves the product's copied addresses alone, so the null that
  // `agreed` expects next has to come with the sync.
  expect(await deleteAllProductImages(productId)).toBe(2);
  expect(await agreed()).toEqual([]);
});

it('keeps the order that photos were given while they waited for a network', async () => {
  goOffline();
  const [first, second] = [await add(), await add()];
  await reorderProductImages(
    productId,
    [second, first].map(({ id }, displayOrder) => ({ id, displayOrder })),
  );
  // Finished uploads leave the waiting list but can still be looked up by id, so the ids are noted
  // before the network returns. They are in the order of adding, hence the `reverse` below.
  const uploads = waiting().map(({ id }) => id);
  goOnline(server().url);
  await vi.waitUntil(() => imageUploadQueue.processQueue().then(() => waiting().length === 0));
  const urls = uploads.map((id) => imageUploadQueue.getUploadStatus(id)?.uploaded?.url).reverse();
  expect([urlsOf(await getProductImages(productId)), await shown()]).toEqual([urls, urls[0]]);
  expect(urlsOf(imagesOf(server().store, productId))).toEqual(urls);
});

it('gives up at once for somebody who may not, and uploads no photo that was deleted meanwhile', async () => {
  workAs('cashier');
  const first = await add();
  const refused = await failedOnce();
  // The status is final after one attempt: a refusal for lack of rights isn't retried like other
  // failures.
  expect(refused).toMatchObject({ status: 'failed', errorCode: 'FORBIDDEN' });
  workAs('manager');
  await deleteProductImage(first.id);
  // The role would now allow the upload, so the empty server shows that deleting the photo also
  // took it out of the queue.
  await imageUploadQueue.retry(refused.id);
  expect(imagesOf(server().store, productId)).toEqual([]);
  expect(await photoFiles.size(first.image_path ?? '')).toBeNull();
});

it('waits for a new product that is still on its way, and goes at once when asked to', async () => {
  const path = `/products/${productId}/images`;
  server().faults.next(path, { kind: 'status', status: 404, body: { error: 'There is no such product.' } }, 4);
  // The product's create still waits in the outbox, which is what makes a 404 for its images a
  // reason to wait and not a failure.
  await queueRow({ entity_type: 'products', entity_id: productId, operation: 'create', payload: { id: productId } });
  await add();
  await failedOnce();
  // With the first attempt, these runs would be enough to reach the limit of three if such a 404
  // counted; `retryCount` stays 0.
  for (let times = 0; times < 3; times++) await imageUploadQueue.processQueue();
  const [photo] = waiting();
  expect(photo).toMatchObject({ status: 'pending', retryCount: 0 });
  await imageUploadQueue.retry(photo?.id ?? '');
  await uploaded();
  expect(imagesOf(server().store, productId)).toHaveLength(1);
});

it('gives up after the third failure, until it is asked to try again', async () => {
  // Exactly three refusals are prepared, so the attempt after `retry` gets a normal answer.
  server().faults.next('/uploads', { kind: 'status', status: 400, body: { error: 'No room.' } }, 3);
  await add();
  const failed = await vi.waitUntil(() =>
    imageUploadQueue.processQueue().then(() => waiting().find((item) => item.status === 'failed')),
  );
  expect(failed).toMatchObject({ retryCount: 3, error: 'No room.' });
  await imageUploadQueue.retry(failed.id);
  await uploaded();
  expect(imagesOf(server().store, productId)).toHaveLength(1);
});
