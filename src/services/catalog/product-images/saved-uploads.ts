import { keyValueStore } from '@/platform/storage/key-value';
import { withSharedKeys } from '@/platform/storage/shared-keys';
import type { UploadedImage } from '@/services/documents/photos';

export const UPLOAD_QUEUE_KEY = '@pos/image-upload-queue';

export type UploadStatus = 'pending' | 'uploading' | 'completed' | 'failed';

export interface UploadItem {
  id: string;
  localUri: string;
  productId: string;
  storeId: string;
  fileName: string;
  displayOrder: number;
  makePrimary: boolean;
  status: UploadStatus;
  /** Failed attempts so far. */
  retryCount: number;
  /** How often it came before its product. */
  waits?: number;
  createdAt: string;
  lastAttemptAt?: string;
  error?: string;
  errorCode?: string;
  errorStatusCode?: number;
  /** A picture of the organisation's library, which only has to be put on the product. */
  mediaAssetId?: string;
  /** Kept over a retry: a second upload would be a second picture, if the server has heard of the first. */
  uploaded?: UploadedImage;
}

/** The list of waiting photos. All tabs of a browser share it, so each change is made to what is stored at that time. */
export class SavedUploads {
  items: readonly UploadItem[] = [];
  private isAheadOfStorage = false;

  change(apply: (items: readonly UploadItem[]) => readonly UploadItem[]): Promise<void> {
    return withSharedKeys(UPLOAD_QUEUE_KEY, async () => {
      const before = this.isAheadOfStorage ? this.items : await this.read();
      this.items = apply(before);
      if (before.length === 0 && this.items.length === 0) return;
      try {
        await keyValueStore.setItem(UPLOAD_QUEUE_KEY, JSON.stringify(this.items));
        this.isAheadOfStorage = false;
      } catch (error) {
        this.isAheadOfStorage = true;
        console.warn('[ImageUploadQueue] Failed to save queue:', error);
      }
    });
  }

  update(id: string, changes: Partial<UploadItem>): Promise<void> {
    return this.change((items) => items.map((item) => (item.id === id ? { ...item, ...changes } : item)));
  }

  private async read(): Promise<readonly UploadItem[]> {
    try {
      const saved: unknown = JSON.parse((await keyValueStore.getItem(UPLOAD_QUEUE_KEY)) ?? '[]');
      return Array.isArray(saved) ? saved : [];
    } catch (error) {
      console.warn('[ImageUploadQueue] Failed to load queue:', error);
      return this.items;
    }
  }
}
