/*
 * Shows one captured photo of an intake draft: from the device's stored copy if that opens, else
 * from the server's thumbnail, else as a muted box with a word in it. The hook opens the copy in
 * an effect and holds it in state, and the component picks among the three. A copy that was opened
 * is released again, by the effect's cleanup or, if it arrives too late, right after opening.
 */
import { useEffect, useState } from 'react';
import { Image, type ImageStyle, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Text } from '@/components/base/Text';
import { API_BASE_URL } from '@/constants/api';
import { withServerHost } from '@/lib/catalog/product-images';
import type { CapturePhoto } from '@/lib/intake/row';
import { intakeCaptureStorage, type StoredPhoto } from '@/platform/files/capture-storage';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

interface IntakePhotoProps {
  photo: CapturePhoto;
  /** Of the draft that has the photo. */
  scope: string;
  label: string;
  /**
   * Has to bring the size, since an image from a uri has none of its own; the box takes the same
   * style.
   */
  style?: StyleProp<ImageStyle & ViewStyle>;
}

/** The device's copy for as long as there is one. */
function useDeviceCopy({ id, local, status, preview }: CapturePhoto, scope: string): string | null {
  const [copy, setCopy] = useState<StoredPhoto | null>(null);
  // A photo that is still saving isn't looked up; the change of status runs the effect again,
  // which then opens it.
  const isThere = local && status !== 'saving';
  useEffect(() => {
    if (!isThere) return;
    let shown: StoredPhoto | null = null;
    let isGone = false;
    async function open(): Promise<void> {
      const storage = await intakeCaptureStorage();
      // The preview counts only if it is stored; otherwise the file under the plain id is opened.
      const isSmall = preview && (await storage.hasPhoto(scope, `${id}-preview`));
      const opened = await storage.photoUri(scope, isSmall ? `${id}-preview` : id);
      // The cleanup has already run and found nothing to release, so the late copy is released
      // here and never reaches the state.
      if (isGone) return opened.release();
      shown = opened;
      setCopy(opened);
    }
    // Without its copy the server's picture shows.
    open().catch(() => {});
    return () => {
      isGone = true;
      shown?.release();
      setCopy(null);
    };
  }, [id, scope, isThere, preview]);
  return copy?.uri ?? null;
}

export function IntakePhoto({ photo, scope, label, style }: IntakePhotoProps) {
  const colors = useThemeColor();
  const copy = useDeviceCopy(photo, scope);
  const onServer = photo.asset?.thumbnailUrl;
  const uri = copy ?? (onServer ? withServerHost(onServer, API_BASE_URL) : null);
  if (uri) return <Image source={{ uri }} resizeMode="contain" accessibilityLabel={label} style={style} />;
  return (
    <View role="img" aria-label={label} style={[styles.box, { backgroundColor: colors.surfaceMuted }, style]}>
      <Text style={{ color: colors.neutral, fontSize: FONT_SIZE.sm }}>
        {photo.status === 'saving' ? 'Saving…' : 'Photo'}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({ box: { alignItems: 'center', justifyContent: 'center' } });
