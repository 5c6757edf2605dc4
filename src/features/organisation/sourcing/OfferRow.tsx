/*
 * Draws a seller's offer as a row with its price and a button that adds it to the cart. Two
 * variants share one layout: the comparison of a product leads with the seller, and a seller's own
 * list leads with the product. The variants only prepare texts, badge and picture, while the
 * shared row handles the price, the stock check and the adding. Each press ends in a toast,
 * whether the offer was added or refused.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { ProductImage } from '@/components/catalog/ProductImage';
import { Button, KIT_RADIUS, StatusBadge } from '@/components/kit';
import { Hint, Label } from '@/components/kit/Words';
import { useThemeColor } from '@/theme/theme-store';
import { useSourcingMock } from './SourcingMockProvider';
import { formatGhs, marginPercent, productById, roleLabel, type SourcingOffer, sellerById } from './sample';
import { showDeskToast } from './toast';

/**
 * Returns a function, because the hook has to run during render while the adding happens on a
 * press.
 */
function useAddOffer() {
  const { addOffer } = useSourcingMock();
  return (offer: SourcingOffer) => {
    // The cart may refuse an offer. The result then carries a reason, which is shown as it stands;
    // otherwise the toast names the product and its minimum, as in "Added Rice (MOQ 6)".
    const added = addOffer(offer);
    const name = productById(offer.productId)?.name ?? 'item';
    showDeskToast(added.ok ? `Added ${name} (MOQ ${offer.moq})` : added.reason);
  };
}

/**
 * The offer is passed whole, since the row needs its price and stock and hands it on to the cart.
 * Picture and badge may be left out, and their place then collapses.
 */
interface RowProps {
  offer: SourcingOffer;
  picture?: ReactNode;
  texts: ReactNode;
  badge?: ReactNode;
  action: string;
}

/**
 * An offer out of stock stays listed with its price, but its button is disabled, so it cannot be
 * added from here.
 */
function Row({ offer, picture, texts, badge, action }: RowProps) {
  const colors = useThemeColor();
  const add = useAddOffer();
  return (
    <View style={[styles.row, { borderColor: colors.surfaceBorder }]}>
      {picture}
      <View style={styles.words}>{texts}</View>
      <View style={styles.end}>
        <Label weight="bold">{formatGhs(offer.unitPriceGhs)}</Label>
        {badge}
        <Button size="sm" variant="outline" title={action} disabled={!offer.inStock} onPress={() => add(offer)} />
      </View>
    </View>
  );
}

/** A seller's offer of the product that is compared. */
export function CompareRow({ offer }: { offer: SourcingOffer }) {
  const seller = sellerById(offer.sellerId);
  // Compares the offer's price with the product's `srpGhs`. A result of 0 or less gets no badge,
  // so the row never advertises a loss.
  const margin = marginPercent(offer.unitPriceGhs, productById(offer.productId)?.srpGhs);
  // Joined with dots further down, for example "ETA 2 days · MOQ 6 cartons · Out of stock". The
  // last part is added only when it applies.
  const facts = [`ETA ${seller?.etaDays ?? 0} days`, `MOQ ${offer.moq} ${offer.packLabel}`];
  if (!offer.inStock) facts.push('Out of stock');
  // If the seller is not found, its id stands in for the name, so the row still has a heading.
  return (
    <Row
      offer={offer}
      action="+ Add Offer"
      badge={margin > 0 ? <StatusBadge tone="success" label={`▲ ${margin}% Margin`} /> : null}
      texts={
        <>
          <Label>{seller?.name ?? offer.sellerId}</Label>
          <StatusBadge label={roleLabel(seller?.role ?? 'wholesaler')} />
          <Hint>{facts.join(' · ')}</Hint>
          <Hint>{offer.perBaseHint}</Hint>
        </>
      }
    />
  );
}

/** One of the products of a single seller. */
export function SellerOfferRow({ offer }: { offer: SourcingOffer }) {
  const product = productById(offer.productId);
  // Without an image address no picture is passed and the texts start at the left edge. Empty
  // parts are filtered out before joining, so a missing category leaves no stray dot.
  return (
    <Row
      offer={offer}
      action="+ Add to PO"
      picture={
        product?.imageUrl ? (
          <ProductImage
            productName={product.name}
            imageUrl={product.imageUrl}
            size="thumbnail"
            borderRadius={KIT_RADIUS.control}
            style={styles.picture}
          />
        ) : null
      }
      texts={
        <>
          <Label>{product?.name ?? 'Item'}</Label>
          <Hint>{[product?.category, offer.packLabel, `MOQ ${offer.moq}`].filter(Boolean).join(' · ')}</Hint>
          <Hint>{offer.perBaseHint}</Hint>
        </>
      }
    />
  );
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: 12,
    paddingVertical: 12,
    borderBottomWidth: 1,
  },
  picture: { width: 44, height: 44 },
  words: { flexGrow: 1, flexShrink: 1, flexBasis: 160, gap: 4 },
  end: { alignItems: 'flex-end', gap: 6, marginLeft: 'auto' },
});
