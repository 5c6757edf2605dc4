/*
 * Draws a strip of three places and fills them by position from the current product's photos. A
 * place without a photo is a dashed box with its name; a filled one shows the picture and a button
 * to remove it. Nothing is stored here: removal is reported by row and photo id, and the strip
 * changes when the parent passes an updated row.
 */
import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { Button } from '@/components/kit';
import { capturePhotos } from '@/lib/intake/capture-photos';
import type { BulkProductRow } from '@/lib/intake/row';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { IntakePhoto } from './IntakePhoto';

/**
 * The order is what ties a name to a photo: the second photo takes the second place, whatever it
 * shows. The names serve as keys too, so they must stay distinct.
 */
const SLOTS = ['Front label', 'Contents', 'Barcode'];
/**
 * Shared by the box and the picture, so a place keeps its width when it is filled.
 */
const SLOT = { width: 96, height: 70 };

interface IntakeCaptureModeProps {
  /** The product that photos go to now; none before its first. */
  row: BulkProductRow | undefined;
  scope: string;
  /**
   * Blocks removal only; the photos stay visible.
   */
  disabled: boolean;
  onRemove: (rowId: string, photoId: string) => void;
}

/** The three photos of the product under the camera. */
export function IntakeCaptureMode({ row, scope, disabled, onRemove }: IntakeCaptureModeProps) {
  const colors = useThemeColor();
  // Without a product the list is empty, so all three places are drawn as boxes.
  const photos = row ? capturePhotos(row) : [];
  return (
    <View style={styles.strip}>
      {SLOTS.map((name, at) => {
        // Two photos leave index 2 undefined, which draws the third box. A fourth photo would not
        // be drawn, as the loop runs over the names.
        const photo = photos[at];
        if (!row || !photo)
          return (
            <View key={name} style={[SLOT, styles.empty, { borderColor: colors.surfaceBorderStrong }]}>
              <Text style={[styles.name, { color: colors.neutral }]}>{name}</Text>
            </View>
          );
        // Both the row and the photo are known to exist from here on, which the ids passed to
        // onRemove rely on. Spoken numbers start at 1, so index 0 is "Captured photo 1".
        return (
          <View key={name} style={styles.slot}>
            <IntakePhoto photo={photo} scope={scope} style={SLOT} label={`Captured photo ${at + 1}`} />
            <Button
              variant="ghost"
              title="Remove"
              accessibilityLabel={`Remove captured photo ${at + 1}`}
              disabled={disabled}
              onPress={() => onRemove(row.id, photo.id)}
            />
          </View>
        );
      })}
    </View>
  );
}

const styles = StyleSheet.create({
  strip: { flexDirection: 'row', justifyContent: 'center', gap: 8 },
  slot: { alignItems: 'center' },
  empty: {
    alignItems: 'center',
    justifyContent: 'center',
    padding: 4,
    borderWidth: 1,
    borderStyle: 'dashed',
    borderRadius: KIT_RADIUS.control / 2,
  },
  name: { fontSize: FONT_SIZE.sm, fontWeight: '400', textAlign: 'center' },
});
