/*
 * Stores one media asset for each listed picture name, then ties the shared ones to product images
 * already in the store. The tie rests on the address alone, so those product images must exist
 * first and their image_url must equal the path built here.
 */
import { slugifyMediaName } from '../../src/lib/catalog/media-names';
import type { StoreRow } from '../data/rows';
import { pictureFileOf } from './products';
import type { Trade } from './trade';

/** Pictures that wait for a product, and some that several sizes share. */
const SHARED = ['Adom jasmine rice', 'Kola Star', 'Aburi spring water', 'Akoma condensed milk', 'African black soap'];
const WAITING = ['Afram broken rice', 'Air freshener', 'Akoma milk powder'];

export function addPictureLibrary({ store, write, random }: Trade, outlet: StoreRow): void {
  for (const name of [...WAITING, ...SHARED]) {
    // 'Kola Star' gives /media/demo/kola-star.webp.
    const address = `/media/demo/${pictureFileOf(name)}`;
    const { id } = write.put('merchant_media_assets', {
      id: random.id(),
      merchant_id: outlet.merchant_id,
      name,
      slug: slugifyMediaName(name),
      image_url: address,
      image_path: address,
      thumbnail_url: null,
      imagekit_file_id: null,
    });
    // Waiting names keep their asset without a link.
    if (!SHARED.includes(name)) continue;
    for (const image of store.having('product_images', 'image_url', address))
      write.put('product_images', { id: image.id, media_asset_id: id });
  }
}
