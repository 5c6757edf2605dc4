/*
 * Holds the pieces the photo tab is built from: a tile with a picture and its buttons, the arrows
 * that move a photo, and the enlarged view. None of them keeps state; they report presses to the
 * parent, which decides what to show or save.
 */
import type { ReactNode } from 'react';
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { ProductImage, type ProductImageSources } from '@/components/catalog/ProductImage';
import { Button, KIT_RADIUS } from '@/components/kit';
import { IconButton } from '@/components/kit/IconButton';
import { Hint } from '@/components/kit/Words';
import { Overlay } from '@/components/overlays/Overlay';
import { darkColors } from '@/theme/palettes';

/**
 * Both the tile's width and the picture's side, so the picture is square and fills the tile
 * across.
 */
const TILE = 140;

interface PhotoTileProps {
  name: string;
  sources: ProductImageSources;
  badge: ReactNode;
  /**
   * Hands back the tile's own sources, so the parent can open the viewer without looking up which
   * tile was pressed.
   */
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

interface PhotoPlaceProps {
  /** From 1. */
  place: number;
  count: number;
  disabled: boolean;
  /**
   * Gets the place to move to, also counted from 1, not the direction.
   */
  onMove(place: number): void;
}

/** Where a photo stands among the others, and the way to the places beside. */
export function PhotoPlace({ place, count, disabled, onMove }: PhotoPlaceProps) {
  // A target outside 1 to count is disabled. At place 1 of 3, back would lead to 0 and is off
  // while forward leads to 2; at place 3, forward would lead to 4 and is off.
  const arrow = (icon: 'chevron-back' | 'chevron-forward', to: number) => (
    <IconButton
      icon={icon}
      label={`Move to place ${to}`}
      disabled={disabled || to < 1 || to > count}
      onPress={() => onMove(to)}
    />
  );
  return (
    <View style={styles.place}>
      {arrow('chevron-back', place - 1)}
      <Hint>{`${place} of ${count}`}</Hint>
      {arrow('chevron-forward', place + 1)}
    </View>
  );
}

/**
 * The pressable that fills the overlay comes first and so lies beneath the picture and the button:
 * a press beside them closes the viewer. It is kept out of the tab order, since Close does the
 * same for the keyboard.
 */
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
  // A square that fits both ways, with 160 points of height left free: a 390 by 844 window gives
  // 390, and turned on its side it gives 390 - 160 = 230.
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

/**
 * The viewer takes its background straight from the dark palette, so it is dark in a light theme
 * too.
 */
const styles = StyleSheet.create({
  tile: { width: TILE, gap: 8 },
  place: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  picture: { width: TILE, height: TILE },
  viewer: { alignItems: 'center', justifyContent: 'center', gap: 16, backgroundColor: darkColors.backgroundSoft },
});
