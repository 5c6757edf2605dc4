/*
 * Shows one photo over the screen with a button to close it, and nothing while the url is null. It
 * keeps no state: the parent opens it by passing a url and takes the url away again in onClose,
 * which both the overlay's dismissal and the button call.
 */
import { Image, StyleSheet } from 'react-native';
import { Button } from '@/components/kit';
import { Overlay } from '@/components/overlays/Overlay';
import { useThemeColor } from '@/theme/theme-store';

/** The photo of a cheque, as large as the window allows. */
export function ChequeImageModal({ url, onClose }: { url: string | null; onClose(): void }) {
  const colors = useThemeColor();
  if (!url) return null;
  return (
    <Overlay
      label="Cheque photo"
      onDismiss={onClose}
      style={[styles.layer, { backgroundColor: colors.backgroundInverse }]}
    >
      <Image accessibilityLabel="Cheque image" source={{ uri: url }} resizeMode="contain" style={styles.photo} />
      <Button
        variant="secondary"
        title="Close"
        accessibilityLabel="Close cheque image"
        onPress={onClose}
        style={styles.close}
      />
    </Overlay>
  );
}

const styles = StyleSheet.create({
  layer: { justifyContent: 'center', gap: 16 },
  photo: { width: '100%', height: '80%' },
  close: { alignSelf: 'center' },
});
