import { Image, type ImageSourcePropType, type ImageStyle, type StyleProp, View, type ViewStyle } from 'react-native';
import type { ThemeMode } from '@/theme/palettes';
import { useThemeColor } from '@/theme/theme-store';

type Variant = 'wordmark' | 'icon';

const IMAGES: Record<Variant, Record<ThemeMode, ImageSourcePropType>> = {
  wordmark: {
    light: require('../../../assets/images/vesk_wordmark_light.png'),
    dark: require('../../../assets/images/vesk_wordmark_dark.png'),
  },
  icon: {
    light: require('../../../assets/images/vesk_icon_light.png'),
    dark: require('../../../assets/images/vesk_icon_dark.png'),
  },
};

const WORDMARK_HEIGHT = 56;
const ICON_SIZE = 42;

/** How large the wordmark is at a height, and how far its letters stand inside the image, to line text up with them. */
export function resolveVeskWordmarkSize(height: number) {
  const width = (height * 712) / 277;
  return {
    width,
    height,
    opticalInset: (width * 11) / 178,
    opticalRight: (width * 13) / 356,
    letterTop: (height * 61) / 277,
  };
}

const NATURAL_SIZE: Record<Variant, { width: number; height: number }> = {
  wordmark: { width: resolveVeskWordmarkSize(WORDMARK_HEIGHT).width, height: WORDMARK_HEIGHT },
  icon: { width: ICON_SIZE, height: ICON_SIZE },
};

export interface VeskWordmarkProps {
  variant: Variant;
  /** The theme's own unless the mark stands on a ground of its own. */
  appearance?: ThemeMode;
  accessibilityLabel?: string;
  style?: StyleProp<ViewStyle>;
  imageStyle?: StyleProp<ImageStyle>;
}

export function VeskWordmark({
  variant,
  appearance,
  accessibilityLabel = 'Vesk',
  style,
  imageStyle,
}: VeskWordmarkProps) {
  const { mode } = useThemeColor();
  return (
    <View style={style}>
      <Image
        source={IMAGES[variant][appearance ?? mode]}
        resizeMode="contain"
        role="img"
        accessibilityLabel={accessibilityLabel}
        style={[NATURAL_SIZE[variant], imageStyle]}
      />
    </View>
  );
}
