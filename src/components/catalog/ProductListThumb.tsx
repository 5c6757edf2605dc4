/*
 * Draws a product in a list row as a box of fixed size. One initials element serves twice: as the
 * fallback under a picture that is loading or has failed, and as the whole content when there is
 * no picture to try.
 */
import { StyleSheet, View } from 'react-native';
import { Initials } from '@/components/kit/Initials';
import { pendingLocalImagePath } from '@/lib/catalog/product-images';
import { getThemeAvatarPalette } from '@/theme/avatar-palettes';
import { useThemeColor } from '@/theme/theme-store';
import { ProductImage, type ProductImageSources } from './ProductImage';

export interface ProductListThumbProps extends ProductImageSources {
  name?: string | null;
  /** Chooses the colour; the name when it is left out. */
  seed?: string | null;
  size?: number;
  /**
   * Left out, it follows the size: 36 * 0.3 is 10.8, so the corner is 11.
   */
  borderRadius?: number;
  initialsFontSize?: number;
}

/** A product's picture in a list, or its initials on a colour of its own. */
export function ProductListThumb({
  name,
  seed,
  size = 36,
  borderRadius = Math.round(size * 0.3),
  initialsFontSize,
  ...sources
}: ProductListThumbProps) {
  const isDark = useThemeColor().mode === 'dark';
  // An empty seed falls through to the name just as a missing one does, and products with neither
  // share the colour of 'x'.
  const { background, foreground } = getThemeAvatarPalette(seed || name || 'x', isDark);
  const box = { width: size, height: size, backgroundColor: background };
  const initials = <Initials name={name} color={foreground} within={size} fontSize={initialsFontSize} />;
  // An address of nothing but spaces passes here, but ProductImage drops it and shows the
  // initials.
  if (sources.imageUrl || sources.thumbnailUrl || pendingLocalImagePath(sources.localPath)) {
    return (
      <ProductImage
        {...sources}
        productName={name ?? ''}
        size="thumbnail"
        showLoading={false}
        borderRadius={borderRadius}
        style={box}
        fallback={initials}
      />
    );
  }
  return <View style={[styles.box, box, { borderRadius }]}>{initials}</View>;
}

const styles = StyleSheet.create({
  box: { alignItems: 'center', justifyContent: 'center', overflow: 'hidden' },
});
