/*
 * Shows the crop dialog while the store holds a request, and loads its code with the first one. A
 * crop answers the request with its result, closing answers null.
 */
import { lazy, Suspense } from 'react';
import { answerCropRequest, useCropRequestStore } from '@/stores/crop-request';

const ImageCropModal = lazy(async () => ({
  default: (await import('@/components/catalog/media-library/ImageCropModal')).ImageCropModal,
}));

export function ImageCropHost() {
  // The key below is the image's address, so a request for another image starts with a fresh
  // dialog.
  const request = useCropRequestStore((state) => state.request);
  return (
    <Suspense>
      {request ? (
        <ImageCropModal
          key={request.uri}
          uri={request.uri}
          aspect={request.aspect}
          onCrop={answerCropRequest}
          onClose={() => answerCropRequest(null)}
        />
      ) : null}
    </Suspense>
  );
}
