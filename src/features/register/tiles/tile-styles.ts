/*
 * Works out the sizes of a tile from the number of columns and the text size, and makes the style
 * sheet that draws it. The slot height is summed from the same line heights, paddings and borders
 * that the styles use, so the two must change together. The grid takes its row positions from that
 * height, and a mismatch would leave tiles overlapping or cut off.
 */
import { StyleSheet } from 'react-native';
import { PRODUCT_CARD_MARGIN } from '@/lib/cart/till-layout';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import type { Palette } from '@/theme/palettes';

/**
 * Line heights at normal text size. They serve both as lineHeight and in the sum of the slot
 * height.
 */
const NAME_LINE = 18;
const PRICE_LINE = 22;
const STOCK_LINE = 16;
const BORDER = 1;
const ABOVE_PICTURE = 8;

/**
 * One column draws rows, more draw cards. Every tile is as high as every other, at any text size, so that the grid knows
 * where each of thousands lies without drawing it.
 */
export function createTileStyles(colors: Palette, columns: number, enlargement: number) {
  const isRow = columns === 1;
  // Smaller pictures for two columns than for more, as the cards there stand beside fewer others
  // but the height still counts for each row.
  const picture = isRow ? 56 : columns === 2 ? 72 : 112;
  const margin = isRow ? 4 : PRODUCT_CARD_MARGIN;
  const padding = isRow ? 8 : 10;
  // Room for two lines of name and one of price, whether they are filled or not. Cards add a line
  // for the stock, which a row has beside the price. Rounded up, so that enlarged text isn't short
  // of a fraction.
  const words = Math.ceil((2 * NAME_LINE + PRICE_LINE + (isRow ? 0 : STOCK_LINE)) * enlargement);
  // A row has the words beside the picture, so the taller one decides; a card stacks them.
  const inner = isRow ? Math.max(picture, words) : ABOVE_PICTURE + picture + words;
  // A row at normal size: the words need 36 + 22 = 58, more than the picture's 56, and 2 * (8 + 4
  // + 1) around them makes 84.
  const slotHeight = inner + 2 * (padding + margin + BORDER);
  // The slot carries the margin as padding inside its fixed height, so the gaps between tiles are
  // already in the sum.
  const sheet = StyleSheet.create({
    slot: {
      width: `${100 / columns}%`,
      height: slotHeight,
      paddingHorizontal: PRODUCT_CARD_MARGIN,
      paddingVertical: margin,
    },
    tile: {
      flex: 1,
      borderWidth: BORDER,
      borderRadius: KIT_RADIUS.card,
      borderColor: colors.surfaceBorder,
      backgroundColor: colors.backgroundStrong,
      ...(isRow && { flexDirection: 'row', alignItems: 'center', padding, gap: 12 }),
    },
    inCart: { borderColor: colors.primary, boxShadow: `0 0 0 1px ${colors.primary}` },
    target: { ...StyleSheet.absoluteFill, borderRadius: KIT_RADIUS.card - BORDER },
    picture: {
      width: picture,
      height: picture,
      borderRadius: 10,
      alignItems: 'center',
      justifyContent: 'center',
      overflow: 'hidden',
      pointerEvents: 'none',
      // The corner beside it is the button's.
      ...(!isRow && { marginTop: ABOVE_PICTURE, marginLeft: padding }),
    },
    words: {
      flex: 1,
      pointerEvents: 'box-none',
      ...(isRow ? { justifyContent: 'center' } : { padding, justifyContent: 'space-between' }),
    },
    figures: { pointerEvents: 'box-none', ...(isRow && { flexDirection: 'row', alignItems: 'center', gap: 8 }) },
    name: { fontSize: 14, lineHeight: NAME_LINE, fontWeight: '500', color: colors.neutralStrong },
    price: {
      fontSize: 16,
      lineHeight: PRICE_LINE,
      fontWeight: '700',
      color: colors.neutralStrong,
      flexShrink: 0,
      maxWidth: '100%',
      pointerEvents: 'none',
    },
    firstLine: {
      flex: 1,
      flexDirection: 'row',
      flexWrap: 'wrap',
      alignItems: 'center',
      columnGap: 4,
      height: Math.ceil(PRICE_LINE * enlargement),
      overflow: 'hidden',
      pointerEvents: 'none',
    },
    reduced: { color: colors.brandRed },
    aside: { fontSize: 12, fontWeight: '400', color: colors.neutral },
    struck: { textDecorationLine: 'line-through' },
    stock: { fontSize: 12, lineHeight: STOCK_LINE, fontWeight: '400', color: colors.neutral },
    lowStock: { fontWeight: '600', color: colors.warningStrong },
    controls: { pointerEvents: 'box-none', ...(!isRow && { position: 'absolute', top: 6, right: 6 }) },
    tooltip: {
      position: 'absolute',
      left: 0,
      right: 0,
      ...(isRow ? { top: -4 } : { bottom: '100%' }),
      paddingVertical: 4,
      paddingHorizontal: 8,
      borderRadius: 6,
      fontSize: 12,
      fontWeight: '500',
      color: colors.backgroundStrong,
      backgroundColor: colors.neutralStrong,
      pointerEvents: 'none',
    },
  });
  // The plain values go along with the styles, for callers that need a number or the kind of
  // layout and not a style.
  return { ...sheet, isRow, slotHeight, pictureSize: picture };
}

export type TileStyles = ReturnType<typeof createTileStyles>;
