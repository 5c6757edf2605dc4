/*
 * Presents a product of the sourcing list, either as a compact row or as a card with picture,
 * units, seller and costs. Both take their offers, the displayed offer and the smallest minimum
 * from one helper, so the "near me" filter works alike in the two. Pressing leads to the
 * comparison, which the parent opens. The card also remembers the chosen unit, and that unit's
 * figures take precedence over those of the offer.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { ProductImage } from '@/components/catalog/ProductImage';
import { Card, FilterChip, KIT_RADIUS, StatusBadge } from '@/components/kit';
import { Hint, Label } from '@/components/kit/Words';
import { OPACITY } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import {
  formatGhs,
  isNear,
  lowestOffer,
  marginPercent,
  offersForProduct,
  roleLabel,
  type SourcingProduct,
  sellerById,
} from './sample';

interface ProductProps {
  product: SourcingProduct;
  /**
   * Narrows the offers that are counted, not the products: a product without a near seller is
   * still drawn.
   */
  nearMeOnly: boolean;
  onCompare(): void;
}

/** The offers to choose from, and the one whose price is shown also when none of them is near. */
function offersOf({ id }: SourcingProduct, nearMeOnly: boolean) {
  // Filtering keeps the order that `offersForProduct` gives. The first offer left is the one
  // displayed, so that order decides which price is seen.
  const offers = offersForProduct(id).filter(({ sellerId }) => !nearMeOnly || isNear(sellerById(sellerId)));
  // The smallest minimum is taken over all the offers left, not from the displayed one: minimums
  // of 12, 6 and 24 give 6. With no offers `Math.min` returns Infinity, so callers must check
  // `offers.length` before they use it.
  return { offers, shown: offers[0] ?? lowestOffer(id), leastMoq: Math.min(...offers.map(({ moq }) => moq)) };
}

export function ProductRow({ product, nearMeOnly, onCompare }: ProductProps) {
  const colors = useThemeColor();
  const { offers, shown, leastMoq } = offersOf(product, nearMeOnly);
  // Gives "1 seller" and "3 sellers". With none, the row shows "No offers in this region" instead,
  // so "0 sellers" is not seen.
  const sellers = `${offers.length} seller${offers.length === 1 ? '' : 's'}`;
  return (
    <Card padded={false} accessibilityLabel={product.name} onPress={onCompare} style={styles.row}>
      <Icon name="cube-outline" size={24} color={colors.primary} />
      <View style={styles.words}>
        <Label>{product.name}</Label>
        <Hint>{[product.brand, product.category, product.packHint].join(' · ')}</Hint>
        <Hint>
          {offers.length > 0
            ? `${sellers} · from ${formatGhs(shown?.unitPriceGhs ?? 0)} · MOQ from ${leastMoq}`
            : 'No offers in this region'}
        </Hint>
      </View>
      <Icon name="chevron-forward" size={16} color={colors.neutralSubtle} />
    </Card>
  );
}

interface GridCardProps extends ProductProps {
  /**
   * Receives the id of the displayed seller. It is separate from `onCompare` because the seller's
   * name leads elsewhere than the rest of the card.
   */
  onRoleSelect(sellerId: string): void;
}

export function ProductGridCard({ product, nearMeOnly, onCompare, onRoleSelect }: GridCardProps) {
  const colors = useThemeColor();
  const { offers, shown, leastMoq } = offersOf(product, nearMeOnly);
  // Undefined when the product has no offer at all or its seller is unknown, and the seller line
  // is then left out. With no near offer it is the seller of the fallback offer.
  const seller = shown && sellerById(shown.sellerId);
  const units = product.uomStacks ?? [];
  // The first unit is preselected when the card mounts; later changes to the product do not reset
  // it. Only the id is kept, and the unit is looked up on each render.
  const [unitId, setUnitId] = useState(units[0]?.id);
  // Undefined for a product without units or when the id no longer matches. Price, minimum and
  // pack text then fall back to the offer and the product.
  const unit = units.find(({ id }) => id === unitId);
  // The chosen unit's price wins over the offer's. With a unit at 120 and an offer at 10, the card
  // works with 120.
  const price = unit?.unitPriceGhs ?? shown?.unitPriceGhs ?? 0;
  // The fallback to 1 keeps Infinity out of the badge and the subtotal when no offer is left after
  // filtering.
  const moq = unit?.moq ?? (offers.length > 0 ? leastMoq : 1);
  // The unit's own `srpGhs` is preferred, so that both sides of the comparison refer to the same
  // unit. The product's value is used when the unit has none.
  const margin = marginPercent(price, unit?.srpGhs ?? product.srpGhs);
  // The SKU is made from the last four characters of the barcode: one ending in 7890 gives
  // "SO7890". `as const` keeps each entry a pair, so that name and value can be taken apart below.
  const facts = [
    ['SKU', `SO${product.barcode.slice(-4)}`],
    ['Cost / unit', formatGhs(price * 0.75)],
    ['Selected UoM', formatGhs(price)],
  ] as const;
  // The card has separate press areas, because the unit chips and the seller link lie between the
  // upper and lower parts and act differently. Both of those parts open the comparison. The seller
  // is shown up to the long dash, while the spoken label keeps the full name. The subtotal is the
  // price for the smallest order: 40 with a minimum of 6 gives 240, labelled with the first word
  // of the unit, so "Carton of 12" reads "Carton".
  return (
    <Card padded={false} style={styles.card}>
      <Pressable
        role="button"
        accessibilityLabel={product.name}
        onPress={onCompare}
        style={({ pressed }) => [styles.part, pressed && styles.pressed]}
      >
        <View style={[styles.picture, { backgroundColor: colors.surfaceMuted }]}>
          <ProductImage
            productName={product.name}
            imageUrl={product.imageUrl}
            style={StyleSheet.absoluteFill}
            fallback={<Icon name="cube-outline" size={40} color={colors.neutralSubtle} />}
          />
          <View style={styles.badges}>
            {product.discountPct ? <StatusBadge tone="danger" label={`-${product.discountPct}%`} /> : null}
            <StatusBadge label={`MOQ ${moq}`} />
          </View>
        </View>
        <Hint>{product.category}</Hint>
        <Label numberOfLines={2}>{product.name}</Label>
        <Hint>{`${product.brand} · ${unit?.name ?? product.packHint}`}</Hint>
      </Pressable>
      {units.length > 0 ? (
        <View role="group" aria-label="Unit" style={styles.units}>
          {units.map(({ id, name }) => (
            <FilterChip key={id} label={name} selected={id === unitId} onPress={() => setUnitId(id)} />
          ))}
        </View>
      ) : null}
      {seller ? (
        <Pressable
          role="link"
          accessibilityLabel={seller.name}
          onPress={() => onRoleSelect(seller.id)}
          style={({ pressed }) => [styles.seller, pressed && styles.pressed]}
        >
          <Label variant="sm" numberOfLines={1} style={styles.words}>
            {seller.name.split('—')[0]?.trim()}
          </Label>
          <StatusBadge label={roleLabel(seller.role)} style={styles.role} />
        </Pressable>
      ) : null}
      <Pressable
        role="button"
        accessibilityLabel={`Inspect & Order ${product.name}`}
        onPress={onCompare}
        style={({ pressed }) => [styles.rest, pressed && styles.pressed]}
      >
        <View style={[styles.facts, { borderColor: colors.surfaceBorder }]}>
          {facts.map(([name, value]) => (
            <View key={name} style={styles.fact}>
              <Hint>{name}</Hint>
              <View style={[styles.dots, { borderColor: colors.surfaceBorderStrong }]} />
              <Label variant="sm">{value}</Label>
            </View>
          ))}
        </View>
        <View>
          <Hint>{`Line Subtotal (${(unit?.name ?? product.packHint).split(' ')[0]})`}</Hint>
          <Label variant="lg" weight="bold">
            {formatGhs(price * moq)}
          </Label>
        </View>
        <View style={styles.units}>
          <StatusBadge label="∞ Stock" />
          {margin > 0 ? <StatusBadge tone="success" label={`▲ ${margin}%`} /> : null}
        </View>
        <Label variant="sm" style={[styles.more, { color: colors.primary }]}>
          Inspect & Order →
        </Label>
      </Pressable>
    </Card>
  );
}

/**
 * `minWidth: 0` lets long names shrink on the web instead of widening the row. The picture clips
 * its content because the image fills it absolutely and would cover the rounded corners. `dots`
 * takes up the room between a fact's name and its value.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, padding: 14 },
  words: { flex: 1, minWidth: 0, gap: 2 },
  card: { flex: 1, gap: 12, padding: 14 },
  part: { gap: 4 },
  picture: {
    aspectRatio: 4 / 3,
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
    marginBottom: 4,
    borderRadius: KIT_RADIUS.control,
  },
  badges: { position: 'absolute', top: 8, left: 8, flexDirection: 'row', gap: 6 },
  units: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  seller: { flexDirection: 'row', alignItems: 'center', gap: 8, minHeight: 44 },
  role: { alignSelf: 'center' },
  facts: { gap: 6, paddingVertical: 10, borderTopWidth: 1, borderBottomWidth: 1 },
  fact: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  dots: { flex: 1, borderBottomWidth: 1, borderStyle: 'dotted' },
  rest: { gap: 12 },
  more: { paddingVertical: 12 },
  pressed: { opacity: OPACITY.pressed },
});
