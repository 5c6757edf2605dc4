/*
 * Builds the styles that the intake screens share from a palette and the width class, and keeps
 * each result for reuse. The hook picks the cache for the current width, looks the palette up in
 * it and builds a sheet when there is none yet.
 */
import { StyleSheet } from 'react-native';
import { TOUCH_TARGET } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import type { Palette } from '@/theme/palettes';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { useIsWide } from './wide';

/** What the sheet, the row editor and the wizard's stages share. */
export const makeWorkbenchStyles = (colors: Palette, isWide: boolean) =>
  StyleSheet.create({
    wrap: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
    reading: { alignSelf: 'flex-start', maxWidth: '100%' },
    tag: { color: colors.primary, fontSize: FONT_SIZE.sm, fontWeight: '600' },
    body: { color: colors.neutralStrong, fontSize: FONT_SIZE.md, fontWeight: '400' },
    muted: { color: colors.neutral, fontSize: FONT_SIZE.sm, fontWeight: '400' },
    label: { color: colors.neutralStrong, fontSize: FONT_SIZE.sm, fontWeight: '600' },
    level: {
      gap: 8,
      padding: 12,
      borderWidth: 1,
      borderRadius: KIT_RADIUS.control,
      borderColor: colors.surfaceBorder,
    },
    between: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 8 },
    twoUp: { flexDirection: 'row', alignItems: 'flex-start', gap: 12 },
    flex: { flex: 1, minWidth: 0 },
    footer: {
      flexDirection: 'row',
      alignItems: 'center',
      gap: 8,
      paddingHorizontal: 16,
      paddingVertical: 8,
      borderTopWidth: 1,
      borderTopColor: colors.surfaceBorder,
      backgroundColor: colors.surface,
    },
    footerPhone: { flexDirection: 'column', alignItems: 'stretch' },
    input: {
      minHeight: isWide ? 36 : TOUCH_TARGET,
      paddingHorizontal: 10,
      paddingVertical: 6,
      borderWidth: 1,
      borderRadius: 8,
      borderColor: colors.mode === 'dark' ? colors.surfaceBorderStrong : colors.surfaceBorder,
      backgroundColor: colors.mode === 'dark' ? colors.surfaceMuted : colors.surface,
      color: colors.neutralStrong,
    },
  });

/**
 * Taken from the maker, so a style added or removed there changes this type as well.
 */
export type WorkbenchStyles = ReturnType<typeof makeWorkbenchStyles>;

/**
 * The width class picks the map and the palette object is the key, which covers both inputs of the
 * maker. A third input would need a place here too, or fields would get a sheet made for another
 * value. The weak keys don't keep an unused palette alive.
 */
const sheets = { wide: new WeakMap<Palette, WorkbenchStyles>(), narrow: new WeakMap<Palette, WorkbenchStyles>() };

/** One sheet for all: a page of rows has hundreds of fields. */
export function useWorkbenchStyles(): WorkbenchStyles {
  const colors = useThemeColor();
  const isWide = useIsWide();
  const made = isWide ? sheets.wide : sheets.narrow;
  // The first field to ask builds the sheet, and later ones with the same palette and width get
  // the same object.
  const styles = made.get(colors) ?? makeWorkbenchStyles(colors, isWide);
  made.set(colors, styles);
  return styles;
}
