/*
 * Draws one library picture as a square with its name and slug, as wide as its share of the grid.
 * The same content goes into a pressable or, when no handler is given, into a plain view. The menu
 * is a sibling of that pressable and not its child, so the two are pressed separately. Whether
 * isChosen is given at all decides if the tile is a checkbox; its value decides the tick and the
 * border.
 */
import type { ReactNode } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { KIT_RADIUS } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { formatCount } from '@/lib/text/count';
import type { MediaAsset } from '@/services/catalog/media-library';
import { OPACITY } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { ProductImage } from '../ProductImage';

/**
 * How long a finger rests before onLongPress is called; shorter than the 500 ms that React Native
 * waits by default.
 */
const LONG_PRESS_MS = 350;

interface MediaTileProps {
  asset: MediaAsset;
  /** Of the grid that it stands in. */
  columns: number;
  /**
   * With neither this nor onLongPress the tile takes no presses. With onLongPress alone it also
   * stays out of the tab order.
   */
  onPress?(): void;
  onLongPress?(): void;
  /**
   * Fades the tile unless it is busy too, so among disabled tiles the one being worked on keeps
   * its full strength.
   */
  disabled?: boolean;
  /**
   * Only lays a spinner over the picture. It does not stop presses; that takes disabled.
   */
  isBusy?: boolean;
  /** Where several are chosen: whether this one is. */
  isChosen?: boolean;
  /** Stands over the picture's corner. */
  menu?: ReactNode;
}

/** A picture of the library, with its names and how many products show it. */
export function MediaTile({ asset, columns, onPress, onLongPress, disabled, isBusy, isChosen, menu }: MediaTileProps) {
  const colors = useThemeColor();
  // A missing count is taken as 0, and such a picture gets no badge.
  const { name, slug, image_url, thumbnail_url, link_count: uses = 0 } = asset;
  // Serves the badge and the spoken label alike; when empty it drops out of both, and the label is
  // the name alone.
  const usage = uses > 0 ? `Used on ${formatCount(uses)}` : '';
  // The order inside the frame matters, as later siblings are painted over earlier ones: first the
  // picture, then the badge and the tick, and last the busy cover over them all.
  const content = (
    <>
      <View
        style={[
          styles.frame,
          { backgroundColor: colors.surfaceMuted, borderColor: isChosen ? colors.primary : colors.surfaceBorder },
        ]}
      >
        <ProductImage
          productName={name}
          imageUrl={image_url}
          thumbnailUrl={thumbnail_url}
          size="thumbnail"
          showLoading={false}
          style={StyleSheet.absoluteFill}
          fallback={<Icon name="image-outline" size={28} color={colors.neutralSubtle} />}
        />
        {usage ? (
          <View style={[styles.badge, { backgroundColor: colors.surface }]}>
            <AppText variant="sm" weight="semiBold" numberOfLines={1} style={{ color: colors.neutralStrong }}>
              {usage}
            </AppText>
          </View>
        ) : null}
        {isChosen ? (
          <View style={[styles.tick, { backgroundColor: colors.surface }]}>
            <Icon name="checkmark-circle" size={26} color={colors.primary} />
          </View>
        ) : null}
        {isBusy ? (
          <View style={[styles.busy, { backgroundColor: colors.backdropOverlay }]}>
            <ActivityIndicator accessibilityLabel="Adding the picture" color={colors.primaryOnSurface} />
          </View>
        ) : null}
      </View>
      <AppText variant="sm" weight="semiBold" numberOfLines={1} style={{ color: colors.neutralStrong }}>
        {name}
      </AppText>
      <Hint numberOfLines={1}>{slug}</Hint>
    </>
  );
  // Four columns give 25% each. The gap between tiles is padding inside the cell, 6 on each side,
  // so the widths still add up to the full row.
  return (
    <View style={[styles.cell, { width: `${100 / columns}%` }]}>
      {onPress || onLongPress ? (
        <Pressable
          // Without a press of its own it is no control: its menu has a button.
          role={isChosen !== undefined ? 'checkbox' : onPress ? 'button' : undefined}
          aria-checked={isChosen}
          tabIndex={onPress ? 0 : -1}
          accessibilityLabel={onPress && [name, usage].filter(Boolean).join(', ')}
          disabled={disabled}
          delayLongPress={LONG_PRESS_MS}
          onPress={onPress}
          onLongPress={onLongPress}
          style={({ pressed }) => [styles.tile, pressed && styles.pressed, disabled && !isBusy && styles.disabled]}
        >
          {content}
        </Pressable>
      ) : (
        <View style={styles.tile}>{content}</View>
      )}
      {menu ? <View style={styles.menu}>{menu}</View> : null}
    </View>
  );
}

/**
 * The menu's offset counts from the cell's edge: of its 10, 6 are the cell's padding, which leaves
 * it 4 inside the tile.
 */
const styles = StyleSheet.create({
  cell: { padding: 6 },
  tile: { gap: 2, borderRadius: KIT_RADIUS.control },
  frame: {
    aspectRatio: 1,
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
    marginBottom: 4,
    borderWidth: 1,
    borderRadius: KIT_RADIUS.control,
  },
  badge: {
    position: 'absolute',
    left: 6,
    bottom: 6,
    maxWidth: '90%',
    paddingHorizontal: 8,
    paddingVertical: 2,
    borderRadius: KIT_RADIUS.pill,
  },
  tick: { position: 'absolute', top: 4, right: 4, borderRadius: KIT_RADIUS.pill },
  busy: { ...StyleSheet.absoluteFill, alignItems: 'center', justifyContent: 'center' },
  menu: { position: 'absolute', top: 10, right: 10 },
  pressed: { opacity: OPACITY.pressed },
  disabled: { opacity: OPACITY.disabled },
});
