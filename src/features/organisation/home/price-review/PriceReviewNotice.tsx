/*
 * Lists corrected prices in a banner that can be closed, and links to the page where they can be
 * checked. Rows from the server are turned into dismissal keys and, unless all of those are
 * dismissed, grouped by product for display. Dismissals live in a store outside the component, so
 * closing one banner closes its twins on other pages.
 */
import { router } from 'expo-router';
import { StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { useServerData } from '@/components/data';
import { Banner, Button } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { formatCurrency } from '@/lib/money';
import {
  canSeePriceReview,
  groupCorrections,
  type PriceCorrectionGroup,
  priceUpdateHref,
} from '@/lib/pricing/corrections';
import { listPriceCorrections } from '@/services/catalog/business-api-service';
import { useAuthStore } from '@/stores/auth-store';
import { dismissPriceReviewForSession, isPriceReviewDismissed, useDismissals } from './shown-notices';

/**
 * Only the lines are limited: with five groups, three are told and "and 2 more" follows, while the
 * title counts all five and the button takes all five along.
 */
const SHOWN = 3;

/** Tells whoever runs the organisation of prices that were put right without them. */
export function PriceReviewNotice({ merchantId }: { merchantId: string }) {
  const { role, orgRole } = usePermission();
  const userId = useAuthStore(({ user }) => user?.id);
  // The role in the organisation goes first; the other one counts only when there is none.
  const maySee = canSeePriceReview(orgRole ?? role);
  const corrections = useServerData(maySee ? `price-corrections:${merchantId}` : null, () =>
    listPriceCorrections(merchantId),
  );
  const rows = corrections.data ?? [];
  // Who closes it has read these, and nobody else has; what is corrected later shows it again, but not a price typed since.
  const keys = rows.map(({ product_id, kind, store_name, old_price_cents }) =>
    JSON.stringify([userId, product_id, kind, store_name, old_price_cents]),
  );
  // Subscribes to the store, so a dismissal made in another mounted notice hides this one too. A
  // single key that isn't dismissed is enough to show everything again. Without rows `every` is
  // true, which is harmless as there is nothing to show.
  const isDismissed = useDismissals(() => keys.every(isPriceReviewDismissed));
  const groups = maySee && !isDismissed ? groupCorrections(rows) : [];
  if (groups.length === 0) return null;

  const more = groups.length - SHOWN;
  return (
    <Banner
      tone="warning"
      title={groups.length === 1 ? 'One price was corrected' : `${groups.length} prices were corrected`}
      onDismiss={() => keys.forEach(dismissPriceReviewForSession)}
    >
      <View style={styles.body}>
        {groups.slice(0, SHOWN).map((group) => (
          <Hint key={group.productId}>{storyOf(group)}</Hint>
        ))}
        {more > 0 ? <Hint>{`and ${more} more`}</Hint> : null}
        <Button
          size="sm"
          variant="outline"
          title="Check these prices"
          onPress={() => router.push(priceUpdateHref(groups.map(({ productId }) => productId)))}
          style={styles.action}
        />
      </View>
    </Banner>
  );
}

/**
 * Joins the new price, each old price and the pack hint into one line, leaving out what is
 * missing: "Soap: now … a bar · … · looks like a pack of 12", or just the first part when there
 * are no old prices and no pack.
 */
function storyOf({ productName, unitName, unitPriceCents, oldPrices, packOf, currency }: PriceCorrectionGroup): string {
  const unit = unitName ? ` a ${unitName.toLowerCase()}` : '';
  const old = oldPrices.map(({ label, cents }) => `${label} ${formatCurrency(cents, currency)}`);
  const pack = packOf ? [`looks like a pack of ${packOf}`] : [];
  return [`${productName}: now ${formatCurrency(unitPriceCents, currency)}${unit}`, ...old, ...pack].join(' · ');
}

const styles = StyleSheet.create({ body: { gap: 4 }, action: { alignSelf: 'flex-start', marginTop: 6 } });
