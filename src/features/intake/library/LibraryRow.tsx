/*
 * Draws one library product as a checkbox row with picture, name, details and either a badge or
 * the number of shops. It keeps no state: the list tells it whether it is ticked, blocked,
 * highlighted or inactive, and a press hands the whole product back through `onToggle`.
 */
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { ProductListThumb } from '@/components/catalog/ProductListThumb';
import { StatusBadge } from '@/components/kit';
import { type BlockedReason, type LibraryProduct, libraryRowLabel } from '@/lib/intake/library';
import { useThemeColor } from '@/theme/theme-store';
import { useWorkbenchStyles } from '../kit';

interface LibraryRowProps {
  product: LibraryProduct;
  checked: boolean;
  /**
   * Why the product can't be ticked, or null if it can. It also picks the badge.
   */
  blocked: BlockedReason | null;
  /** Says that the pack was made for another market. */
  pack: string | null;
  highlighted: boolean;
  /**
   * Stops presses for a while without the faded look of a blocked row.
   */
  inactive: boolean;
  onToggle: (product: LibraryProduct) => void;
}

/**
 * Typed by the reason, so a new reason without a badge text fails the type check.
 */
const BADGES: Record<BlockedReason, string> = { catalog: 'In catalog', sheet: 'In sheet' };

export function LibraryRow({ product, checked, blocked, pack, highlighted, inactive, onToggle }: LibraryRowProps) {
  const colors = useThemeColor();
  const styles = useWorkbenchStyles();
  const { name, category_path: category, barcode, sold_here_merchants: shops } = product;
  // A blocked row stays disabled even when the list is active, and its hint for screen readers is
  // left out along with the press.
  const disabled = inactive || blocked !== null;
  // Blocked wins over checked, so such a row shows the double tick whatever the selection says.
  const mark = blocked ? 'checkmark-done' : checked ? 'checkbox' : 'square-outline';
  // Later styles win, so the highlight's colour covers that of a ticked or pressed row. Details
  // that are missing are filtered out before joining, which leaves no stray dots, and a shop count
  // of 0 or none isn't shown.
  return (
    <Pressable
      role="checkbox"
      accessibilityLabel={libraryRowLabel(product, { blocked, pack, highlighted })}
      accessibilityHint={disabled ? undefined : `${checked ? 'Removes it from' : 'Adds it to'} the selection`}
      accessibilityState={{ checked, disabled }}
      disabled={disabled}
      onPress={() => onToggle(product)}
      style={({ pressed }) => [
        own.row,
        (checked || pressed) && { backgroundColor: colors.surfaceMuted },
        highlighted && [own.highlighted, { borderColor: colors.primary, backgroundColor: colors.primarySoft }],
        blocked && own.blocked,
      ]}
    >
      <Icon name={mark} size={22} color={blocked ? colors.neutralSubtle : checked ? colors.primary : colors.neutral} />
      <ProductListThumb
        name={name}
        thumbnailUrl={product.image_thumbnail_url ?? undefined}
        imageUrl={product.image_url ?? undefined}
      />
      <View style={styles.flex}>
        <Text numberOfLines={2} style={[styles.body, own.name]}>
          {name}
        </Text>
        <Text numberOfLines={1} style={styles.muted}>
          {[category, barcode, pack].filter(Boolean).join(' · ')}
        </Text>
      </View>
      {blocked ? <StatusBadge label={BADGES[blocked]} /> : null}
      {!blocked && shops ? <Text style={styles.muted}>{`${shops} ${shops === 1 ? 'shop' : 'shops'}`}</Text> : null}
    </Pressable>
  );
}

/**
 * A highlighted row swaps 12 of left padding for a border of 4 and padding of 8, so its content
 * doesn't shift. The negative outline offset draws the focus ring inside the row, where the list's
 * hidden overflow can't cut it.
 */
const own = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    minHeight: 56,
    paddingHorizontal: 12,
    paddingVertical: 8,
    outlineOffset: -3,
  },
  name: { fontWeight: '600' },
  highlighted: { borderLeftWidth: 4, paddingLeft: 8 },
  blocked: { opacity: 0.6 },
});
