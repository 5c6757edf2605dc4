/*
 * Runs the library's calls against a test server with a signed-in member, and checks the answers
 * as well as what the server's store and the local database then hold. The role is set to manager
 * before each test, since a cashier is refused. Faults set on the server play a lost answer or a
 * failing line, and a sync or the upload queue then has to finish the work.
 */
import { beforeEach, expect, it, onTestFinished } from 'vitest';
import { changesSince } from '@/lib/values/changes';
import { installSyncEngine } from '@/services/local-write/sync-calls';
import { sync } from '@/services/receivables/testing';
import '@/services/session';
import { withSignedInCashier } from '@/services/session/testing';
import { createProduct } from '@/services/stock/new-product';
import { readRows } from '@/services/sync/background-sync/pull/testing';
import { imagesOf } from '../../../../server/books/catalog/images';
import { TINY } from '../../../../server/testing';
import { imageUploadQueue } from '../product-images/upload-queue';
import {
  attachMediaToProduct,
  createBusinessMedia,
  deleteBusinessMedia,
  listBusinessMedia,
  resolveMerchantId,
  slugifyMediaName,
  updateBusinessMedia,
} from '.';
import { attachMediaToNewProduct } from './new-product';

const { merchantId, storeId, catalogId, products } = TINY;
const [cocoa, sugar] = products;
const server = withSignedInCashier();
const workAs = (role: string) =>
  server().store.change({}, (write) => write.put('store_members', { id: TINY.cashier.memberId, role }));
beforeEach(() => workAs('manager'));

/**
 * File id, path and slug all follow from the name, so adding the same name twice posts the very
 * same picture.
 */
const add = (name: string) => {
  const image_url = `https://pictures.test/${name}.jpg`;
  const file = { image_path: `/${name}.jpg`, imagekit_file_id: `file-${name}`, image_url, thumbnail_url: null };
  return createBusinessMedia(merchantId, { ...file, name, slug: slugifyMediaName(name) });
};

it('puts a picture on a second product only when asked to, and once each, also after a lost answer', async () => {
  const { id, image_url } = await add('Cocoa');
  // The server does the work but its answer is lost, so the client has to send the request again;
  // the check below finds the picture on cocoa once, not twice.
  server().faults.next(/from-media/, { kind: 'answer-lost' });
  expect(await attachMediaToProduct(cocoa.id, id, { makePrimary: true })).toMatchObject({ media_asset_id: id });

  // The picture is on cocoa already and nothing confirms the reuse, so sugar is refused and the
  // error names cocoa.
  await expect(attachMediaToProduct(sugar.id, id)).rejects.toMatchObject({
    statusCode: 409,
    message: 'This image is already linked to another product',
    payload: { code: 'MEDIA_REUSE_CONFIRM_REQUIRED', linked_products: [{ id: cocoa.id, name: cocoa.name }] },
  });
  await attachMediaToProduct(sugar.id, id, { confirmReuse: true });
  for (const product of [cocoa, sugar]) expect(imagesOf(server().store, product.id)).toMatchObject([{ image_url }]);
  expect((await listBusinessMedia(merchantId)).data).toMatchObject([{ id, link_count: 2 }]);

  await sync();
  expect(await readRows('SELECT media_asset_id FROM product_images')).toEqual([
    { media_asset_id: id },
    { media_asset_id: id },
  ]);
  // Deleting the picture from the library leaves the product's own image in place.
  await deleteBusinessMedia(merchantId, id);
  expect(imagesOf(server().store, cocoa.id)).toHaveLength(1);
});

it('takes a product along that the server doesn’t know yet', async () => {
  // The first attempt gets a 404, as the product exists only on this device. The sync which that
  // sets off needs an engine to run, and it is removed afterwards so that other tests don't
  // inherit it.
  installSyncEngine(sync);
  onTestFinished(() => installSyncEngine(null));
  const { id, image_url } = await add('Rice');
  const product = await createProduct({ storeId, catalogId, name: 'Rice 5 kg', priceCents: 9000 });
  await attachMediaToNewProduct(product.id, { mediaAssetId: id, uri: image_url, storeId });
  expect(imagesOf(server().store, product.id)).toMatchObject([{ media_asset_id: id, display_order: 0 }]);
});

it('puts a picture on its new product later, when the line failed', async () => {
  const { id, image_url } = await add('Oil');
  // A 503 isn't final, unlike a status below 500, so the picture goes to the upload queue and
  // nothing is thrown. The fault lasts until cleared, which keeps the client's own retries from
  // getting through.
  server().faults.always(/from-media/, { kind: 'status', status: 503 });
  await attachMediaToNewProduct(sugar.id, { mediaAssetId: id, uri: image_url, storeId });
  server().faults.clear();
  const [waiting] = imageUploadQueue.getUploadsForProduct(sugar.id);
  await imageUploadQueue.retry(waiting?.id ?? '');
  // Polls, so that the check doesn't depend on the attaching being done when retry returns.
  await expect.poll(() => imagesOf(server().store, sugar.id)).toMatchObject([{ media_asset_id: id }]);
});

it('lists the pictures a page at a time, by name and by use', async () => {
  const names = ['Rice', 'Oil', 'Rice bag'];
  for (const name of names) await add(name);
  // The same picture again adds no fourth: the pages below hold two and one.
  const again = await add('Rice');
  const first = await listBusinessMedia(merchantId, { limit: 2 });
  const second = await listBusinessMedia(merchantId, { limit: 2, cursor: first.next_cursor });
  // Both sides are sorted because the order of the pages isn't what is tested.
  expect([...first.data, ...second.data].map(({ name }) => name).sort()).toEqual([...names].sort());
  expect(second.next_cursor).toBeNull();
  // Spaces around the search and its case don't count: "Rice" and "Rice bag" match.
  expect((await listBusinessMedia(merchantId, { q: ' rice ' })).data).toHaveLength(2);

  await attachMediaToProduct(cocoa.id, again.id);
  expect((await listBusinessMedia(merchantId, { status: 'used' })).data).toMatchObject([{ name: 'Rice' }]);
  expect((await listBusinessMedia(merchantId, { status: 'unused' })).data).toHaveLength(2);
  // "oil" belongs to the picture named Oil, so the server numbers the new slug.
  expect(await updateBusinessMedia(merchantId, again.id, changesSince(again, { slug: 'oil' }))).toMatchObject({
    slug: 'oil-2',
  });
});

it('is closed to a cashier, and to other merchants', async () => {
  const { id } = await add('Rice');
  await expect(listBusinessMedia('others')).rejects.toMatchObject({ statusCode: 403 });
  // Only after the first add, which needs a manager.
  workAs('cashier');
  // Functions, not promises, so that each request starts when its turn comes and its rejection is
  // awaited at once.
  for (const call of [() => add('Oil'), () => attachMediaToProduct(cocoa.id, id), () => listBusinessMedia(merchantId)])
    await expect(call()).rejects.toMatchObject({ statusCode: 403 });
});

it('knows the organisation of an outlet only when this device does', async () => {
  expect(await resolveMerchantId('elsewhere')).toBeNull();
  expect(await resolveMerchantId(null)).toBeNull();
});

// A run of other characters, such as "é" with the space after it, becomes one hyphen, and a name
// with nothing left becomes "image". In the last case 119 letters and the hyphen make 120
// characters, where the rest is cut off.
it.each([
  ['Rice Bag 50kg (White)', 'rice-bag-50kg-white'],
  ['  Café Ghana ', 'caf-ghana'],
  ['!!!', 'image'],
  ['', 'image'],
  [`${'a'.repeat(119)} more`, `${'a'.repeat(119)}-`],
])('names %j %j in an address', (name, slug) => {
  expect(slugifyMediaName(name)).toBe(slug);
});
