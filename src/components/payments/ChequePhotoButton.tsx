import { useState } from 'react';
import { Icon } from '@/components/base/Icon';
import { Button } from '@/components/kit';
import { showErrorToast } from '@/components/overlays/toast';
import { useNetworkStatus } from '@/components/status/use-network-status';
import { CHEQUE_COMPRESSION_LADDER, CHEQUE_PHOTO_MAX_KB } from '@/lib/catalog/photo-compression';
import { messageOr } from '@/lib/values/error-message';
import { launchCameraForImage } from '@/services/documents/image-picking';
import { ensureCameraPermissionWithRecovery } from '@/services/documents/permission-recovery';
import { useThemeColor } from '@/theme/theme-store';

async function photographCheque(): Promise<string | null> {
  if (!(await ensureCameraPermissionWithRecovery())) return null;
  const uri = (await launchCameraForImage({ quality: 0.7, allowsEditing: false })).assets?.[0]?.uri;
  if (!uri) return null;
  const { compressImageUnderCap, uploadProductImage } = await import('@/services/documents/photos');
  const maxSizeKB = CHEQUE_PHOTO_MAX_KB;
  const small = await compressImageUnderCap(uri, { maxSizeKB, plan: CHEQUE_COMPRESSION_LADDER, source: 'cheque' });
  const fileName = `cheque-${Date.now()}.jpg`;
  return (await uploadProductImage(small.uri, { fileName, folder: 'cheques', tags: ['cheque'], maxSizeKB })).url;
}

interface ChequePhotoButtonProps {
  photoUrl: string | null;
  disabled: boolean;
  onChange(photoUrl: string): void;
}

/** The photo is kept on the server, so it needs a network; the cheque itself doesn't. */
export function ChequePhotoButton({ photoUrl, disabled, onChange }: ChequePhotoButtonProps) {
  const colors = useThemeColor();
  const { isOnline } = useNetworkStatus();
  const [isUploading, setIsUploading] = useState(false);

  function take() {
    setIsUploading(true);
    photographCheque()
      .then((url) => url && onChange(url))
      .catch((error) => showErrorToast(messageOr(error, 'The photo could not be saved.')))
      .finally(() => setIsUploading(false));
  }

  const offer = isOnline ? 'Add a photo (optional)' : 'A photo needs internet';
  return (
    <Button
      variant="secondary"
      title={photoUrl ? 'Photo added · retake' : offer}
      icon={
        <Icon
          name={photoUrl ? 'checkmark-circle' : 'camera-outline'}
          size={20}
          color={photoUrl ? colors.success : colors.neutral}
        />
      }
      disabled={disabled || !isOnline}
      loading={isUploading}
      onPress={take}
    />
  );
}
