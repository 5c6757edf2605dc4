import { groupBy } from '@/lib/values/group-by';

/** What the rules read of an image; callers keep their whole rows. */
export interface ProductImageLike {
  id?: string | null;
  product_id?: string | null;
  display_order?: number | null;
  uploaded_at?: string | null;
  created_at?: string | null;
}

/** True for a photo that is a file on this device. */
export function isLocalFileImageRef(imagePath?: string | null, imageUrl?: string | null): boolean {
  const reference = `${imagePath ?? ''} ${imageUrl ?? ''}`.trim();
  if (/^(file|content|ph|asset):/i.test(reference)) return true;
  if (reference === '' || /^(https?:)?\/\//i.test(reference)) return false;
  return Boolean(imagePath) && !imagePath?.includes('://');
}

/** The address of a photo that only this device has, when it is one that can be drawn from. */
export function pendingLocalImagePath(path?: string | null): string | null {
  const trimmed = path?.trim() ?? '';
  return /^(file|content|ph|asset|blob|data):/i.test(trimmed) ? trimmed : null;
}

export const isRemoteImageAddress = (address: string): boolean => /^https?:\/\//i.test(address.trim());

/** Of a whole address its path and query; always with a leading "/". */
export function normalizeImagePath(value: unknown): string | null {
  const text = typeof value === 'string' ? value.trim() : '';
  if (!text) return null;
  try {
    const url = isRemoteImageAddress(text) ? new URL(text) : null;
    if (url) return url.pathname + url.search;
  } catch {
    // Then it is a path like any other.
  }
  return text.startsWith('/') ? text : `/${text}`;
}

export function buildImageUrl(path: string | null | undefined, base = ''): string | null {
  if (path && /^https?:\/\//i.test(path)) return path;
  const normalized = normalizeImagePath(path);
  return normalized && base.replace(/\/$/, '') + normalized;
}

/** A server that keeps pictures itself names them without a host: it can't know by which name a device reaches it. */
export const withServerHost = (address: string, serverUrl: string): string =>
  /^\/(?!\/)/.test(address) ? (buildImageUrl(address, serverUrl) ?? address) : address;

/** Asks the image server for a picture of the size of a tile, unless the address asks for a size already. */
export function appendImageKitGridThumbTransform(address?: string | null): string | null {
  const trimmed = address?.trim() ?? '';
  if (!isRemoteImageAddress(trimmed) || /[?&]tr=/i.test(trimmed)) return trimmed || null;
  return `${trimmed}${trimmed.includes('?') ? '&' : '?'}tr=w-240,c-at_max,f-auto,q-80`;
}

/** The image that stands for the product: the first in order, of two the one that was there earlier. */
export function pickPrimaryImage<Image extends ProductImageLike>(images: readonly Image[]): Image | null {
  const since = (image: Image) => image.uploaded_at ?? image.created_at ?? '';
  const [first = null] = [...images].sort(
    (a, b) => position(a) - position(b) || Number(since(a) > since(b)) - Number(since(a) < since(b)),
  );
  return first;
}

/**
 * Puts the images kept on this device before the server's, product by product. No two images of a product share a
 * place; of an image that both have, the device's copy holds.
 */
export function planProductImageMerge<Image extends ProductImageLike>({
  serverImages,
  preservedImages,
}: {
  serverImages: readonly Image[];
  preservedImages: readonly Image[];
}): { toWrite: Image[]; preservedIds: Set<string> } {
  const preservedIds = new Set(preservedImages.flatMap(({ id }) => id ?? []));
  const newFromServer = serverImages.filter(({ id }) => id && !preservedIds.has(id));

  const inOrder = [...[...preservedImages].sort(byPlace), ...newFromServer.sort(byPlace)];
  const byProduct = groupBy(inOrder, (image) => (image.id ? image.product_id : null));
  return { toWrite: [...byProduct.values()].flatMap(withOwnPlaces), preservedIds };
}

function withOwnPlaces<Image extends ProductImageLike>(images: readonly Image[]): Image[] {
  const taken = new Set<number>();
  return images.map((image) => {
    let place = Math.max(0, position(image));
    while (taken.has(place)) place += 1;
    taken.add(place);
    return { ...image, display_order: place };
  });
}

const position = ({ display_order: order }: ProductImageLike) =>
  typeof order === 'number' && Number.isFinite(order) ? order : 0;

function byPlace(a: ProductImageLike, b: ProductImageLike): number {
  const [first, second] = [a.id ?? '', b.id ?? ''];
  return position(a) - position(b) || Number(first > second) - Number(first < second);
}
