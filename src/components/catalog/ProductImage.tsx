import { type ReactNode, useEffect, useRef, useState } from 'react';
import { ActivityIndicator, Image, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { API_BASE_URL } from '@/constants/api';
import { isImageKitUrl } from '@/lib/catalog/cdn-cache';
import { appendImageKitGridThumbTransform, pendingLocalImagePath, withServerHost } from '@/lib/catalog/product-images';
import { imageFolder } from '@/platform/files/image-folder';
import type { Palette } from '@/theme/palettes';
import { useThemeColor } from '@/theme/theme-store';
import { useLocalPhoto, usePictureSources } from './use-picture-sources';

type ProductImageSize = 'thumbnail' | 'small' | 'medium' | 'large';

export interface ProductImageSources {
  imageUrl?: string | null;
  thumbnailUrl?: string | null;
  /** A photo taken on this device that has not reached the server. */
  localPath?: string | null;
}

export interface ProductImageProps extends ProductImageSources {
  productName?: string;
  size?: ProductImageSize;
  showLoading?: boolean;
  borderRadius?: number;
  /** Shows the whole picture where its frame has another shape. */
  isWhole?: boolean;
  /** Sets width and height. */
  style?: StyleProp<ViewStyle>;
  /** Drawn when there is no picture, or none that loads. */
  fallback?: ReactNode;
}

const createStyles = (colors: Palette) =>
  StyleSheet.create({
    placeholder: { alignItems: 'center', justifyContent: 'center' },
    image: { backgroundColor: colors.surfaceMuted },
    loadingOverlay: {
      ...StyleSheet.absoluteFill,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: 'rgba(255, 255, 255, 0.7)',
    },
  });

let built: { colors: Palette; styles: ReturnType<typeof createStyles> } | null = null;

/** One sheet for every product picture on the screen, built anew only when the palette changes. */
export function productImageStyles(colors: Palette) {
  if (built?.colors !== colors) built = { colors, styles: createStyles(colors) };
  return built.styles;
}

const TRY_AGAIN_MS = 10_000;

const isText = (value: string | null | undefined): value is string => Boolean(value?.trim());

/** In the order in which they are tried: first the one that fits the size. */
function addressesOf({ thumbnailUrl, imageUrl }: ProductImageSources, size: ProductImageSize): string[] {
  const isSmall = size === 'thumbnail' || size === 'small';
  const addresses = isSmall ? [thumbnailUrl || tileAddress(imageUrl), imageUrl] : [imageUrl, thumbnailUrl];
  return [...new Set(addresses.filter(isText).map((address) => withServerHost(address, API_BASE_URL)))];
}

/** Spares a browser the full picture. A device has fetched that one ahead, and finds it only by its own address. */
function tileAddress(imageUrl: string | null | undefined): string | null {
  return !imageFolder && imageUrl && isImageKitUrl(imageUrl) ? appendImageKitGridThumbTransform(imageUrl) : null;
}

export function ProductImage({
  productName = '',
  size = 'medium',
  showLoading = true,
  borderRadius = 0,
  isWhole = false,
  style,
  fallback,
  ...sources
}: ProductImageProps) {
  const styles = productImageStyles(useThemeColor());
  const [failed, setFailed] = useState<readonly string[]>([]);
  const failures = useRef(0);
  // The line may be back while the tile is still in sight. A picture that is gone is asked for ever more seldom.
  useEffect(() => {
    if (failed.length === 0) return;
    failures.current += 1;
    const timer = setTimeout(() => setFailed([]), TRY_AGAIN_MS * 2 ** failures.current);
    return () => clearTimeout(timer);
  }, [failed]);
  const [loaded, setLoaded] = useState<string | null>(null);
  const pictures = usePictureSources(addressesOf(sources, size));
  const photo = useLocalPhoto(pendingLocalImagePath(sources.localPath));
  const uri = [photo, ...pictures].find((source) => source && !failed.includes(source));
  return (
    <View style={[styles.placeholder, { borderRadius, overflow: 'hidden' }, style]}>
      {uri ? (
        <Image
          key={uri}
          source={{ uri }}
          role={productName ? 'img' : undefined}
          accessibilityLabel={productName}
          resizeMode={isWhole ? 'contain' : 'cover'}
          onLoad={() => setLoaded(uri)}
          onError={() => setFailed((before) => [...before, uri])}
          style={[StyleSheet.absoluteFill, loaded === uri && !isWhole && styles.image]}
        />
      ) : null}
      {/* Stands until the picture covers it, so that a slow network shows no empty box. */}
      {uri && loaded === uri ? null : fallback}
      {uri && loaded !== uri && showLoading ? (
        <View style={styles.loadingOverlay}>
          <ActivityIndicator accessibilityLabel="Loading" size="small" />
        </View>
      ) : null}
    </View>
  );
}
