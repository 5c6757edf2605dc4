/** The product photos kept on this device. */
export interface PhotoStorage {
  /** The size of the photo folder; null when it can't be measured. */
  folderBytes(): Promise<number | null>;
  /** The browser's cache of photos from the image server. */
  measureCdnCache(): Promise<CacheSize>;
  /** Deletes files that no product names, and tells how many. */
  cleanupOrphanedFiles(): Promise<number>;
  /** Deletes the oldest files beyond the folder's budget, and tells how many. */
  enforceImageCacheLru(): Promise<number>;
}

export interface CacheSize {
  bytes: number | null;
  entries: number;
  measurable: boolean;
}

export const NOT_MEASURABLE: CacheSize = { bytes: null, entries: 0, measurable: false };

/** While nothing keeps photos on the device, there are none. */
let photos: PhotoStorage = {
  folderBytes: async () => 0,
  measureCdnCache: async () => NOT_MEASURABLE,
  cleanupOrphanedFiles: async () => 0,
  enforceImageCacheLru: async () => 0,
};

export function providePhotoStorage(storage: PhotoStorage): void {
  photos = storage;
}

export const photoStorage = (): PhotoStorage => photos;
