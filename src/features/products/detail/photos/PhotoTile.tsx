import type { ReactNode } from 'react';
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { ProductImage, type ProductImageSources } from '@/components/catalog/ProductImage';
import { Button, KIT_RADIUS } from '@/components/kit';
import { Overlay } from '@/components/overlays/Overlay';
import { darkColors } from '@/theme/palettes';

const TILE = 140;

interface PhotoTileProps {
  name: string;
  sources: ProductImageSources;
  badge: ReactNode;
  onView(sources: ProductImageSources): void;
  /** What can be done with it. */
  children: ReactNode;
}

export function PhotoTile({ name, sources, badge, onView, children }: PhotoTileProps) {
  return (
    <View style={styles.tile}>
      <Pressable role="button" accessibilityLabel="View photo" onPress={() => onView(sources)}>
        <ProductImage
          {...sources}
          productName={name}
          size="medium"
          borderRadius={KIT_RADIUS.card}
          style={styles.picture}
        />
      </Pressable>
      {badge}
      {children}
    </View>
  );
}

export function PhotoViewer({
  name,
  sources,
  onClose,
}: {
  name: string;
  sources: ProductImageSources;
  onClose(): void;
}) {
  const window = useWindowDimensions();
  const side = Math.min(window.width, window.height - 160);
  return (
    <Overlay onDismiss={onClose} label={name} style={styles.viewer}>
      <Pressable
        role="button"
        accessibilityLabel="Dismiss"
        tabIndex={-1}
        onPress={onClose}
        style={StyleSheet.absoluteFill}
      />
      <ProductImage {...sources} productName={name} size="large" style={{ width: side, height: side }} />
      <Button title="Close" variant="secondary" onPress={onClose} />
    </Overlay>
  );
}

const styles = StyleSheet.create({
  tile: { width: TILE, gap: 8 },
  picture: { width: TILE, height: TILE },
  viewer: { alignItems: 'center', justifyContent: 'center', gap: 16, backgroundColor: darkColors.backgroundSoft },
});
