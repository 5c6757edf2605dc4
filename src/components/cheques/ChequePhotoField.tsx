/*
 * Lets the user add an optional photo to a cheque, then view, replace or remove it. The parent
 * owns the url and hears of changes through onChange; only the zoom and the waiting for an upload
 * are kept here. Adding runs inside `attempt`, which supplies the busy flag and the error text. A
 * successful upload reports uploading true, then false, then the new url.
 */
import { useState } from 'react';
import { Image, StyleSheet, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { Banner, Button, KIT_RADIUS } from '@/components/kit';
import { Note } from '@/components/payments/Note';
import { useWorkWithError } from '@/components/payments/use-work-with-error';
import { useNetworkStatus } from '@/components/status/use-network-status';
import { type ChequePhotoSource, pickChequePhotoUri, uploadChequePhoto } from '@/services/receivables/cheques/photo';
import { TOUCH_TARGET } from '@/theme/interaction';
import { ChequeImageModal } from './ChequeImageModal';

interface ChequePhotoFieldProps {
  url: string | null;
  disabled?: boolean;
  /**
   * Carries only what changed, so the parent has to merge it: a key left out means no change,
   * while a null photoUrl means the photo was removed.
   */
  onChange(changes: { photoUrl?: string | null; isPhotoUploading?: boolean }): void;
}

export function ChequePhotoField({ url, disabled, onChange }: ChequePhotoFieldProps) {
  const { isOnline } = useNetworkStatus();
  const { attempt, isBusy, error } = useWorkWithError();
  const [isZoomed, setIsZoomed] = useState(false);
  // Set only once a photo has been picked. "Without photo" clears it early, though the upload
  // itself runs on.
  const [isUploading, setIsUploading] = useState(false);
  // A cheque that already has a photo keeps the whole field when offline, so the photo can still
  // be removed.
  if (!url && !isOnline) return <Note>A photo needs a connection. The cheque can be recorded without one.</Note>;

  const tellUploading = (isPhotoUploading: boolean) => {
    setIsUploading(isPhotoUploading);
    onChange({ isPhotoUploading });
  };
  const add = (source: ChequePhotoSource) =>
    attempt(async () => {
      const uri = await pickChequePhotoUri(source);
      // Nothing was picked, so nothing is uploaded and the present photo stays.
      if (!uri) return;
      tellUploading(true);
      const upload = uploadChequePhoto(uri, { source, tags: ['cheque'] });
      // `finally` clears the flag on failure too, or the parent would go on waiting. A failed
      // upload sends no url, so after a failed retake the earlier photo remains.
      onChange({ photoUrl: (await upload.finally(() => tellUploading(false))).url });
    }, 'Could not upload the photo. The cheque can be recorded without one.');

  // `as const` keeps the literal types of variant and size, which would otherwise widen to string.
  const small = { variant: 'outline', size: 'sm', disabled: disabled || isBusy } as const;
  return (
    <View style={styles.field}>
      <Note>{isBusy ? 'Adding the photo…' : 'Photo of the cheque (optional)'}</Note>
      <View style={styles.row}>
        {url ? (
          <Pressable role="button" accessibilityLabel="View cheque image" onPress={() => setIsZoomed(true)}>
            <Image source={{ uri: url }} style={styles.thumbnail} />
          </Pressable>
        ) : null}
        <Button {...small} title={url ? 'Retake' : 'Take photo'} onPress={() => add('camera')} />
        {url ? (
          <Button {...small} title="Remove" onPress={() => onChange({ photoUrl: null })} />
        ) : (
          <Button {...small} title="Choose photo" onPress={() => add('library')} />
        )}
      </View>
      {isUploading ? (
        // A slow line would hold up the payment. A photo that is there by then is kept all the same.
        <Button variant="outline" size="sm" title="Without photo" onPress={() => tellUploading(false)} />
      ) : null}
      {error ? <Banner tone="warning">{error}</Banner> : null}
      <ChequeImageModal url={isZoomed ? url : null} onClose={() => setIsZoomed(false)} />
    </View>
  );
}

const styles = StyleSheet.create({
  field: { gap: 4 },
  row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 },
  thumbnail: { width: 2 * TOUCH_TARGET, height: TOUCH_TARGET, borderRadius: KIT_RADIUS.control },
});
