/*
 * Draws a sample product row in the text sizes and density of a draft setting, without touching
 * the stored one. The preset and overrides come in as props and are handed on to the `AppText`
 * elements, while spacing, stacking and the shape of the button come from `resolveUiDensity` for
 * the same preset.
 */
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { KIT_RADIUS } from '@/components/kit';
import { resolveUiDensity } from '@/theme/density';
import type { Palette } from '@/theme/palettes';
import type { TypeOverrides } from '@/theme/type-scale';

interface TextSizePreviewProps {
  preset: string;
  overrides: TypeOverrides;
  colors: Palette;
}

// No price of anybody's.
const SAMPLE_PRICE = '₵32.00';

export function TextSizePreview({ preset, overrides, colors }: TextSizePreviewProps) {
  // Density follows the preset alone. The overrides change text sizes, but not the spacing or the
  // stacking.
  const density = resolveUiDensity(preset);
  const { space, stackTitleAndPrice } = density;
  // Spread on each `AppText` below; a text without it would not learn of the draft.
  const size = { previewPreset: preset, previewOverrides: overrides };
  const [strong, quiet] = [{ color: colors.neutralStrong }, { color: colors.neutral }];
  const panel = { borderColor: colors.surfaceBorder, backgroundColor: colors.backgroundSoft };
  // Side by side, the title takes `flex: 1` and pushes the price to the far edge. Stacked, it must
  // not, since flex would then act on its height.
  return (
    <View style={[styles.panel, panel, { padding: space.md, gap: space.sm }]}>
      <View style={[!stackTitleAndPrice && styles.sideBySide, { gap: space.sm }]}>
        <AppText
          {...size}
          variant="lg"
          weight="bold"
          numberOfLines={density.listTitleNumberOfLines}
          style={[strong, !stackTitleAndPrice && styles.title]}
        >
          Bottled Water (500ml)
        </AppText>
        <AppText {...size} variant="lg" weight="semiBold" style={strong}>
          {SAMPLE_PRICE}
        </AppText>
      </View>
      <AppText {...size} variant="sm" weight="medium" uppercase style={quiet}>
        Active
      </AppText>
      {density.showSecondaryHelpers ? (
        <AppText {...size} variant="sm" style={quiet}>
          Tap a row for full product page
        </AppText>
      ) : null}
      <View
        style={[
          styles.button,
          { backgroundColor: colors.primary, marginTop: space.xs, minHeight: density.controlMinHeight },
          !density.fullWidthPrimaryActions && styles.fitted,
        ]}
      >
        <AppText {...size} weight="semiBold" style={{ color: colors.primaryOnSurface }}>
          Add to cart
        </AppText>
      </View>
    </View>
  );
}

/**
 * Without `fitted` the button stretches across the panel, as flex children do by default.
 */
const styles = StyleSheet.create({
  panel: { borderWidth: 1, borderRadius: KIT_RADIUS.card },
  sideBySide: { flexDirection: 'row', alignItems: 'center' },
  title: { flex: 1 },
  button: { alignItems: 'center', justifyContent: 'center', paddingHorizontal: 16, borderRadius: KIT_RADIUS.control },
  fitted: { alignSelf: 'flex-start' },
});
