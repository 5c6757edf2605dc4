import { isLoaded } from 'expo-font';
import { Text as PlatformText, type TextProps as PlatformTextProps, StyleSheet, type TextStyle } from 'react-native';
import { FONT_WEIGHT, type FontWeightName } from '@/theme/font-presets';
import { FONT_SIZE, scaleAuthoredFontSize, type TypeRole, type TypeScale } from '@/theme/type-scale';
import { MAX_FONT_SIZE_MULTIPLIER, type TypeScalePreview, useTypeScale } from '@/theme/use-type-scale';

export type TextProps = PlatformTextProps;

function familyForWeight(weight: TextStyle['fontWeight']): string | null {
  const text = String(weight ?? '');
  if (text === 'normal') return FONT_WEIGHT.regular;
  if (text === 'bold') return FONT_WEIGHT.semiBold;
  const number = Number(text);
  if (text.trim() === '' || !Number.isFinite(number)) return null;
  if (number < 500) return FONT_WEIGHT.regular;
  if (number < 600) return FONT_WEIGHT.medium;
  if (number < 800) return FONT_WEIGHT.semiBold;
  return FONT_WEIGHT.bold;
}

/** Lines keep their distance in proportion to the letters: a height written for the standard size would cut large ones. */
function resized({ lineHeight }: TextStyle, authored: number, drawn: number): TextStyle {
  if (typeof lineHeight !== 'number') return { fontSize: drawn };
  return { fontSize: drawn, lineHeight: Math.round((lineHeight * drawn * 10) / authored) / 10 };
}

function scaleStyle(style: PlatformTextProps['style'], scale: TypeScale): TextStyle[] {
  const flat = StyleSheet.flatten(style) ?? {};
  const layers: TextStyle[] = [flat];
  if (typeof flat.fontSize === 'number') {
    layers.push(resized(flat, flat.fontSize, scaleAuthoredFontSize(flat.fontSize, scale)));
  }
  // A text with a size of its own stands alone; one without may be a part of another, whose weight it takes.
  const standsAlone = flat.fontSize !== undefined && !flat.fontFamily;
  const family = familyForWeight(flat.fontWeight ?? (standsAlone ? 'normal' : undefined));
  if (family && (isLoaded(FONT_WEIGHT.semiBold) || isLoaded(FONT_WEIGHT.bold))) {
    layers.push({ fontFamily: family, fontWeight: '400' });
  }
  return layers;
}

/** The text of every screen: takes the size and weight a screen wrote and draws them at the user's text size. */
export function Text({ style, ...props }: TextProps) {
  const scale = useTypeScale();
  return <PlatformText maxFontSizeMultiplier={MAX_FONT_SIZE_MULTIPLIER} {...props} style={scaleStyle(style, scale)} />;
}

export interface AppTextProps extends TextProps, TypeScalePreview {
  /** Null draws at the size that the style says, scaled. */
  variant?: TypeRole | null;
  weight?: FontWeightName;
  uppercase?: boolean;
}

/** Text asked for by role and weight. A caller's style may change anything but size, family and weight. */
export function AppText({
  variant = 'md',
  weight = 'regular',
  uppercase = false,
  style,
  previewPreset,
  previewOverrides,
  ...props
}: AppTextProps) {
  const scale = useTypeScale({ previewPreset, previewOverrides });
  const flat = StyleSheet.flatten(style) ?? {};
  const authored = variant ? FONT_SIZE[variant] : flat.fontSize;
  const fontFamily = FONT_WEIGHT[weight];
  return (
    <PlatformText
      maxFontSizeMultiplier={MAX_FONT_SIZE_MULTIPLIER}
      {...props}
      style={[
        uppercase && { textTransform: 'uppercase', letterSpacing: 0.6 },
        flat,
        authored ? resized(flat, authored, variant ? scale[variant] : scaleAuthoredFontSize(authored, scale)) : null,
        { fontFamily, fontWeight: '400' },
      ]}
    />
  );
}
