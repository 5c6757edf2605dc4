/*
 * Lists, adds, renames and removes the pictures of an organisation, and puts one of them on a
 * product. An asset is a row in `merchant_media_assets`, and a product gets its own image row with
 * the asset's addresses copied in. `productsShowing` ties the two together: it gives the link
 * count, the used and unused filter, and the question before a picture goes on a second product.
 * Adding, deleting and linking can each be repeated after a lost answer without a second row.
 */
import { randomUUID } from 'node:crypto';
import { slugifyMediaName } from '../../../src/lib/catalog/media-names';
import { textSearch } from '../../../src/lib/values/fold';
import { atMerchant, atProduct, findOwnRow, ownRow } from '../../auth/access';
import { addImage, imagesOf } from '../../books/catalog/images';
import { libraryOf, placeOf, productsShowing } from '../../books/catalog/media-library';
import type { Row } from '../../data/rows';
import { badRequest, conflict, notFound } from '../../http/errors';
import { optionalFlag, optionalText, requiredName, requiredText } from '../../http/input';
import { optionalChoice, queryInput } from '../../http/query';
import type { Router } from '../../http/router';
import type { Services } from '../../services';

const USUAL_PAGE = 60;
const LARGEST_PAGE = 200;

/** The organisation's pictures, each of which can stand on several products. */
export function mediaCalls(routes: Router, services: Services): void {
  const { store, now } = services;
  // The count is worked out for each answer and never stored, so it can't fall behind the
  // products.
  const recordOf = (asset: Row) => ({ ...asset, link_count: productsShowing(store, asset).length });

  /** Two pictures never share an address. */
  function freeSlug(merchantId: string, wanted: string, ownId?: unknown): string {
    const slug = slugifyMediaName(wanted);
    // The picture's own slug is left out, so saving it unchanged doesn't add a number to it.
    const taken = new Set(
      libraryOf(store, merchantId)
        .filter(({ id }) => id !== ownId)
        .map((asset) => asset.slug),
    );
    let free = slug;
    // Numbers start at 2: with `milk` and `milk-2` taken, the next picture gets `milk-3`.
    for (let next = 2; taken.has(free); next++) free = `${slug}-${next}`;
    return free;
  }

  routes.get('/merchants/:merchantId/media', (call) => {
    const { outlet } = atMerchant(services, call, ['product_media:read', 'products:update']);
    const query = queryInput(call);
    const isFound = textSearch(optionalText(query, 'q') ?? '');
    const status = optionalChoice(query, 'status', ['all', 'used', 'unused']) ?? 'all';
    const cursor = optionalText(query, 'cursor');
    // Without a number, or with 0, the page has 60 pictures. Otherwise -5 becomes 1, 12.7 becomes
    // 12 and 500 becomes 200.
    const limit = Math.min(LARGEST_PAGE, Math.max(1, Math.trunc(Number(query.limit)) || USUAL_PAGE));
    // The cursor is the place of the last picture sent, and only places below it follow, so the
    // library has to run from the highest place to the lowest. Because it compares values rather
    // than counting rows, a picture removed between two pages doesn't shift the next one.
    const found = libraryOf(store, outlet.merchant_id)
      .filter((asset) => !cursor || placeOf(asset) < cursor)
      .filter((asset) => isFound(`${asset.name}\n${asset.slug}`))
      .filter((asset) => status === 'all' || productsShowing(store, asset).length > 0 === (status === 'used'));
    const page = found.slice(0, limit);
    const last = page.at(-1);
    // A cursor is given only if something is left: with a limit of 60, 61 found pictures give the
    // place of the 60th, and exactly 60 give null.
    return { data: page.map(recordOf), next_cursor: last && found.length > limit ? placeOf(last) : null };
  });

  routes.post('/merchants/:merchantId/media', (call) => {
    const { outlet, user } = atMerchant(services, call, 'product_media:create');
    const { body } = call;
    const url = requiredText(body, 'image_url');
    const thumbnail = optionalText(body, 'thumbnail_url') ?? null;
    // Without a thumbnail the main address is simply tested twice. Only `http` and `https` pass,
    // in upper or lower case.
    if (![url, thumbnail ?? url].every((address) => /^https?:\/\//i.test(address)))
      throw badRequest('A picture needs a web address.');
    const fileId = requiredName(body, 'imagekit_file_id');
    const name = requiredName(body, 'name');
    const slug = requiredName(body, 'slug');
    // Its first answer got lost.
    const known = libraryOf(store, outlet.merchant_id).find((asset) => asset.imagekit_file_id === fileId);
    // Has to come before `freeSlug`, which would find the slug taken by the first try and make a
    // second picture with a number. The name and slug of the repeat are ignored.
    if (known) return recordOf(known);
    const asset = {
      id: randomUUID(),
      merchant_id: outlet.merchant_id,
      name,
      slug: freeSlug(outlet.merchant_id, slug),
      image_path: requiredText(body, 'image_path'),
      imagekit_file_id: fileId,
      image_url: url,
      thumbnail_url: thumbnail,
    };
    return recordOf(store.change({ userId: user.id }, (write) => write.put('merchant_media_assets', asset)));
  });

  routes.patch('/merchants/:merchantId/media/:mediaId', (call) => {
    const { outlet, user } = atMerchant(services, call, 'product_media:update');
    const { id } = ownRow(store, outlet, 'merchant_media_assets', call.params.mediaId, 'picture');
    const { body } = call;
    // Spreading `false` adds nothing, so a field that isn't in the body stays out of the write.
    const changes = {
      ...('name' in body && { name: requiredName(body, 'name') }),
      ...('slug' in body && { slug: freeSlug(outlet.merchant_id, requiredName(body, 'slug'), id) }),
    };
    return recordOf(
      store.change({ userId: user.id }, (write) => write.put('merchant_media_assets', { id, ...changes })),
    );
  });

  // The products keep the picture: its file stays with the image host.
  routes.delete('/merchants/:merchantId/media/:mediaId', (call) => {
    const { outlet, user } = atMerchant(services, call, 'product_media:delete');
    const asset = findOwnRow(store, outlet, 'merchant_media_assets', call.params.mediaId);
    if (!asset) throw notFound('There is no such picture.');
    // A second delete gets the same answer and keeps the time of the first.
    if (asset.deleted_at) return {};
    const gone = { id: asset.id, deleted_at: now().toISOString() };
    store.change({ userId: user.id }, (write) => write.put('merchant_media_assets', gone));
    return {};
  });

  routes.post('/products/:productId/images/from-media', (call) => {
    const { outlet, user, product } = atProduct(services, call, 'product_media:create');
    const { body } = call;
    const asset = ownRow(store, outlet, 'merchant_media_assets', requiredText(body, 'media_asset_id'), 'picture');
    const isPrimary = optionalFlag(body, 'make_primary');
    // The product itself doesn't count as reuse, so only the others are named in the question
    // below.
    const others = productsShowing(store, asset).filter(({ id }) => id !== product.id);
    // It may have come back after a lost answer, or be the product's own photo, by which the library got it.
    const known = imagesOf(store, product.id).find(
      (image) => image.media_asset_id === asset.id || image.imagekit_file_id === asset.imagekit_file_id,
    );
    // Asks only when the picture is new to this product and stands on another. The client shows
    // the listed products and sends the call again with `confirm_reuse`.
    if (!known && others.length > 0 && !optionalFlag(body, 'confirm_reuse')) {
      throw conflict('This image is already linked to another product', {
        code: 'MEDIA_REUSE_CONFIRM_REQUIRED',
        linked_products: others.map(({ id, name }) => ({ id, name })),
      });
    }
    // The addresses are copied, so the image row doesn't depend on the asset for them. Without a
    // thumbnail the full picture stands in.
    const image = {
      id: randomUUID(),
      product_id: product.id,
      media_asset_id: asset.id,
      image_path: asset.image_path,
      image_url: asset.image_url,
      image_thumbnail_url: asset.thumbnail_url ?? asset.image_url,
      imagekit_file_id: asset.imagekit_file_id,
    };
    const row = known ?? store.change({ userId: user.id }, (write) => addImage(write, store, image, isPrimary));
    // An image found by its file id may not name this asset, so the answer sets the id itself.
    return { ...row, media_asset_id: asset.id, thumbnail_url: row.image_thumbnail_url };
  });
}
