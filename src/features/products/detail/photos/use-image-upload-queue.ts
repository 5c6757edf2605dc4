import { useEffect, useEffectEvent, useState } from 'react';
import type { UploadItem, UploadStatus } from '@/services/catalog/product-images/saved-uploads';
import { imageUploadQueue, type UploadEvent } from '@/services/catalog/product-images/upload-queue';

interface QueueView {
  productId?: string;
  /** Both are called for every product's uploads. */
  onUploadComplete?(upload: UploadItem): void;
  onUploadFailed?(upload: UploadItem): void;
}

const uploadsOf = (productId?: string) => (productId ? imageUploadQueue.getUploadsForProduct(productId) : []);

/** One product's photos that haven't reached the server yet. */
export function useImageUploadQueue({ productId, onUploadComplete, onUploadFailed }: QueueView = {}) {
  const [queuedUploads, setQueuedUploads] = useState<UploadItem[]>([]);
  const [isUploading, setIsUploading] = useState(false);
  const readAgain = () => setQueuedUploads(uploadsOf(productId));

  const follow = useEffectEvent(({ id, status }: UploadEvent) => {
    readAgain();
    setIsUploading(status === 'uploading');
    const upload = imageUploadQueue.getUploadStatus(id);
    if (upload && status === 'completed') onUploadComplete?.(upload);
    if (upload && status === 'failed') onUploadFailed?.(upload);
  });
  useEffect(() => {
    setQueuedUploads(uploadsOf(productId));
    return imageUploadQueue.addListener((event) => follow(event));
  }, [productId]);

  return {
    queuedUploads,
    pendingUploads: queuedUploads.filter(({ status }) => status === 'pending'),
    isUploading,
    getUploadStatus: (id: string) => imageUploadQueue.getUploadStatus(id),
    enqueueImage: (upload: Parameters<typeof imageUploadQueue.enqueue>[0]) =>
      imageUploadQueue.enqueue(upload).finally(readAgain),
    retryUpload: (id: string) => imageUploadQueue.retry(id).finally(readAgain),
    removeUpload: (id: string) => imageUploadQueue.removeFromQueue(id).finally(readAgain),
  };
}

export function useUploadStatus(uploadId?: string | null): UploadStatus | null {
  const [status, setStatus] = useState<UploadStatus | null>(null);
  useEffect(() => {
    setStatus(imageUploadQueue.getUploadStatus(uploadId ?? '')?.status ?? null);
    if (!uploadId) return;
    return imageUploadQueue.addListener((event) => {
      if (event.id === uploadId) setStatus(event.status);
    });
  }, [uploadId]);
  return status;
}
