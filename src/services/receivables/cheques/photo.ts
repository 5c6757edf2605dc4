import { CHEQUE_COMPRESSION_LADDER, CHEQUE_PHOTO_MAX_KB } from '@/lib/catalog/photo-compression';
import { launchCameraForImage, launchGalleryForImage } from '@/services/documents/image-picking';
import {
  ensureCameraPermissionWithRecovery,
  ensureMediaLibraryPermissionWithRecovery,
} from '@/services/documents/permission-recovery';
import type { UploadedImage } from '@/services/documents/photos';

export type ChequePhotoSource = 'camera' | 'library';

/** Null without the permission, or when the person took none. */
export async function pickChequePhotoUri(source: ChequePhotoSource): Promise<string | null> {
  const [mayOpen, open] =
    source === 'camera'
      ? [ensureCameraPermissionWithRecovery, launchCameraForImage]
      : [ensureMediaLibraryPermissionWithRecovery, launchGalleryForImage];
  if (!(await mayOpen())) return null;
  const { canceled, assets } = await open({ allowsEditing: false, quality: 0.7 });
  return canceled ? null : (assets?.[0]?.uri ?? null);
}

export async function uploadChequePhoto(
  uri: string,
  { source, tags }: { source: ChequePhotoSource; tags: readonly string[] },
): Promise<UploadedImage> {
  const { compressImageUnderCap, uploadProductImage } = await import('@/services/documents/photos');
  const maxSizeKB = CHEQUE_PHOTO_MAX_KB;
  const small = await compressImageUnderCap(uri, { maxSizeKB, plan: CHEQUE_COMPRESSION_LADDER, source });
  return uploadProductImage(small.uri, { fileName: `cheque-${Date.now()}.jpg`, folder: 'cheques', tags, maxSizeKB });
}
