/*
 * Builds two tables of React Native text styles, one for prose and controls and one for prices,
 * quantities and codes, from shared font families and base sizes. The sizes are fixed when the
 * module loads, so a chosen text size is not applied here.
 */
import type { TextStyle } from 'react-native';
import { FONT_WEIGHT, type FontWeightName } from './font-presets';
import { FONT_SIZE } from './type-scale';

/**
 * The weight only selects a font family. An omitted letterSpacing leaves no key behind, so
 * spreading the style over another cannot overwrite that one's spacing with undefined.
 */
const style = (weight: FontWeightName, fontSize: number, letterSpacing?: number): TextStyle => ({
  fontFamily: FONT_WEIGHT[weight],
  fontSize,
  ...(letterSpacing === undefined ? {} : { letterSpacing }),
});

export const textStyles = {
  sm: style('regular', FONT_SIZE.sm),
  smMedium: style('medium', FONT_SIZE.sm, 0.2),
  md: style('regular', FONT_SIZE.md),
  mdMedium: style('medium', FONT_SIZE.md),
  lg: style('semiBold', FONT_SIZE.lg),
  lgBold: style('bold', FONT_SIZE.lg, -0.3),
  xl: style('bold', FONT_SIZE.xl, -0.5),
  chrome: { ...style('medium', FONT_SIZE.sm, 0.6), textTransform: 'uppercase' },
  button: style('semiBold', FONT_SIZE.md),
} satisfies Record<string, TextStyle>;

export const numberStyles = {
  priceHero: style('bold', FONT_SIZE.xl, -0.5),
  price: style('semiBold', FONT_SIZE.lg, -0.3),
  priceSmall: style('medium', FONT_SIZE.md, -0.2),
  quantity: style('semiBold', FONT_SIZE.md),
  quantityLarge: style('semiBold', FONT_SIZE.xl),
  code: style('medium', FONT_SIZE.sm, 0.5),
  transactionId: style('medium', FONT_SIZE.sm, 0.3),
} satisfies Record<string, TextStyle>;
