/*
 * Lists a product's units with their prices on a tab of the product's page. The rows come ready
 * from summarizeUnits, and this component decides how they look and whether they can be pressed.
 * With the right to manage, both the section's button and the rows call the same callback; without
 * it the list is plain text.
 */
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { summarizeUnits, type UnitStackItem } from '@/lib/catalog/unit-editing/unit-rows';
import { rowHighlight, TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { ProductTabSection } from '../ProductTabSection';
import { Hint, layout, Strong } from '../parts';

interface ProductUnitsSummaryProps {
  items: readonly UnitStackItem[];
  baseUomId?: string | null;
  productPriceCents?: number | null;
  formatCurrency(cents: number): string;
  canManage: boolean;
  /**
   * The section's button calls it without an id, a row with the id of its unit.
   */
  onManage(uomId?: string): void;
}

export function ProductUnitsSummary(props: ProductUnitsSummaryProps) {
  const { formatCurrency, canManage, onManage } = props;
  const colors = useThemeColor();
  const units = summarizeUnits(props.items, props.baseUomId, props.productPriceCents);
  // The button's handler is wrapped in a function of its own, so the press event can't end up as
  // the unit's id.
  return (
    <ProductTabSection
      title="Units"
      hint="Base and packs for this product."
      cta={
        canManage
          ? { label: 'Manage Units', icon: 'options-outline', variant: 'soft', onPress: () => onManage() }
          : undefined
      }
    >
      {units.length === 0 ? (
        <Hint>{`No units yet.${canManage ? ' Tap Manage Units to add a base unit.' : ''}`}</Hint>
      ) : null}
      {units.map(({ uomId, name, detail, priceCents }) => {
        // Shared by both kinds of row, so they can't drift apart. A null price shows a dash, while
        // 0 is a price and is formatted as money.
        const cells = (
          <>
            <View style={layout.fill}>
              <Strong>{name}</Strong>
              <Hint>{detail}</Hint>
            </View>
            <Strong style={layout.figure}>{priceCents === null ? '—' : formatCurrency(priceCents)}</Strong>
          </>
        );
        // A row that can't be pressed is a group under the unit's name, so it isn't announced as a
        // button.
        return canManage ? (
          <Pressable
            key={uomId}
            role="button"
            accessibilityLabel={`Manage ${name}`}
            onPress={() => onManage(uomId)}
            style={({ pressed, hovered }) => [layout.row, styles.row, (pressed || hovered) && rowHighlight(colors)]}
          >
            {cells}
            <Icon name="chevron-forward" size={18} color={colors.neutral} />
          </Pressable>
        ) : (
          <View key={uomId} role="group" accessibilityLabel={name} style={[layout.row, styles.row]}>
            {cells}
          </View>
        );
      })}
    </ProductTabSection>
  );
}

const styles = StyleSheet.create({ row: { minHeight: TOUCH_TARGET } });
