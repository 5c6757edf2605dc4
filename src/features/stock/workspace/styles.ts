/*
 * Holds the look shared by the stock screens as one style sheet per colour palette. Components
 * call the hook, which reads the current palette and returns the sheet built for it, building it
 * at the first request only. A change of theme therefore switches to another sheet, and going back
 * to the same palette object finds the earlier one.
 */
import { StyleSheet } from 'react-native';
import { KIT_RADIUS } from '@/components/kit';
import { ELEVATION } from '@/theme/elevation';
import { FIELD_HEIGHT, fieldColors, TOUCH_TARGET } from '@/theme/interaction';
import type { Palette } from '@/theme/palettes';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

/** Of every document, so that none is another width than the next. */
export const DOCUMENT_WIDTH = 1100;

/**
 * Everything that depends on a colour must come from `colors`, as the sheet is kept per palette.
 * In `fill`, `minWidth: 0` lets long text shrink instead of pushing its neighbours out of the row.
 * In `control`, the field colours are spread last and win over the keys before them. The negative
 * `outlineOffset` of `menuItem` draws the outline inside the row, where a scrolling menu doesn't
 * clip it.
 */
const stylesIn = (colors: Palette) =>
  StyleSheet.create({
    /** With the screen's margins. */
    document: { width: '100%', maxWidth: DOCUMENT_WIDTH + 32 },
    card: {
      gap: 12,
      padding: 16,
      borderWidth: 1,
      borderRadius: KIT_RADIUS.card,
      borderColor: colors.surfaceBorder,
      backgroundColor: colors.surface,
    },
    row: { flexDirection: 'row', alignItems: 'center', gap: 8 },
    fill: { flex: 1, minWidth: 0 },
    heading: { fontSize: FONT_SIZE.lg, fontWeight: '700', color: colors.neutralStrong },
    label: { fontSize: FONT_SIZE.sm, fontWeight: '600', color: colors.neutralStrong },
    name: { fontSize: FONT_SIZE.md, fontWeight: '700', color: colors.neutralStrong },
    meta: { fontSize: FONT_SIZE.sm, fontWeight: '400', color: colors.neutral },
    qty: { fontSize: FONT_SIZE.md, fontWeight: '700', fontVariant: ['tabular-nums'], color: colors.neutralStrong },
    chipLine: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 },
    headerRow: { flexDirection: 'row', alignItems: 'center', gap: 8, paddingVertical: 8 },
    headerCell: { fontSize: FONT_SIZE.sm, fontWeight: '700', color: colors.neutral },
    productRow: { gap: 8, paddingVertical: 12, borderTopWidth: 1, borderTopColor: colors.surfaceBorder },
    statusOk: { color: colors.success },
    statusLow: { color: colors.warningStrong },
    statusEmpty: { color: colors.neutral },
    /** The frame of a field or a picker. */
    control: {
      flexDirection: 'row',
      alignItems: 'center',
      gap: 8,
      minHeight: FIELD_HEIGHT,
      paddingHorizontal: 12,
      borderWidth: 1,
      borderRadius: KIT_RADIUS.control,
      ...fieldColors(colors),
    },
    menu: {
      position: 'absolute',
      minWidth: 160,
      paddingVertical: 4,
      borderWidth: 1,
      borderRadius: KIT_RADIUS.card,
      borderColor: colors.surfaceBorder,
      backgroundColor: colors.surface,
      boxShadow: ELEVATION.menu,
    },
    menuItem: {
      flexDirection: 'row',
      alignItems: 'center',
      gap: 12,
      minHeight: TOUCH_TARGET,
      paddingHorizontal: 12,
      paddingVertical: 8,
      outlineOffset: -3,
    },
  });

/**
 * The palette object itself is the key, so a copy with equal colours gets a sheet of its own, and
 * a palette changed in place would keep its old one. Entries don't keep an unused palette in
 * memory.
 */
const byPalette = new WeakMap<Palette, ReturnType<typeof stylesIn>>();

/**
 * Returns the same sheet for the same palette, so style references stay equal between renders.
 */
function stylesOf(colors: Palette) {
  const styles = byPalette.get(colors) ?? stylesIn(colors);
  byPalette.set(colors, styles);
  return styles;
}

/** What the stock screens share of their look. */
export const useStockloomStyles = () => stylesOf(useThemeColor());
