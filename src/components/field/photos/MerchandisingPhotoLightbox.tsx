/*
 * Lays one photo over the window, with the customer, the rep and the time below it, or the
 * business date if no time was recorded. It has no state: a tile opens it and null closes it.
 * Dismissing the overlay and pressing the close button both call onClose, and the view stays until
 * the parent clears the tile in response.
 */
import { Image, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { Overlay } from '@/components/overlays/Overlay';
import type { MerchandisingPhotoTile } from '@/lib/field/activity-reports';

interface MerchandisingPhotoLightboxProps {
  /**
   * Supplies the words as well as the picture. The picture comes from photoUrl, not from the small
   * version that the thumbnails use.
   */
  photo: MerchandisingPhotoTile | null;
  onClose(): void;
}

/** In either theme: a photo is judged before black. */
const BACKDROP = 'rgba(0, 0, 0, 0.92)';
/**
 * Fixed rather than taken from the theme, because the backdrop is dark in both. The close icon
 * reads its colour from here too.
 */
const WORDS = { color: '#FFFFFF' };

/** One shelf photo over the whole window. */
export function MerchandisingPhotoLightbox({ photo, onClose }: MerchandisingPhotoLightboxProps) {
  // The ordinary closed state: parents keep this component mounted and pass null until a photo is
  // pressed.
  if (!photo) return null;
  return (
    <Overlay label="Shelf photo" onDismiss={onClose} style={styles.layer}>
      <Image
        accessibilityLabel={`Merchandising photo at ${photo.customerName}`}
        source={{ uri: photo.photoUrl }}
        resizeMode="contain"
        style={styles.photo}
      />
      <View style={styles.words}>
        <AppText weight="bold" style={WORDS}>
          {photo.customerName}
        </AppText>
        <AppText variant="sm" style={WORDS}>
          {`${photo.agentName} · ${photo.recordedAt || photo.businessDate}`}
        </AppText>
        <AppText variant="sm" numberOfLines={2} style={WORDS}>
          {photo.photoUrl}
        </AppText>
      </View>
      <Pressable role="button" accessibilityLabel="Close photo" onPress={onClose} style={styles.close}>
        <Icon name="close" size={24} color={WORDS.color} />
      </Pressable>
    </Overlay>
  );
}

/**
 * The photo gets 70% of the height and is fitted inside it uncropped. The close button's radius is
 * half of its 44, which makes it a circle.
 */
const styles = StyleSheet.create({
  layer: { justifyContent: 'center', backgroundColor: BACKDROP },
  photo: { width: '100%', height: '70%' },
  words: { padding: 16, gap: 4 },
  close: {
    position: 'absolute',
    top: 16,
    right: 16,
    width: 44,
    height: 44,
    borderRadius: 22,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: 'rgba(255, 255, 255, 0.16)',
  },
});
