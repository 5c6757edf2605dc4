/*
 * Draws one product of the list as two separate press areas: the row itself, which selects the
 * product, and a toggle beneath it, which opens a panel with units, prices and channels. Whether
 * it is selected or expanded is decided by the parent and passed in, so the row keeps no state and
 * only reports presses.
 */
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { ProductOverviewPanel } from '@/components/catalog/overview/ProductOverviewPanel';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { Hint } from '@/components/kit/Words';
import { isActiveProduct } from '@/lib/catalog/merchant-products';
import type { ProductContext } from '@/lib/catalog/product-context';
import type { CatalogProduct } from '@/services/catalog/business-api-service';
import { rowHighlight, TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';

interface ProductRowProps {
  product: CatalogProduct;
  subtitle: string;
  isSelected: boolean;
  isExpanded: boolean;
  merchantId: string;
  onPress(): void;
  onToggle(): void;
  onOpenProduct(): void;
}

/** A product, and under it what it is sold in once somebody asks. */
export function ProductRow({ product, subtitle, isSelected, isExpanded, merchantId, ...actions }: ProductRowProps) {
  const colors = useThemeColor();
  const { id, name, image_url, updated_at, catalog_id } = product;
  // Tells the panel to view the product from within its own catalog in this organisation.
  const context: ProductContext = { kind: 'catalog', merchantId, catalogId: catalog_id };
  // Only a product that is off gets a badge. The danger tone is passed each time but has nothing
  // to colour without a badge text.
  const isOff = !isActiveProduct(product);
  // The panel is mounted only while expanded, so collapsed rows do none of its work. An empty
  // updated_at reaches it as null, not as an empty version.
  return (
    <View>
      <AvatarListRow
        variant="inset"
        title={name}
        subtitle={subtitle}
        subtitleWraps
        avatarSeed={id || name}
        avatarImageUrl={image_url}
        trailingBadge={isOff ? 'Off' : undefined}
        badgeTone="danger"
        selected={isSelected}
        onPress={actions.onPress}
      />
      <Pressable
        role="button"
        accessibilityLabel={`${isExpanded ? 'Hide' : 'Show'} units, prices and channels for ${name}`}
        accessibilityState={{ expanded: isExpanded }}
        onPress={actions.onToggle}
        style={({ pressed, hovered }) => [styles.toggle, (pressed || hovered) && rowHighlight(colors)]}
      >
        <Hint style={{ color: colors.primary }}>Units, prices and channels</Hint>
        <Icon name={isExpanded ? 'chevron-up' : 'chevron-down'} size={16} color={colors.primary} />
      </Pressable>
      {isExpanded ? (
        <View style={[styles.panel, { backgroundColor: colors.surfaceMuted }]}>
          <ProductOverviewPanel
            compact
            context={context}
            productId={id}
            version={updated_at || null}
            onOpenProduct={actions.onOpenProduct}
          />
        </View>
      ) : null}
    </View>
  );
}

/**
 * The negative offset draws the focus outline inside the toggle, where neighbouring rows cannot
 * cover it. The minimum height keeps the short line of text easy to hit.
 */
const styles = StyleSheet.create({
  toggle: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 4,
    minHeight: TOUCH_TARGET,
    paddingLeft: 66,
    paddingRight: 14,
    outlineOffset: -3,
  },
  panel: { padding: 12 },
});
