/*
 * Stores files sent as base64 and puts pictures on products, in two separate steps. The upload
 * route keeps the file, notes it in the store and answers with its id and address; the image route
 * later takes such an id and address and adds the picture's row. The size limit and the address
 * builder are exported, because the upload by grant uses them too.
 */
import { randomUUID } from 'node:crypto';
import { atNamedOutlet, atProduct } from '../../auth/access';
import { addImage } from '../../books/catalog/images';
import { badRequest, conflict, HttpError } from '../../http/errors';
import { optionalFlag, optionalText, requiredText, textList } from '../../http/input';
import { ownAddress } from '../../http/own-address';
import type { Call, Router } from '../../http/router';
import type { Services } from '../../services';

const MOST_BYTES = 8 * 1024 * 1024;

export const addressOf = ({ request }: Call, path: string) => ownAddress(request) + path;

export function fileFrom(base64: string): Buffer {
  // The limit holds for the decoded bytes, so the text sent may be about a third longer: 8 MiB
  // arrives as roughly 11.2 million characters.
  const content = Buffer.from(base64, 'base64');
  if (content.length <= MOST_BYTES) return content;
  throw new HttpError(413, { error: 'This file is too large.', code: 'entity_too_large' });
}

/** Files for the image host, and the pictures of products. */
export function pictureCalls(routes: Router, services: Services): void {
  const { store, media } = services;

  // Cashiers photograph cheques and reps shelves, so this needs no right; putting a picture on a product does.
  routes.post('/uploads', upload, { large: true });
  function upload(call: Call) {
    const { outlet, user } = atNamedOutlet(services, call);
    const about = { file_name: requiredText(call.body, 'file_name'), tags: textList(call.body, 'tags') };
    // The file is kept first, since the row needs its id and path; if that fails, no row points at
    // a missing file.
    const { id, path } = media.keep(fileFrom(requiredText(call.body, 'data_base64')));
    store.change({ userId: user.id }, (write) =>
      write.put('uploads', { ...about, id, path, merchant_id: outlet.merchant_id, uploaded_by: user.id }),
    );
    return { fileId: id, path, url: addressOf(call, path) };
  }

  // The picture gets its file's id, as on the device: so it is one row there, and a repeat adds nothing.
  routes.post('/products/:productId/images', (call) => {
    const { user, product } = atProduct(services, call, 'product_media:create');
    const { body } = call;
    const url = requiredText(body, 'image_url');
    const thumbnail = optionalText(body, 'thumbnail_url') ?? url;
    // Both addresses must start with http or https, in either case, so a data: address or a bare
    // path is refused.
    if (![url, thumbnail].every((address) => /^https?:\/\//i.test(address)))
      throw badRequest('A picture needs a web address.');
    const fileId = optionalText(body, 'imagekit_file_id');
    // Without a file id there is nothing to recognise a repeat by, and each call adds a picture
    // under a random id.
    const known = fileId && store.get('product_images', fileId);
    // This has to come before the repeat is answered, or another product's picture would be
    // returned as this one's.
    if (known && known.product_id !== product.id) throw conflict('This file is another product’s picture.');
    if (known) return { image: known };
    const image = {
      id: fileId ?? randomUUID(),
      product_id: product.id,
      image_path: optionalText(body, 'image_path') ?? null,
      image_url: url,
      image_thumbnail_url: thumbnail,
      imagekit_file_id: fileId ?? null,
    };
    const isPrimary = optionalFlag(body, 'make_primary');
    return { image: store.change({ userId: user.id }, (write) => addImage(write, store, image, isPrimary)) };
  });
}
