import { useEffect, useState } from 'react';
import { imageFolder } from '@/platform/files/image-folder';
import { photoFiles } from '@/platform/files/photo-files';
import { registerVisibleImage, resolveNativeProductImageUri } from '@/services/catalog/product-images';

/**
 * What to draw a picture from, the best first. A browser keeps pictures by itself. A device looks for its own copy, or
 * makes one, before it turns to the addresses.
 */
export function usePictureSources(addresses: readonly string[]): readonly string[] {
  const [first, second] = addresses;
  const [found, setFound] = useState<{ first: string; second?: string; path: string | null } | null>(null);

  useEffect(() => {
    if (!imageFolder || !first) return;
    let isShown = true;
    const unregister = registerVisibleImage(first);
    void resolveNativeProductImageUri({ thumbnailUrl: first, imageUrl: second }).then((path) => {
      if (isShown) setFound({ first, second, path });
    });
    return () => {
      isShown = false;
      unregister();
    };
  }, [first, second]);

  if (!imageFolder) return addresses;
  // A list gives its rows to other products: the file of the last one must not show meanwhile.
  if (!found || found.first !== first || found.second !== second) return [];
  return found.path ? [found.path, ...addresses] : addresses;
}

/** A photo that waits for its upload. A browser has to read it from where it is kept. */
export function useLocalPhoto(path: string | null): string | null {
  const isKept = !imageFolder && path?.startsWith('file:///product-images/');
  const [read, setRead] = useState<{ path: string; uri: string | null } | null>(null);

  useEffect(() => {
    if (!isKept || !path) return;
    let isShown = true;
    void photoFiles
      .drawable(path)
      .catch(() => null)
      .then((uri) => isShown && setRead({ path, uri }));
    return () => {
      isShown = false;
    };
  }, [isKept, path]);

  if (!isKept) return path;
  return read?.path === path ? read.uri : null;
}
