import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { ProductListThumb } from '@/components/catalog/ProductListThumb';
import { Button, StatusBadge } from '@/components/kit';
import { RowText } from '@/components/kit/LongList';
import { Hint } from '@/components/kit/Words';
import { formatCurrency } from '@/lib/money';
import {
  type CampaignProduct,
  getSubscriptionStatusLabel,
  type MarketplaceCampaign,
  promotionRowState,
} from '@/lib/promotions/campaigns';
import { wholeNumberAtStart } from '@/lib/promotions/discount-entry';
import { TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { DiscountStepper } from './DiscountStepper';
import type { CampaignProducts } from './use-campaign-products';

export const OFFER_COLUMNS = [
  { key: 'selection', label: '', width: 44 },
  { key: 'product', label: 'Product', width: 168 },
  { key: 'sku', label: 'SKU', width: 96 },
  { key: 'price', label: 'Price', width: 112 },
  { key: 'discount', label: 'Discount', width: 164 },
  { key: 'campaign', label: 'Campaign', width: 112 },
  { key: 'status', label: 'Status', width: 142 },
  { key: 'actions', label: 'Actions', width: 172 },
] as const;

const TONES: Record<string, 'success' | 'danger'> = { approved: 'success', rejected: 'danger' };

interface ProductOfferProps {
  product: CampaignProduct;
  campaign: MarketplaceCampaign;
  list: CampaignProducts;
  isOnline: boolean;
  currencyCode: string;
  as: 'table' | 'card' | 'tile';
}

/** One product of the campaign: its discount, what it would cost, and whether it takes part. */
export function ProductOffer({ product, campaign, list, isOnline, currencyCode, as }: ProductOfferProps) {
  const money = (cents: number) => formatCurrency(cents, currencyCode);
  const colors = useThemeColor();
  const entry = list.entryOf(product);
  const state = promotionRowState(product, entry, campaign, currencyCode);
  const { subscription, isOffSale } = product;
  const isBusy = list.busy.has(product.id);
  const isTicked = list.selection.has(product.id);
  const isOff = !isOnline || isBusy;
  const value = wholeNumberAtStart(entry);
  const optIn = () => {
    if (state.isValid && state.discount !== null) void list.optIn(product, state.discount);
  };

  const parts = {
    selection: isOffSale ? (
      <View style={styles.tick} />
    ) : (
      <Pressable
        role="checkbox"
        accessibilityLabel={isTicked ? 'Deselect product' : 'Select product'}
        accessibilityState={{ checked: isTicked }}
        onPress={() => list.toggle(product.id)}
        style={styles.tick}
      >
        <Icon
          name={isTicked ? 'checkbox' : 'square-outline'}
          size={22}
          color={isTicked ? colors.primary : colors.neutral}
        />
      </Pressable>
    ),
    product: (
      <View style={styles.name}>
        <ProductListThumb
          name={product.name}
          seed={product.id}
          imageUrl={product.image_url}
          thumbnailUrl={product.image_thumbnail_url}
        />
        <RowText weight="semiBold" numberOfLines={2}>
          {product.name}
        </RowText>
      </View>
    ),
    sku: <RowText tone="neutral">{product.sku || '—'}</RowText>,
    price: isOffSale ? null : <RowText>{money(product.price_cents)}</RowText>,
    discount: isOffSale ? null : (
      <DiscountStepper
        compact
        label={`Discount of ${product.name}`}
        value={Number.isNaN(value) ? null : value}
        min={campaign.min_discount_percentage}
        max={campaign.max_discount_percentage}
        disabled={isOff}
        onChange={(discount) => list.setEntry(product.id, discount)}
      />
    ),
    campaign: (
      <RowText weight="bold">{state.campaignPriceCents === null ? '—' : money(state.campaignPriceCents)}</RowText>
    ),
    status: isOffSale ? (
      <RowText tone="neutral">Not on sale here</RowText>
    ) : subscription ? (
      <StatusBadge
        label={getSubscriptionStatusLabel(subscription.status)}
        accessibilityLabel={`Promotion status: ${getSubscriptionStatusLabel(subscription.status)}`}
        tone={TONES[subscription.status] ?? 'warning'}
      />
    ) : (
      <RowText tone="neutral">Available</RowText>
    ),
    actions: (
      <View style={styles.actions}>
        {subscription ? (
          <>
            {state.canUpdate ? (
              <Button title="Update" size="sm" disabled={isOff} loading={isBusy} onPress={optIn} />
            ) : null}
            <Button
              accessibilityLabel="Remove"
              size="sm"
              variant="ghost"
              disabled={isOff}
              onPress={() => void list.remove(product)}
              style={styles.remove}
            >
              <AppText weight="semiBold" style={{ color: colors.danger }}>
                Remove
              </AppText>
            </Button>
          </>
        ) : (
          <Button
            title="Opt-in"
            size="sm"
            variant="outline"
            disabled={isOff || !state.isValid}
            loading={isBusy}
            onPress={optIn}
          />
        )}
      </View>
    ),
  };

  const surface = {
    backgroundColor: isTicked ? colors.primarySoft : colors.surface,
    borderColor: colors.surfaceBorder,
  };
  if (as === 'table')
    return (
      <View style={[styles.row, surface]}>
        {OFFER_COLUMNS.map(({ key, width }) => (
          <View key={key} style={[styles.cell, key === 'selection' ? { width } : { flex: width, minWidth: width }]}>
            {parts[key]}
          </View>
        ))}
      </View>
    );
  return (
    <View style={[styles.card, surface, as === 'tile' && styles.tile]}>
      <View style={styles.line}>
        {parts.selection}
        <View style={styles.fill}>{parts.product}</View>
      </View>
      <View style={styles.facts}>
        {parts.price}
        {state.campaignPriceCents === null ? null : (
          <>
            <Hint>→</Hint>
            {parts.campaign}
          </>
        )}
        {parts.status}
      </View>
      <View style={styles.facts}>
        {parts.discount}
        {parts.actions}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', minHeight: 72, borderBottomWidth: StyleSheet.hairlineWidth },
  cell: { justifyContent: 'center', paddingHorizontal: 6 },
  tick: { alignItems: 'center', justifyContent: 'center', width: TOUCH_TARGET, height: TOUCH_TARGET, marginLeft: -6 },
  name: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  actions: { flexDirection: 'row', flexWrap: 'wrap', gap: 4 },
  remove: { paddingHorizontal: 4 },
  card: { gap: 8, padding: 12, borderBottomWidth: StyleSheet.hairlineWidth },
  tile: { flex: 1, minWidth: 0, margin: 4, borderWidth: 1, borderRadius: 12 },
  line: { flexDirection: 'row', alignItems: 'center' },
  fill: { flex: 1, minWidth: 0 },
  facts: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 10 },
});
