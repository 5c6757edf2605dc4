/*
 * Lists a product's units with their sizes and prices, as a full summary for the units tab and as
 * a compact card for other tabs. Both start from the live units, take prices from the same helper
 * and lead to the same editor route. Prices are worked out here for display only; nothing is
 * saved.
 */
import { router } from 'expo-router';
import { StyleSheet, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { KIT_RADIUS } from '@/components/kit';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { unitsRouteParams } from '@/lib/catalog/product-routes';
import { liveUnits, unitLabelOf } from '@/lib/catalog/workspace/data';
import { unitSizeText } from '@/lib/quantities/packaging';
import { rowHighlight } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { ProductTabSection } from '../../ProductTabSection';
import { Hint, layout, Strong } from '../../parts';
import { ProductUnitsSummary } from '../../units/ProductUnitsSummary';
import { unitPriceCents } from '../page-figures';
import type { Workspace } from '../workspace';

/**
 * Without a unit id the editor is opened for the product as a whole; with one, the id travels
 * along in the route's params.
 */
export const openUnitsEditor = ({ product, context }: Workspace, uomId?: string) =>
  router.push({
    pathname: '/product/[id]/units',
    params: unitsRouteParams(product.id, context, product.catalog_id, uomId),
  });

export function UnitsTab(workspace: Workspace) {
  const { product, model, sections } = workspace;
  const { money } = useOutletMoney();
  // Sellable units are copied with the price worked out for this workspace, leaving the model
  // untouched. Only an explicit false marks a unit as not sold, so a missing flag still gets a
  // price.
  const items = liveUnits(model.units).map((unit) =>
    unit.allow_selling === false ? unit : { ...unit, sell_price_cents: unitPriceCents(workspace, unit) },
  );
  return (
    <ProductUnitsSummary
      items={items}
      baseUomId={product.base_uom_id}
      productPriceCents={product.price_cents}
      formatCurrency={money}
      canManage={sections.canEditDetails}
      onManage={(uomId) => openUnitsEditor(workspace, uomId)}
    />
  );
}

/** The units in the till's order, its default marked. */
export function UnitsCard(workspace: Workspace) {
  const { product, model, sections } = workspace;
  const colors = useThemeColor();
  const { money } = useOutletMoney();
  const units = liveUnits(model.units);
  // No live units means no card at all, not an empty one.
  if (units.length === 0) return null;
  const base = units.find((unit) => unit.uom_id === product.base_uom_id);
  // The fallback words keep the size texts readable when the base unit is not among the live ones.
  const baseName = base ? unitLabelOf(base) : 'base unit';
  return (
    <ProductTabSection title="Price & units" style={layout.tight}>
      {units.map((unit) => {
        // A missing or zero factor is read as 1, which makes the unit count as a base unit below.
        const factor = unit.conversion_factor || 1;
        const isBase = factor === 1 || unit.uom_id === product.base_uom_id;
        // A factor of 12 reads "12× base", while one below 1, such as 1/24, is worded by
        // unitSizeText with the base unit's name.
        const size = isBase ? 'Base unit' : factor < 1 ? unitSizeText(factor, baseName) : `${factor}× base`;
        const isDefault = unit.is_default_pos === true;
        // The row stays in place for those who can't edit, but is disabled and loses its button
        // role. A unit without an id is keyed by its unit and factor.
        return (
          <Pressable
            key={unit.id ?? `${unit.uom_id}:${factor}`}
            role={sections.canEditDetails ? 'button' : undefined}
            disabled={!sections.canEditDetails}
            onPress={() => openUnitsEditor(workspace, unit.uom_id)}
            style={({ pressed, hovered }) => [
              layout.row,
              styles.unit,
              isDefault && { backgroundColor: colors.surfaceAccent },
              (pressed || hovered) && rowHighlight(colors),
            ]}
          >
            <View style={layout.fill}>
              <Strong>{`${unitLabelOf(unit)}${isDefault ? ' ★' : ''}`}</Strong>
              <Hint>{isDefault ? `POS Default · ${size}` : size}</Hint>
            </View>
            {unit.allow_selling === false ? (
              <Hint>Not sold</Hint>
            ) : (
              <Strong style={layout.figure}>{money(unitPriceCents(workspace, unit))}</Strong>
            )}
          </Pressable>
        );
      })}
    </ProductTabSection>
  );
}

/**
 * The negative margin cancels the padding sideways, so the text lines up with the rest of the card
 * while the highlight reaches 8 further on both sides.
 */
const styles = StyleSheet.create({ unit: { marginHorizontal: -8, padding: 8, borderRadius: KIT_RADIUS.control } });
